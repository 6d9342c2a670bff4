#include "screenwright/plugins.h"

#include <algorithm>
#include <dlfcn.h>

#include <QCoreApplication>
#include <QDir>

#include "base/folders.h"
#include "base/log.h"
#include "base/settings.h"
#include "base/text.h"
#include "engine/packages.h"

namespace {

constexpr QStringView activePluginsSection = u"ActivePlugins";

// With the data; where they can't be written, with the settings.
QString GenIniFile(bool isForWriting) {
    const QFileInfo usual(ResolvePath(u"Gen.Ini"));
    const QString spare = FindFile(SettingsFolder() + u"/Gen.Ini"_s);
    const bool isWritable = QFileInfo(usual.path()).isWritable() && (!usual.exists() || usual.isWritable());
    const bool isUsual = !usual.filePath().isEmpty() && (isWritable || (!isForWriting && !QFile::exists(spare)));
    return isUsual ? usual.filePath() : spare;
}

template <class TFunction>
TFunction* PluginEntry(void* module, const char* name) {
    return reinterpret_cast<TFunction*>(dlsym(module, name));
}

// A file that also stands beside the program has been loaded as a package; a second copy would bring its classes twice.
void* OpenPluginModule(const TPlugin& plugin) {
    const QString package = QCoreApplication::applicationDirPath() + u'/' + plugin.FileName;
    void* module = dlopen(QFile::encodeName(package).constData(), RTLD_NOW | RTLD_NOLOAD);
    if (module) return module;
    CheckBuiltForThis(plugin.Path);
    module = dlopen(QFile::encodeName(plugin.Path).constData(), RTLD_NOW);
    if (!module) throw EError(QString::fromLocal8Bit(dlerror()));
    return module;
}

void StartPlugin(TPlugin& plugin) {
    plugin.Module = OpenPluginModule(plugin);
    TClasses rows;
    try {
        if (auto* autoexec = PluginEntry<void(TClasses&)>(plugin.Module, "GEN_AUTOEXEC")) autoexec(rows);
    } catch (const std::exception&) {
        throw;
    } catch (...) {  // foreign code may throw anything
        throw EError(u"неизвестная ошибка"_s);
    }
    for (const TClassRow& row : rows) {
        const bool isOfPackage = FindClass(QString::fromLatin1(row.Info->Name)) == row.Info;
        if (isOfPackage) continue;  // and so not ours to take away
        RegisterClass(row);
        plugin.Classes.push_back(row.Info);
    }
}

void StopPlugin(TPlugin& plugin) {
    for (const TClassInfo* info : std::exchange(plugin.Classes, {})) UnregisterClass(*info);
    void* module = std::exchange(plugin.Module, nullptr);
    try {
        if (auto* unload = module ? PluginEntry<void()>(module, "GEN_UNLOADPLUGIN") : nullptr) unload();
    } catch (...) {  // it goes all the same
    }
}

}  // namespace

QString TPlugin::Description() const {
    auto* describe = PluginEntry<const char*()>(Module, "GETDESCRIPTION");
    return describe ? QString::fromUtf8(describe()) : FileName;
}

QStringList TPlugins::Load() {
    Unload();
    for (const QString& data : DataFolders())
        for (const QFileInfo& file :
             QDir(ResolvePath(u"Plugins", data))
                 .entryInfoList({u"*.so"_s}, QDir::Files | QDir::Hidden | QDir::System, QDir::Name))
            if (std::ranges::none_of(list, [&](const TPlugin& p) { return SameText(p.FileName, file.fileName()); }))
                list.push_back({file.fileName(), file.absoluteFilePath()});

    const TSettings section = IniFile(GenIniFile(false), activePluginsSection);
    QStringList active, problems;
    for (const QString& key : section.Names()) active += section.GetStr(key);
    for (TPlugin& plugin : list) {
        try {
            if (active.contains(plugin.FileName, Qt::CaseInsensitive)) StartPlugin(plugin);
        } catch (const std::exception& e) {
            StopPlugin(plugin);
            problems += Format(u"Подключаемый модуль %s не загружен: %s", plugin.FileName, QString::fromUtf8(e.what()));
            LogMessage(problems.last(), llError);
        }
    }
    return problems;
}

void TPlugins::Unload() {
    for (TPlugin& plugin : list) StopPlugin(plugin);
    list.clear();
}

void TPlugins::WriteActive(const std::vector<bool>& ticked) const {
    TSettings section = IniFile(GenIniFile(true), activePluginsSection);
    section.Erase();
    for (size_t i = 0; i < list.size(); ++i)
        if (ticked.at(i)) section.SetStr(Format(u"PLUGIN%d", i), list[i].FileName);
    section.Save();
}
