#include "reports/editor/editor_setup.h"

#include <dlfcn.h>

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>

#include "base/ask.h"
#include "base/disk_file.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/settings.h"
#include "base/text.h"

namespace {

QString PluginListFile() {
    return ResolvePath(u"QvRepGen.ini");
}

TSettings PluginSection() {
    return IniFile(PluginListFile(), u"Plugins");
}

QString DesktopData(const QString& below) {
    return QDir(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation)).filePath(below);
}

QString MimeFile(const QString& typeName) {
    return DesktopData(Format(u"mime/packages/%s.xml", typeName));
}

void WriteDesktopFile(const QString& fileName, const QString& text) {
    QDir().mkpath(QFileInfo(fileName).path());
    WriteWholeFile(fileName, text.toUtf8());
}

// As a desktop entry wants it: escaped for the command line, and that once more for the file.
QString QuotedProgram() {
    static const QRegularExpression special(uR"((["`$\\]))"_s);
    QString path = QCoreApplication::applicationFilePath().replace(special, uR"(\\1)"_s);
    return u'"' + path.replace(u'\\', uR"(\\)"_s).replace(u'%', u"%%"_s) + u'"';
}

}  // namespace

TReportPlugins::TReportPlugins() {
    try {
        if (QFile::exists(PluginListFile())) ReadWholeFile(PluginListFile());  // settings would take it for empty
        const TSettings section = PluginSection();
        for (const QString& key : section.Names()) {
            const QString fileName = section.GetStr(key);
            if (!fileName.isEmpty())
                packages.push_back({fileName, dlopen(QFile::encodeName(ResolvePath(fileName)).constData(), RTLD_NOW)});
        }
    } catch (const EError&) {
        Ask(akError, u"Ошибка загрузки пакетов"_s);
    }
}

TReportPlugins::~TReportPlugins() {
    for (const TPackage& package : packages)
        if (package.Module) dlclose(package.Module);
    if (packages.empty()) return;
    try {
        TSettings section = PluginSection();
        section.Erase();
        for (size_t i = 0; i < packages.size(); ++i) section.SetStr(QString::number(i), packages[i].FileName);
        section.Save();
    } catch (const EError&) {
        Ask(akError, u"Ошибка сохранения информации о пакетах"_s);
    }
}

void RegisterFileType(const QString& extension, const QString& typeName, const QString& description) {
    if (extension.isEmpty()) return;
    const QString mimeType = u"application/x-"_s + typeName;
    WriteDesktopFile(MimeFile(typeName),
                     Format(u"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                            u"<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n"
                            u"  <mime-type type=\"%s\"><comment>%s</comment><glob pattern=\"*%s\"/></mime-type>\n"
                            u"</mime-info>\n",
                            mimeType, description.toHtmlEscaped(), extension));
    WriteDesktopFile(DesktopData(Format(u"applications/%s.desktop", typeName)),
                     Format(u"[Desktop Entry]\nType=Application\nName=%s\nIcon=x-office-document\nExec=%s %%f\n"
                            u"MimeType=%s;\nNoDisplay=true\n",
                            description, QuotedProgram(), mimeType));
    // A desktop that keeps caches has these tools.
    QProcess::execute(u"update-mime-database"_s, {DesktopData(u"mime"_s)});
    QProcess::execute(u"update-desktop-database"_s, {DesktopData(u"applications"_s)});
}

bool IsFileTypeRegistered(const QString& typeName) {
    return QFile::exists(MimeFile(typeName));
}
