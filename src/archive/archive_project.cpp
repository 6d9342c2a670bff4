#include "archive/archive_project.h"

#include "archive/hour_file.h"
#include "base/format.h"
#include "base/log.h"

std::shared_ptr<TProject> LoadProjectFromArchive(QByteArrayView initSection) {
    if (initSection.isEmpty()) return {};
    constexpr QStringView source = u"из архива";
    try {
        return LoadProjectFromMemory(TInitSection::Read(initSection).Project, source);
    } catch (const EError& e) {
        LogMessage(Format(u"Ошибка (%s) при загрузке проекта %s.", e.Message, source), llFatal);
        return {};
    }
}
