#include "blocks/cement/mixing_libraries.h"

#include <dlfcn.h>

#include <QDir>
#include <QLibrary>

#include "base/errors.h"
#include "base/format.h"
#include "base/text.h"

namespace {

QString chosenLibraryFolder;

QString MixingLibraryPath(const QString& file) {
    if (!chosenLibraryFolder.isEmpty()) return QDir(chosenLibraryFolder).absoluteFilePath(file);
    Dl_info room{};
    Assert(dladdr(&chosenLibraryFolder, &room));
    return QFileInfo(QFile::decodeName(room.dli_fname)).absoluteDir().filePath(file);
}

template <class Entry>
bool FindEntry(QLibrary& library, const char* name, Entry*& entry) {
    entry = reinterpret_cast<Entry*>(library.resolve(name));
    return entry;
}

}  // namespace

void SetMixingLibraryFolder(const QString& folder) {
    chosenLibraryFolder = folder;
}

std::optional<TBlendMixingEntries> LoadBlendMixing() {
    QLibrary library(MixingLibraryPath(u"libblend_mixing.so"_s));
    TBlendMixingEntries entries;
    const bool whole = library.load() && FindEntry(library, "MixBlend", entries.MixBlend) &&
                       FindEntry(library, "OptBlendCorrection", entries.OptBlendCorrection) &&
                       FindEntry(library, "OptFlowCorrection", entries.OptFlowCorrection) &&
                       FindEntry(library, "OptFurneceCorrection", entries.OptFurneceCorrection);
    return whole ? std::optional(entries) : std::nullopt;
}

std::optional<TMixingEntries> LoadMixing() {
    QLibrary library(MixingLibraryPath(u"libmixing.so"_s));
    if (!library.load()) return {};
    const auto need = [&](const char* name, auto& entry) {
        Assert(FindEntry(library, name, entry),
               Format(u"В библиотеке %s нет функции %s", library.fileName(), QString::fromLatin1(name)));
    };
    TMixingEntries entries;
    need("PutPoolsPtr", entries.PutPoolsPtr);
    need("GetBlendCompUseMode", entries.GetBlendCompUseMode);
    need("GetBlendV", entries.GetBlendV);
    need("PutTCardPtr", entries.PutTCardPtr);
    need("MixBlend", entries.MixBlend);
    need("MixOptBlend", entries.MixOptBlend);
    return entries;
}
