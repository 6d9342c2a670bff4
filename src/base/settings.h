// Settings: named values under keys such as "SOFTWARE\Velkor\QMV\Demo". They stand in two files of the settings folder,
// machine.conf for what belongs to the plant and user.conf for what a person likes; true ini files are read and written
// by the same calls. Names of keys and values compare without case.
//
//   TSettings project = MachineSettings(u"SOFTWARE\\Velkor\\QMV\\Demo");
//   const int port = project.GetInt(u"PartnerPort", 19020);
//
// The file is read when its first TSettings is made. Changed values are written once, when the last TSettings made
// from that one is destroyed; changes that other programs wrote meanwhile stay.
#pragma once

#include <memory>

#include <QStringList>

class TSettingsFile;

class TSettings {
public:
    TSettings(std::shared_ptr<TSettingsFile> file, QString path) : file(std::move(file)), path(std::move(path)) {}

    // A value that is missing or empty gives the second argument. So does one that cannot be read, which is logged.
    QString GetStr(QStringView name, const QString& otherwise = {}) const;
    int GetInt(QStringView name, int otherwise = 0) const;
    bool GetBool(QStringView name, bool otherwise = false) const;   // True, False, or a number: 0 is False
    double GetFloat(QStringView name, double otherwise = 0) const;  // takes both "." and ","
    quint8 GetByte(QStringView name, quint8 otherwise = 0) const;   // a number, or one byte as SetBytes writes it
    QByteArray GetBytes(QStringView name, const QByteArray& otherwise = {}) const;
    QStringList GetStrings(QStringView name) const;  // NameCount, Name0, Name1 ...; no empty ones

    void SetStr(QStringView name, const QString& value);
    void SetInt(QStringView name, int value);
    void SetBool(QStringView name, bool value) { SetInt(name, value); }
    void SetFloat(QStringView name, double value);
    void SetBytes(QStringView name, const QByteArray& value);
    void SetStrings(QStringView name, const QStringList& values);

    bool Has(QStringView name) const;
    QStringList Names() const;
    void Remove(QStringView name);

    TSettings Sub(QStringView below) const;  // the key below this one, "Grid\Filters"
    QStringList Subkeys() const;             // names of the keys directly below, sorted without case
    bool Exists() const;                     // holds a value, or a key below that does
    void Erase();                            // with everything below

    void Save();  // writes now and throws EInOutError; the destructor only logs a failure

    QString FileName() const;

private:
    void TellUnreadable(QStringView name) const;

    std::shared_ptr<TSettingsFile> file;
    QString path;
};

TSettings MachineSettings(QStringView key);
TSettings UserSettings(QStringView key);
TSettings IniFile(const QString& fileName, QStringView section = {}, QChar decimal = u'.');  // Windows-1251
