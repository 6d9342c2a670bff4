// The frames of one workstation, and the one among them that opens by itself: a ".kpr" file. Paths are full ones here;
// the file holds them relative to its own folder.
#pragma once

#include <functional>

#include <QHash>
#include <QStringList>

class TKadrsProject {
public:
    // A file that is missing reads as an empty project; one that exists and can't be read as a project throws.
    TKadrsProject(const QString& fileName, bool isNew);

    const QString& FileName() const { return fileName; }
    QString Folder() const;
    const QString& Name() const { return name; }
    const QStringList& Frames() const { return frames; }
    const QString& AutoCreatedForm() const { return autoForm; }
    bool HasFrame(const QString& path) const;
    bool Modified() const { return isModified; }
    bool IsNew() const { return isNew; }  // it has never been saved: a file of its name is another project's
    bool IsFileOfOthers() const;          // somebody else has written the file since it was last read or saved here

    std::function<void()> OnChange;  // of the frames or of the auto-created one

    void SetModified() { isModified = true; }
    void SetName(const QString& to);
    void SetAutoForm(const QString& path);
    void AddFrame(const QString& path);  // unless it is there
    void RemoveFrame(const QString& path);
    void FrameSaved(const QString& oldPath, const QString& path);
    QString NewFrameName() const;

    // Leaves out frames that have no file, but none on a drive or a share that may only be out of reach. Throws, and is
    // then as it was.
    void SaveAs(const QString& file);

private:
    void LoadFromFile();
    QString Resolved(const QString& stored);
    qsizetype IndexOfFrame(const QString& path) const;
    void Changed();

    QString fileName, name, autoForm;
    QStringList frames;
    QHash<QString, QString> remote;  // frames that the file names by a drive or a share, with these names
    QStringList skipped;             // by the last save
    QByteArray onDisk;               // the file as it was last read or saved here
    bool isModified = false, isNew;
};

inline constexpr QStringView NewProjectName = u"Новый проект";
bool FrameFileExists(const QString& path);  // in whatever letter case
