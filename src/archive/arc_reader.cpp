#include "archive/arc_reader.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <future>

#include <QDir>
#include <QFileInfo>

#include "base/disk_file.h"
#include "base/log.h"
#include "base/text.h"

namespace {

constexpr size_t hoursAtOnce = 4;             // each holds a thread and its file in memory
constexpr qint64 largestHourFile = 1u << 31;  // the format counts in 32 bits

// No checksum covers the header.
bool FitsHour(const THourHeader& header, TDateTime hour) {
    const auto near = [hour](TDateTime t) { return t > 0 && t >= hour - 1 && t <= HourEnd(hour) + 1; };
    return near(header.FirstTime) && near(header.LastTime);
}

QStringList SortedEntries(const QString& folder, const QString& pattern, TArcEnd from) {
    return QDir(folder).entryList({pattern}, QDir::AllEntries | QDir::System,
                                  from == aeFirst ? QDir::SortFlags(QDir::Name) : QDir::Name | QDir::Reversed);
}

// The hour that a file of this month's folder stands for; 0 for any other name.
TDateTime HourOfName(const QString& name, int year, int month) {
    const QStringList numbers = SplitWords(name, u"-.");
    const int day = numbers.value(2).toInt(), hour = numbers.value(3).toInt();
    if (!IsCivilDate(year, month, day) || hour < 0 || hour > 23) return 0;
    const TDateTime time = JoinDateTime({year, month, day, hour});
    return GetArcName(time) == name ? time : 0;
}

// A trend can do without the slice, so a broken one is not the read's failure.
TFieldsDataBuff SliceOf(QByteArrayView initSection, const TArcMap& map) {
    TFieldsDataBuff slice;
    if (initSection.isEmpty()) return slice;
    try {
        if (const QByteArrayView bytes = TInitSection::Read(initSection).Slice; !bytes.isEmpty()) slice.Unpack(bytes);
    } catch (const EError& e) {
        slice.Clear();
        LogMessage(u"TArcReader.ReadData: "_s + e.Message, llError);
    }
    for (int i = 0; i < slice.Count() && !map.IsSame(); ++i) {
        const TTagAddr at = slice.Item(i).Addr;
        const auto [id, field] = map.Now(at.FB, at.Field);
        slice.Readdress(i, id, field);
    }
    return slice;
}

std::vector<TFieldItem> NamedItems(const TFieldsDataBuff& slice, const TArcReadFilter* filter) {
    std::vector<TFieldItem> items;
    for (int i = 0; filter && i < slice.Count(); ++i)
        if (const TFieldItem item = slice.Item(i); filter->Names(item.Addr.FB, item.Addr.Field)) items.push_back(item);
    return items;
}

// Of each field the latest value that was recorded behind the end of the read. After a clock was put back it holds.
class TLaterValues {
public:
    const std::vector<TFieldItem>& Items() const { return items; }
    void Keep(const TArcRecord& r, quint16 id, quint8 field) {
        Drop(id, field);
        TFieldItem item{.Addr = {id, field}, .Time = r.Time};
        if (size_t(r.Value.size()) > sizeof(item.Value)) return;  // no curve
        std::memcpy(&item.Value, r.Value.data(), size_t(r.Value.size()));
        items.push_back(item);
    }
    void Drop(quint16 id, quint8 field) {
        if (items.empty()) return;
        std::erase_if(items, [=](const TFieldItem& i) { return i.Addr.FB == id && i.Addr.Field == field; });
    }

private:
    std::vector<TFieldItem> items;
};

}  // namespace

// What one file gives. Records before its first time mark have the time 0 until the hours are joined.
struct TArcReader::THourPart {
    TDateTime Hour;
    THourHeader Header;
    TArcReadData Data = {};
    TDateTime LastMark = 0;
    std::shared_ptr<const TArcMap> Map = {};
};

TDateTime EndOfPast(TDateRange bounds, TDateTime now, bool byPlantClock) {
    constexpr TDateTime hour = 1.0 / 24, differenceOfZones = 1;  // the last hour of the archive still holds the present
    const TDateTime most = byPlantClock ? hour : differenceOfZones;
    return now > bounds.From && now < bounds.To - most ? now : bounds.To;
}

QString NoArchiveText(const QString& root) {
    return Format(u"Архив по указанному пути (%s) отсутствует, либо к нему нет доступа.", root);
}

