// What the editor of templates keeps outside itself: its plug-ins, and its tie to ".frf" files on the user's desktop.
#pragma once

#include <vector>

#include <QStringList>

// The shared libraries that the section "Plugins" of QvRepGen.ini names, loaded for as long as this lives. One that
// cannot be loaded stays in the list.
class TReportPlugins {
public:
    TReportPlugins();  // a list that cannot be read or written is told in a box
    ~TReportPlugins();
    TReportPlugins(const TReportPlugins&) = delete;

    struct TPackage {
        QString FileName;
        void* Module;
    };
    const std::vector<TPackage>& Packages() const { return packages; }

private:
    std::vector<TPackage> packages;
};

// A MIME type for the extension, and a desktop entry that opens it with the running program. Throws EInOutError.
void RegisterFileType(const QString& extension, const QString& typeName, const QString& description);
bool IsFileTypeRegistered(const QString& typeName);
