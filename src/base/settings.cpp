#include "base/settings.h"

#include <functional>
#include <mutex>

#include <QDir>
#include <QFileInfo>
#include <QLockFile>
#include <QSaveFile>
#include <QSet>
#include <QStringBuilder>

#include "base/errors.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/ini.h"
#include "base/log.h"
#include "base/pattern.h"
#include "base/text_stream.h"

// One file of settings, as it was read and as it shall be.
class TSettingsFile {
public:
    enum TKind { skStore, skIni };
    TSettingsFile(QString fileName, TKind kind, QChar decimal)
        : Decimal(decimal), fileName(std::move(fileName)), kind(kind) {
        try {
            text = Read();
        } catch (const EInOutError& e) {
            LogMessage(e.Message, llError);
        }
    }
    ~TSettingsFile() {
        try {
            Save();
        } catch (const std::exception& e) {
            LogMessage(QString::fromUtf8(e.what()), llError);
        }
    }

    const QString& FileName() const { return fileName; }
    const TIniText& Text() const { return text; }

    using TChange = std::function<void(TIniText&)>;
    void Change(TChange change) {
        change(text);
        changes.push_back(std::move(change));
    }

    // Another program may have written since the file was read, so the changes are made again on what stands there now.
    void Save() {
        if (changes.empty()) return;
        const std::vector<TChange> made = std::exchange(changes, {});
        if (!QFileInfo(fileName).dir().mkpath(u"."_s)) Fail(u"папка не создана"_s);
        QLockFile lock(fileName + u".lock"_s);
        if (!lock.tryLock(5000))
            Fail(lock.error() == QLockFile::LockFailedError ? u"файл занят другой программой"_s
                 : lock.error() == QLockFile::PermissionError ? u"папка закрыта для записи"_s
                                                              : u"запись не удалась, возможно, диск заполнен"_s);
        text = Read();
        for (const TChange& change : made) change(text);

        QString all;
        for (const QString& line : text.Lines()) all += line + (kind == skIni ? u"\r\n"_s : u"\n"_s);
        QSaveFile out(fileName);
        if (!out.open(QIODevice::WriteOnly) || out.write(kind == skIni ? To1251(all) : all.toUtf8()) < 0 ||
            !out.commit())
            Fail(out.errorString());
    }

    const QChar Decimal;

private:
    [[noreturn]] void Fail(const QString& why) const {
        throw EInOutError(Format(u"Файл настроек %s: %s."_s, QDir::toNativeSeparators(fileName), why));
    }

    TIniText Read() const {
        QFile in(fileName);
        if (!in.exists()) return {};
        if (!in.open(QIODevice::ReadOnly)) Fail(in.errorString());
        TTextStream stream(
            in.readAll(), kind == skIni ? From1251 : [](QByteArrayView b) { return QString::fromUtf8(b); });
        QStringList lines;
        for (QString line; stream.ReadLn(line);) lines += line;
        return TIniText(lines);
    }

    const QString fileName;
    const TKind kind;
    TIniText text;
    std::vector<TChange> changes;
};

namespace {

// A text with line ends, which no line can hold.
const QString escaped = u"percent:"_s, binary = u"hex:"_s;

QString Joined(QStringView above, QStringView below) {
    QString path = above % u'\\' % below;
    while (path.startsWith(u'\\')) path.remove(0, 1);
    while (path.endsWith(u'\\')) path.chop(1);
    return path;
}

QString Numbered(QStringView name, const QString& tail) {
    return name % tail;
}

TSettings OpenStore(const QString& name, QStringView key) {
    auto file = std::make_shared<TSettingsFile>(SettingsFolder() + u'/' + name, TSettingsFile::skStore, u'.');
    return {std::move(file), Joined({}, key)};
}

}  // namespace

TSettings MachineSettings(QStringView key) {
    return OpenStore(u"machine.conf"_s, key);
}
TSettings UserSettings(QStringView key) {
    return OpenStore(u"user.conf"_s, key);
}
TSettings IniFile(const QString& fileName, QStringView section, QChar decimal) {
    return {std::make_shared<TSettingsFile>(fileName, TSettingsFile::skIni, decimal), Joined({}, section)};
}

QString TSettings::GetStr(QStringView name, const QString& otherwise) const {
    const auto value = file->Text().Value(path, name);
    if (!value) return otherwise;
    return value->startsWith(escaped)
               ? QString::fromUtf8(QByteArray::fromPercentEncoding(value->mid(escaped.size()).toUtf8()))
               : *value;
}
void TSettings::SetStr(QStringView name, const QString& value) {
    const bool plain = !value.contains(u'\n') && !value.contains(u'\r') && !value.startsWith(escaped);
    const QString stored = plain ? value : escaped + QString::fromLatin1(value.toUtf8().toPercentEncoding(" "));
    file->Change([key = path, name = name.toString(), stored](TIniText& text) { text.SetValue(key, name, stored); });
}