std::optional<THourHeader> TArcReader::ReadHeader(const QString& fileName, TDateTime hour, int& retries) const {
    QFile file(fileName);
    while (!file.open(QIODevice::ReadOnly)) {
        if (retries == 0) {
            LogMessageFmt(llError, u"%s.GetHourArc: Ошибка открытия %s", u"TArcReader", fileName);
            return {};
        }
        --retries;
        std::mutex own;
        std::unique_lock lock(own);
        std::condition_variable_any().wait_for(lock, stop, OpenRetryDelay, [] { return false; });
    }
    const QByteArray bytes = file.read(HourHeaderSize);
    if (bytes.size() == HourHeaderSize)
        if (const THourHeader header = THourHeader::Read(bytes); FitsHour(header, hour)) return header;
    LogMessageFmt(llError, u"%s.GetHourArc: Ошибка чтения %s", u"TArcReader", fileName);
    return {};
}

TDateTime TArcReader::GetHourArc(TArcEnd end) const {
    int retries = 2;  // for the whole search: a folder that is closed to us must not cost a wait for each file
    for (const QString& yearName : SortedEntries(QDir(ArcPath).filePath(u"Archive"_s), u"????"_s, end)) {
        const int year = yearName.toInt();
        if (year <= 0) continue;
        for (int step = 0; step < 12; ++step) {
            const int month = end == aeFirst ? 1 + step : 12 - step;
            const QString folder = GetArcPath(ArcPath, false, JoinDateTime({year, month, 1}));
            for (const QString& name : SortedEntries(folder, u"*.HAR"_s, end)) {
                if (stop.stop_requested()) return 0;
                const TDateTime hour = HourOfName(name, year, month);
                if (hour <= 0) continue;
                if (const auto header = ReadHeader(folder + name, hour, retries))
                    return end == aeFirst ? header->FirstTime : header->LastTime;
            }
        }
    }
    return 0;
}

std::optional<THourFile> TArcReader::LoadHourFile(TDateTime time) const {
    const QFileInfo place(HourFileName(ArcPath, time));
    if (!place.exists()) return {};
    if (place.size() < largestHourFile)
        if (auto file = THourFile::Load(place.filePath()); file && FitsHour(file->Header, HourStart(time))) return file;
    LogMessageFmt(llError, u"Часовой архив %s повреждён и пропущен.", place.filePath());
    return {};
}

// Flattened: the compiler would otherwise call the byte reader five times for each of a million records.
[[gnu::flatten]] std::optional<TArcReader::THourPart> TArcReader::ReadHour(TDateTime hour, const TArcReadFilter* filter,
                                                                           TDateTime end, TArcNumbers& numbers) const {
    const auto file = LoadHourFile(hour);
    if (!file || stop.stop_requested()) return {};
    THourPart part{hour, file->Header};
    part.Data.InitSection = file->InitSection().toByteArray();
    part.Map = numbers.MapOf(part.Data.InitSection);
    const TArcMap& map = *part.Map;
    std::vector<TArcStretch>& stretches = part.Data.Stretches;
    stretches.push_back({.From = part.Header.FirstTime});
    TArcRecords records(file->Records());
    TDateTime first = 0;   // record of the file
    TDateTime latest = 0;  // of the present stretch
    const bool isForCurves = filter && TellsUnarchived;
    TLaterValues later;
    const auto beginStretch = [&](TDateTime endOfLast, TDateTime time) {
        stretches.back().To = endOfLast;
        stretches.push_back(
            {.From = time, .FirstEvent = part.Data.Events.size(), .SameHour = true, .Slice = later.Items()});
        latest = time;
    };
    for (TArcRecord r; records.Next(r);) {
        if (r.IsBreak())
            beginStretch(TByteReader(r.Value).Get<double>(), r.Time);
        else if (r.Time < latest - TArcStretch::Slack)
            beginStretch(latest, r.Time);
        if (first == 0) first = r.Time;
        // The clock stood wrong when the hour was begun, and was put back to before that: the header tells the later
        // run.
        if (r.Time < first) stretches.front().From = first;
        latest = std::max(latest, r.Time);
        // What follows a time behind the end may still belong to the span, when the clock was put back.
        if (r.EventType == HiddenEventType || (r.Time > end && !isForCurves)) continue;
        const auto [id, field] = map.Now(r.GlobalId, r.FieldIndex);
        if ((filter && !filter->Accept(id, field, r.EventType)) || (id == 0 && !map.IsSame())) continue;
        if (r.Time > end) {
            later.Keep(r, id, field);
            continue;
        }
        later.Drop(id, field);
        if (part.Data.Events.size() == MaxEvents) throw std::bad_alloc();
        part.Data.AddEvent(r.Time, id, field, r.EventType, r.Value);
    }
    stretches.back().To = stretches.size() == 1 ? part.Header.LastTime : std::max(latest, records.Time());
    part.LastMark = records.Time();
    if (isForCurves) {
        auto unarchived = map.Unarchived();
        for (const TArcEvent& e : part.Data.Events) {  // a field that has events was archived
            if (unarchived.empty()) break;
            std::erase(unarchived, std::pair(e.GlobalId, e.FieldIndex));
        }
        for (TArcStretch& stretch : stretches) stretch.Unarchived = unarchived;
    }
    return part;
}

