// The works of one night in a temporary folder: the demo with its archive and databases, a controller beside it that
// has a block for every element and every form, and the process that serves them.
#pragma once

#include <map>

#include <QProcess>
#include <QTemporaryDir>

enum TServed { svUsual, svChanged };

class TNightWorks {
public:
    TNightWorks();  // also makes its folders those of this program

    QString Path(const QString& name) const { return folder.filePath(name); }
    QString ProjectFile(TServed served) const;

    const QString Data;  // a copy of the demo's folder
    const int Port;
    std::map<QString, QString> Forms;  // the name of each form, and a block that has it

private:
    void WriteProjects();
    void WriteFramesAndReports() const;

    static inline const QTemporaryDir folder;
};

// Lives in the thread that made it.
class TNightServer {
public:
    explicit TNightServer(const TNightWorks& works) : works(works) {}
    ~TNightServer() { Kill(); }

    void Start(TServed served);
    void Kill();

private:
    const TNightWorks& works;
    QProcess process;
};