QString TSettings::FileName() const {
    return file->FileName();
}

// Settings are read again and again, and each mistake is logged once.
void TSettings::TellUnreadable(QStringView name) const {
    const QString value = GetStr(name).trimmed();
    if (value.isEmpty()) return;
    const QString text =
        Format(u"Файл настроек %s, [%s]: значение %s=%s не понято и не действует.", FileName(), path, name, value);
    static std::mutex lock;
    static QSet<QString> told;
    {
        const std::scoped_lock guard(lock);
        if (told.contains(text)) return;
        told += text;
    }
    LogMessage(text, llWarning);
}

int TSettings::GetInt(QStringView name, int otherwise) const {
    bool ok = false;
    const int n = GetStr(name).toInt(&ok);
    if (!ok) TellUnreadable(name);
    return ok ? n : otherwise;
}
void TSettings::SetInt(QStringView name, int value) {
    SetStr(name, QString::number(value));
}

bool TSettings::GetBool(QStringView name, bool otherwise) const {
    const QString word = GetStr(name).trimmed();
    if (SameText(word, u"True") || SameText(word, u"False")) return SameText(word, u"True");
    return GetInt(name, otherwise) != 0;
}

quint8 TSettings::GetByte(QStringView name, quint8 otherwise) const {
    const QString value = GetStr(name).trimmed();
    bool ok = false;
    const uint n = value.startsWith(binary) ? value.mid(binary.size()).toUInt(&ok, 16) : value.toUInt(&ok);
    if (ok && n <= 255) return quint8(n);
    TellUnreadable(name);
    return otherwise;
}

double TSettings::GetFloat(QStringView name, double otherwise) const {
    bool ok = false;
    const double v = GetStr(name).replace(u',', u'.').toDouble(&ok);
    if (!ok) TellUnreadable(name);
    return ok ? v : otherwise;
}
void TSettings::SetFloat(QStringView name, double value) {
    SetStr(name, FormatGeneral(value, 15, {file->Decimal}));
}

QByteArray TSettings::GetBytes(QStringView name, const QByteArray& otherwise) const {
    const QString value = GetStr(name);
    return value.startsWith(binary) ? QByteArray::fromHex(value.mid(binary.size()).toLatin1()) : otherwise;
}
void TSettings::SetBytes(QStringView name, const QByteArray& value) {
    SetStr(name, binary + QString::fromLatin1(value.toHex()));
}

QStringList TSettings::GetStrings(QStringView name) const {
    QStringList values;
    const qsizetype count = std::min<qsizetype>(GetInt(Numbered(name, u"Count"_s)), Names().size());
    for (qsizetype i = 0; i < count; ++i)
        if (const QString s = GetStr(Numbered(name, QString::number(i))); !s.isEmpty()) values += s;
    return values;
}
void TSettings::SetStrings(QStringView name, const QStringList& values) {
    SetInt(Numbered(name, u"Count"_s), int(values.size()));
    for (qsizetype i = 0; i < values.size(); ++i) SetStr(Numbered(name, QString::number(i)), values[i]);
}

bool TSettings::Has(QStringView name) const {
    return file->Text().Value(path, name).has_value();
}
QStringList TSettings::Names() const {
    return file->Text().Names(path);
}
void TSettings::Remove(QStringView name) {
    file->Change([key = path, name = name.toString()](TIniText& text) { text.Remove(key, name); });
}

TSettings TSettings::Sub(QStringView below) const {
    return {file, Joined(path, below)};
}

QStringList TSettings::Subkeys() const {
    QStringList keys;
    const QString start = path.isEmpty() ? path : path + u'\\';
    for (const QString& section : file->Text().Sections())
        if (section.startsWith(start, Qt::CaseInsensitive))
            if (const QString key = section.mid(start.size()).section(u'\\', 0, 0);
                !key.isEmpty() && !keys.contains(key, Qt::CaseInsensitive))
                keys += key;
    keys.sort(Qt::CaseInsensitive);
    return keys;
}
bool TSettings::Exists() const {
    return !Names().isEmpty() || !Subkeys().isEmpty();
}
void TSettings::Erase() {
    file->Change([key = path](TIniText& text) { text.Erase(key); });
}

void TSettings::Save() {
    file->Save();
}
