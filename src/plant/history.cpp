#include "plant/history.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <QFile>
#include <QRegularExpression>

#include "base/format.h"
#include "plant/plant_archive.h"
#include "plant/plant_text.h"

namespace {

constexpr double twoCycles = 2.0 / 86400;
constexpr double runningIn = 1.0 / 24;  // the plant has filled and warmed up when its history begins

class TDiary {
public:
    void Read(const TProject& project, const QString& fileName);
    void WriteDue(TDateTime now);

private:
    struct TEntry {
        double TimeOfDay;
        TFB* FB;
        int Field;
        QString Value;
    };

    std::vector<TEntry> entries;
    TDateTime writtenUntil = 0;
};

void TDiary::Read(const TProject& project, const QString& fileName) {
    static const QRegularExpression form(u"^([01]\\d|2[0-3]):([0-5]\\d)\\s+(\\S+)\\.(\\S+)\\s*=\\s*(.+)$"_s);
    const QStringList lines = ReadLines(fileName);
    for (int i = 0; i < lines.size(); ++i) {
        const QString line = WithoutComment(lines[i]).trimmed();
        if (line.isEmpty()) continue;
        const auto m = form.match(line);
        TFB* fb = m.hasMatch() ? project.FindFBByPath(m.captured(3)) : nullptr;
        const int field = fb ? fb->FieldNumberByName(m.captured(4)) : 0;
        if (!field) throw EError(Format(u"%s:%d: not a time, a field and its value: %s", fileName, i + 1, line));
        entries.push_back({(m.captured(1).toInt() + m.captured(2).toInt() / 60.0) / 24, fb, field, m.captured(5)});
    }
}

void TDiary::WriteDue(TDateTime now) {
    const auto lastDue = [now](const TEntry& e) { return std::floor(now - e.TimeOfDay) + e.TimeOfDay; };
    if (entries.empty()) return;
    const TDateTime latest = lastDue(std::ranges::max(entries, {}, lastDue));
    if (std::exchange(writtenUntil, latest) == latest) return;
    for (const TEntry& e : entries)
        if (lastDue(e) == latest) SetFieldFromText(*e.FB, e.Field, e.Value);
}

// The history stops short of an hour that is there already, so a server may go on writing beside it.
TDateTime FreeUntil(const QString& folder, TDateTime start, TDateTime end) {
    if (const QString name = HourFileName(folder, start); QFile::exists(name))
        throw EError(u"there is an archive of that time already: "_s + name);
    for (TDateTime hour = HourEnd(start); hour < end; hour = HourEnd(hour))
        if (QFile::exists(HourFileName(folder, hour))) return std::max(start, hour - twoCycles);
    return end;
}

}  // namespace

int History(const QStringList& args) {
    bool ok = false;
    const double hours = args[2].toDouble(&ok);
    if (!ok || !(hours > 0 && hours <= 24 * 366)) throw EError(u"not a number of hours: "_s + args[2]);

    const auto project = std::make_shared<TProject>();
    const TProjectScope bound(project.get());
    project->IsTrial = true;  // the kept values, which it begins with, belong to the server
    LoadPlantToServe(*project, args[0], true);
    TDiary diary;
    if (args.size() > 3) diary.Read(*project, args[3]);

    const TSteppedClock clock;
    const TDateTime start = Now() - hours / 24;
    const TDateTime end = FreeUntil(args[1], start, Now());
    SetCachedNow(start - runningIn);
    TServedProject served(project, start - runningIn);
    const auto step = [&] {
        constexpr quint32 second = 100;
        TSteppedClock::Tick += second;
        const TDateTime now = ServerTime = CachedNow();
        diary.WriteDue(now);
        served.Step(now);
        return now;
    };
    while (CachedNow() < start) step();
    TPlantArchive archive(args[1], served);
    served.OnRenumbered = [&archive] { archive.Renumbered(ServerTime); };
    while (CachedNow() < end) {
        const TDateTime now = step();
        archive.Enter(now);
        served.Tags().Refresh(now, [&](int tag) { archive.Note(tag, now); });
        if (HourStart(now + twoCycles) != HourStart(now)) archive.Save(now);
    }
    return archive.Save(end) ? 0 : 1;
}
