#include "plant/history.h"

#include <QFile>

#include "archive/archive_project.h"
#include "base/log.h"
#include "base/pattern.h"
#include "base/scoped.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"

namespace {

QString HourFileName(const QString& root, TDateTime time) {
    return GetArcPath(root, false, time) + GetArcName(time);
}

}  // namespace

TPlantArchive::TPlantArchive(const QString& root, const std::unique_ptr<TTagSession>& tags)
    : root(root), tags(tags), writer(root, [&tags] {
          TFieldsDataBuff slice;
          tags->Collect(slice, 0);
          const QByteArray image = tags->Project().Save();
          return TInitSection{image, slice.Pack()}.Write();
      }) {}

// The file says what stood there when the last server ended. Records of another plant would be read as fields of this
// one, so its hour is put aside under a name that no reader looks for.
void TPlantArchive::GoOn(TDateTime time) {
    const QString name = HourFileName(root, time);
    const auto file = THourFile::Load(name);
    if (!file) return;
    const TScoped reading(NodeRole, quint8(nrClient));
    const auto before = LoadProjectFromArchive(file->InitSection());
    if (before && TTagSession(before).SameShape(*tags) && CompareProjects(*before, tags->Project()).isEmpty())
        for (int tag = 0; tag < tags->Count(); ++tag) Note(tag, time);
    else
        QFile::rename(name, name + FormatDateTime(u"'.'hhnnss"_s, time));
}

void TPlantArchive::Note(int tag, TDateTime time) {
    const TTagInfo& info = tags->Info(tag);
    if (failed || !(info.Flags & tfArchived)) return;
    try {
        writer.Add(time, info.FB, info.Field, info.Category, tags->Value(tag).ToBytes());
    } catch (const EError& e) {
        failed = true;
        LogMessage(u"Архив не записан: "_s + e.Message, llError);
    }
}

bool TPlantArchive::Save(TDateTime time) {
    try {
        writer.Save(time);
        failed = false;
    } catch (const EError& e) {
        if (!std::exchange(failed, true)) LogMessage(u"Архив не записан: "_s + e.Message, llError);
    }
    return !failed;
}

int History(const QStringList& args) {
    bool ok = false;
    const double hours = args[2].toDouble(&ok);
    if (!ok || !(hours > 0 && hours <= 24 * 366)) throw EError(u"not a number of hours: "_s + args[2]);

    const auto project = std::make_shared<TProject>();
    const TProjectScope bound(project.get());
    SimulateOnSU = true;
    SimPrj = true;
    {
        const TScoped loading(NodeRole, quint8(nrClient));
        LoadPlant(*project, args[0]);
    }
    NodeRole = nrServer;

    const TSteppedClock clock;
    const TDateTime end = Now();
    const TDateTime start = end - hours / 24;
    for (TDateTime hour = start; hour < end; hour = HourEnd(hour))
        if (const QString name = HourFileName(args[1], hour); QFile::exists(name))
            throw EError(u"there is an archive of that time already: "_s + name);
    SetCachedNow(start);
    TPlantCycle plant(*project);
    const auto tags = std::make_unique<TTagSession>(project);
    TPlantArchive archive(args[1], tags);
    constexpr quint32 second = 100;
    while (CachedNow() < end) {
        TSteppedClock::Tick += second;
        const TDateTime now = ServerTime = CachedNow();
        plant.Step();
        tags->Refresh(now, [&](int tag) { archive.Note(tag, now); });
        if (HourStart(now + 2.0 / 86400) != HourStart(now)) archive.Save(now);
    }
    return archive.Save(end) ? 0 : 1;
}
