#include "engine/packages.h"

#include <algorithm>
#include <cstring>
#include <dlfcn.h>
#include <elf.h>
#include <ranges>
#include <set>

#include <QCoreApplication>
#include <QDir>

#include "base/disk_file.h"
#include "base/log.h"
#include "engine/registry.h"

namespace {

// A package that another one links is in the process before its own turn comes, so being loaded is not being started.
std::set<void*> startedEntries;

using TUndoSteps = std::vector<std::function<void()>>;
TUndoSteps* undoSteps = nullptr;  // of the package that is starting

bool IsModuleLoaded(const QByteArray& path) {
    void* module = dlopen(path.constData(), RTLD_LAZY | RTLD_NOLOAD);
    if (module) dlclose(module);
    return module != nullptr;
}

void StartPackage(const QByteArray& path) {
    // The guard comes first because the package's own static objects may register types too.
    TRegistryGuard guard;
    const bool linked = IsModuleLoaded(path);
    void* module = dlopen(path.constData(), RTLD_NOW);
    void* entry = module ? dlsym(module, "InitPackage") : nullptr;
    if (!entry && !linked) throw EError(QString::fromLocal8Bit(dlerror()));
    if (entry && startedEntries.insert(entry).second) reinterpret_cast<void (*)()>(entry)();
    guard.Keep();
}

}  // namespace

void LoadPackagesFromFolder(const QString& folder) {
    const QDir dir(folder.isEmpty() ? QCoreApplication::applicationDirPath() : folder);
    for (const QFileInfo& file : dir.entryInfoList({u"*.so"_s}, QDir::Files, QDir::Name)) {
        TUndoSteps entered;
        const TScoped starting(undoSteps, &entered);
        QString fault;
        try {
            CheckBuiltForThis(file.absoluteFilePath());
            StartPackage(QFile::encodeName(file.absoluteFilePath()));
            continue;
        } catch (const std::exception& e) {
            fault = QString::fromUtf8(e.what());
        } catch (...) {  // foreign code may throw anything
            fault = u"неизвестная ошибка"_s;
        }
        for (const auto& undo : entered | std::views::reverse) undo();
        ShowEngineMessage(Format(u"Пакет %s не загружен из-за ошибки - %s", file.completeBaseName(), fault));
    }
}

// The system would refuse it too, in words that help nobody, but not one that was built before the rooms had versions.
void CheckBuiltForThis(const QString& file) {
    const QByteArray bytes = ReadWholeFile(file);
    // Of a file that was cut short the first missing page would end the program. The table of its parts stands last.
    Elf64_Ehdr head{};
    std::memcpy(&head, bytes.data(), std::min(sizeof head, size_t(bytes.size())));
    if (head.e_shoff + size_t(head.e_shnum) * head.e_shentsize > size_t(bytes.size()))
        throw EError(u"файл неполный, скопируйте его заново"_s);
    if (bytes.contains("libcement_") && !bytes.contains(RoomVersion))
        throw EError(u"он собран для другой версии программ, соберите его заново"_s);
}

void OnPackageFailure(std::function<void()> undo) {
    if (undoSteps) undoSteps->push_back(std::move(undo));
}