// A few hours are read side by side and joined in their order.
void TArcReader::ReadHours(TArcReadData& data, const TArcReadFilter* filter, TDateRange span,
                           TDateTime& initTime) const {
    TArcNumbers numbers(Project, TellsUnarchived ? filter : nullptr, KeepsFormer);
    std::deque<std::future<std::optional<THourPart>>> reading;
    TDateTime next = HourStart(span.From), lastHour = 0, lastMark = 0;
    while ((next <= span.To || !reading.empty()) && !stop.stop_requested()) {
        for (; next <= span.To && reading.size() < hoursAtOnce && !stop.stop_requested(); next = HourEnd(next))
            if (QFile::exists(HourFileName(ArcPath, next)))
                reading.push_back(std::async(std::launch::async, &TArcReader::ReadHour, this, next, filter, span.To,
                                             std::ref(numbers)));
        if (reading.empty()) break;
        std::optional<THourPart> part = reading.front().get();
        reading.pop_front();
        if (!part) continue;
        if (data.Events.size() + part->Data.Events.size() > MaxEvents) throw std::bad_alloc();

        if (lastHour == 0) {
            data.InitSection = part->Data.InitSection;
            data.Slice = SliceOf(data.InitSection, *part->Map);
            if (!data.InitSection.isEmpty()) initTime = part->Hour;
        }
        std::vector<TArcStretch>& stretches = part->Data.Stretches;
        const bool goesOn = lastHour != 0 && HourEnd(lastHour) == part->Hour &&
                            stretches.front().From - data.Stretches.back().To <= TArcStretch::Slack &&
                            data.Stretches.back().Unarchived == stretches.front().Unarchived;
        for (TArcStretch& stretch : stretches) stretch.FirstEvent += data.Events.size();
        if (goesOn)
            data.Stretches.back().To = stretches.front().To;
        else
            stretches.front().Slice = NamedItems(SliceOf(part->Data.InitSection, *part->Map), filter);
        data.Stretches.insert(data.Stretches.end(), stretches.begin() + goesOn, stretches.end());

        for (TArcEvent& event : part->Data.Events) {
            if (event.Time != 0) break;
            event.Time = lastMark != 0 ? lastMark : part->Header.FirstTime;
        }
        data.AddEvents(std::move(part->Data));
        lastHour = part->Hour;
        if (part->LastMark != 0) lastMark = part->LastMark;
    }
    data.Former = numbers.TakeFormer();
}

std::pair<TDateTime, QByteArray> TArcReader::InitSectionAt(TArcEnd end, TDateRange span) const {
    const TDateRange bounds = GetArcBounds();
    const TDateTime first = HourStart(std::max(span.From, bounds.From - 1)),
                    last = HourStart(std::min(span.To, bounds.To + 1));
    constexpr TDateTime halfAnHour = 0.5 / 24;
    for (TDateTime hour = end == aeFirst ? first : last; bounds.From != 0 && hour >= first && hour <= last;
         hour = end == aeFirst ? HourEnd(hour) : HourStart(hour - halfAnHour)) {
        const QString name = HourFileName(ArcPath, hour);
        if (stop.stop_requested()) break;
        if (!QFile::exists(name)) continue;
        try {
            const THourHeader header = THourHeader::Read(ReadFileStart(name, HourHeaderSize));
            if (!FitsHour(header, hour) || header.InitLength <= 0) continue;
            return {hour, ReadFileStart(name, HourHeaderSize + header.InitLength).sliced(HourHeaderSize)};
        } catch (const EError&) {  // the read itself tells of a damaged hour
        }
    }
    return {};
}

bool TArcReader::ReadData(TArcReadData& data, const TArcReadFilter* filter, TDateTime start, TDateTime end,
                          TDateTime& initTime) {
    ErrorText.clear();
    initTime = 0;
    try {
        Assert(start != 0 && end != 0 && end > start);
        const TDateRange bounds = GetArcBounds();
        if (bounds.From == 0 || end < bounds.From || start > bounds.To) return false;
        // A header may be a day away from its hour.
        ReadHours(data, filter, {std::max(start, bounds.From - 1), std::min(end, bounds.To)}, initTime);
        return true;
    } catch (const std::exception& e) {
        data.Done();
        initTime = 0;
        const QString message = QString::fromUtf8(e.what());
        LogMessage(u"TArcReader.ReadData: "_s + message, llError);
        ErrorText = dynamic_cast<const std::bad_alloc*>(&e)
                        ? u"недостаточно памяти.\n\rПопробуйте уменьшить временной интервал и повторить попытку."_s
                        : message;
        return false;
    }
}
