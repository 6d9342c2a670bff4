#include "plant/history.h"

#include <QFile>

#include "plant/plant_archive.h"
#include "plant/plant_text.h"

int History(const QStringList& args) {
    bool ok = false;
    const double hours = args[2].toDouble(&ok);
    if (!ok || !(hours > 0 && hours <= 24 * 366)) throw EError(u"not a number of hours: "_s + args[2]);

    const auto project = std::make_shared<TProject>();
    const TProjectScope bound(project.get());
    LoadPlantToServe(*project, args[0], true);

    const TSteppedClock clock;
    const TDateTime end = Now();
    const TDateTime start = end - hours / 24;
    for (TDateTime hour = start; hour < end; hour = HourEnd(hour))
        if (const QString name = HourFileName(args[1], hour); QFile::exists(name))
            throw EError(u"there is an archive of that time already: "_s + name);
    SetCachedNow(start);
    TServedProject served(project, start);
    TPlantArchive archive(args[1], served);
    served.OnRenumbered = [&archive] { archive.Renumbered(ServerTime); };
    constexpr quint32 second = 100;
    while (CachedNow() < end) {
        TSteppedClock::Tick += second;
        const TDateTime now = ServerTime = CachedNow();
        served.Step(now);
        archive.Enter(now);
        served.Tags().Refresh(now, [&](int tag) { archive.Note(tag, now); });
        if (HourStart(now + 2.0 / 86400) != HourStart(now)) archive.Save(now);
    }
    return archive.Save(end) ? 0 : 1;
}
