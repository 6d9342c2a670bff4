#include "base/machine_key.h"

#include <QDir>
#include <QFileInfo>

#include "base/errors.h"
#include "base/format.h"
#include "base/text.h"

namespace {

// A file of settings is replaced as a whole, so its folder must be open too.
bool MayRewriteSettings(const QFileInfo& file) {
    if (!file.dir().mkpath(u"."_s) || !QFileInfo(file.path()).isWritable()) return false;
    return !file.exists() || (file.isFile() && file.isReadable() && file.isWritable());
}

}  // namespace

std::optional<TSettings> OpenMachineIniKey(QStringView key, TKeyMode mode) {
    const TSettings settings = MachineSettings(key);
    const bool mayCreate = mode == kmWrite || mode == kmReadOrCreate;
    if (mode != kmWrite && settings.Exists()) return settings;
    if (mayCreate && MayRewriteSettings(QFileInfo(settings.FileName()))) return settings;
    if (mode == kmTryRead) return std::nullopt;

    const QString failure = mode == kmRead ? u"не найдена"_s : mode == kmWrite ? u"не создана"_s : u"не открыта"_s;
    throw EInOutError(
        Format(u"Секция реестра HKEY_LOCAL_MACHINE\\%s %s. Видимо, нет прав для доступа к реестру.\n"
               u"Файл настроек: %s",
               key, failure, settings.FileName()));
}
