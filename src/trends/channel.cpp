#include "trends/channel.h"

#include "base/format.h"
#include "engine/project.h"
#include "widgets/screen_locale.h"

namespace {

struct TChannelField {
    TFB& Block;
    const TFieldInfo& Info;
    QString Name;  // as the channel spells it
};

std::optional<TChannelField> FindChannelField(TProject& project, const QString& name) {
    const qsizetype point = name.lastIndexOf(u'.');
    if (point <= 0 || point == name.size() - 1) return {};
    TFB* fb = project.FindFBByPath(name.left(point));
    const TFieldInfo* info = fb ? fb->FieldInfoByName(name.mid(point + 1)) : nullptr;
    if (!info) return {};
    return TChannelField{*fb, *info, name.mid(point + 1)};
}

bool IsAnalogFieldName(const QString& field) {
    static const QStringList names = SplitWords(u"XT XI XTep EdVal XBLL XBL XBH XBHH", u" ");
    return names.contains(field, Qt::CaseInsensitive);
}

TChannelKind KindOfField(const TChannelField& field) {
    const TStorage storage = field.Info.Storage;
    const bool isNumber = storage >= fdtByte && storage <= fdtFloat;
    const TFieldInfo *low = field.Block.FieldInfoByName(u"XBmin"), *high = field.Block.FieldInfoByName(u"XBmax");
    if (low && high && IsAnalogFieldName(field.Name) && isNumber)
        return field.Block.FieldAddr(low->Number) == field.Block.FieldAddr(high->Number) ? chNumeric : chScaled;
    if (field.Info.DataType == dtAlarm)
        return storage == fdtBool ? chAlarmFlag : storage == fdtByte ? chAlarmByte : chUnsupported;
    return storage == fdtBool ? chDiscrete : isNumber ? chNumeric : chUnsupported;
}

double LimitOf(TFB& fb, QStringView field) {
    const TFieldInfo& info = *fb.FieldInfoByName(field);
    const void* value = fb.FieldAddr(info.Number);
    return value && info.Storage != fdtBool ? TFieldValue::Read(info.Storage, value).Number() : 0;
}

}  // namespace

TChannelKind ClassifyChannel(TProject* project, const QString& name) {
    if (!project) throw EError(u"Проект не загружен: нет связи с сервером."_s);
    const TProjectDataLock locked(*project);
    const auto field = FindChannelField(*project, name);
    return field ? KindOfField(*field) : chMissing;
}

TGraphDataList::TGraphDataList(TProject* project, const QString& name)
    : Name(name), Kind(ClassifyChannel(project, name)) {
    if (Kind == chMissing) Lack = u"нет в проекте"_s;
    if (Kind == chUnsupported) Lack = u"поле такого типа нельзя показать на графике"_s;
    if (!Lack.isEmpty()) return;
    const TProjectDataLock locked(*project);
    const auto [fb, info, field] = FindChannelField(*project, name).value();
    Storage = info.Storage;
    FBNumber = quint16(fb.GlobalId());
    FieldNumber = quint8(info.Number);
    Caption = Format(u"%s(%s)", fb.DisplayName(), field);
    if (IsAnalogFieldName(field) && field != u"XTep") Units = fb.Unit();
    if (Kind == chScaled) SetLimits(LimitOf(fb, u"XBmin"), LimitOf(fb, u"XBmax"));
    if (Kind == chAlarmByte) SetLimits(0, 10);

    const quint32 named = IsTwoState(Kind) ? 2 : Storage == fdtByte && Kind != chScaled ? 256 : 0;
    for (quint32 value = 0; value < named; ++value) {
        const TFieldValue state{Storage, value};
        const QString name = fb.ValueNameHooked(FieldNumber, state);
        valueNames << (name.isEmpty() ? state.ToText() : name);
    }
}

QString TGraphDataList::LegendText(const QString& value) const {
    if (!Lack.isEmpty()) return Format(u"%s: %s", DisplayName(), Lack);
    return value.isEmpty() ? DisplayName() : DisplayName() + u" = "_s + value;
}

void TGraphDataList::SetLimits(double a, double b) {
    if (!std::isfinite(a) || !std::isfinite(b)) return;
    Minimum = std::min(a, b);
    Maximum = std::max(a, b);
}

QString TGraphDataList::NumberText(double value) const {
    return FormatFixed(value, 7, 2, ScreenLocale) + u' ' + Units;
}

QString TGraphDataList::ValueText(double value) const {
    if (valueNames.isEmpty()) return NumberText(value);
    return valueNames.value(IsTwoState(Kind) ? value != 0 : qsizetype(value));
}

double TGraphDataList::NumberOf(quint32 raw) const {
    return IsTwoState(Kind) ? qint8(raw) : TFieldValue{Storage, raw & RawMask(Storage)}.Number();
}

void TGraphDataList::Append(TDateTime time, double value) {
    if (Points->Count() > 0) {
        const double held = Points->LastValue();
        const bool same = held == value || (!std::isfinite(held) && !std::isfinite(value));
        if (time > Points->LastTime()) Points->Append(time, held);
        if (same) return;
    }
    Points->Append(time, value);
}

void TGraphDataList::DropBefore(TDateTime time) {
    const size_t before = Points->FirstFrom(time);
    if (before > 2) Points->DropFirst(before - 2);
}

void TGraphDataList::FillFromArchive(const TArcReadData& data, TDateRange window) {
    std::optional<double> value;  // the last one known
    bool wasUnarchived = false;
    for (size_t n = 0; n < data.Stretches.size(); ++n) {
        const TArcStretch& stretch = data.Stretches[n];
        wasUnarchived =
            std::ranges::find(stretch.Unarchived, std::pair(FBNumber, FieldNumber)) != stretch.Unarchived.end();
        if (wasUnarchived) {
            value.reset();
            continue;
        }
        const bool isLast = n + 1 == data.Stretches.size();
        const TDateTime from = std::max(window.From, stretch.From),
                        to = stretch.To + (isLast ? TArcStretch::Slack : 0) >= window.To ? window.To : stretch.To;

        // After a clock was put back the later values count for the time that they cover, and the earlier for the rest.
        TSeriesPoints earlier;
        if (from <= to && Points->Count() > 0 && from < Points->LastTime()) {
            earlier = std::exchange(*Points, {});
            for (size_t i = 0; i < earlier.FirstFrom(from); ++i) Points->Append(earlier.Time(i), earlier.Value(i));
            if (Points->Count() > 0) Append(from, Points->LastValue());
        }

        // What was known before the line begins is its first value.
        if (!stretch.SameHour) value.reset();
        for (const TFieldItem& item : stretch.Slice)
            if (item.Addr.FB == FBNumber && item.Addr.Field == FieldNumber) value = NumberOf(item.Value);
        bool begun = false;
        const auto begin = [&] {
            if (from > to || std::exchange(begun, true)) return;
            if (Points->Count() > 0) Append(Points->LastTime(), SeriesGap);
            if (value) Append(from, *value);
        };
        const size_t end = isLast ? data.Events.size() : data.Stretches[n + 1].FirstEvent;
        for (size_t i = stretch.FirstEvent; i < end; ++i) {
            const TArcEvent& event = data.Events[i];
            if (event.GlobalId != FBNumber || event.FieldIndex != FieldNumber || event.Size < StorageSize[Storage])
                continue;
            if (event.Time > from) begin();
            value = NumberOf(TFieldValue::FromBytes(Storage, data.Value(event)).Raw);
            if (begun) Append(event.Time, *value);
        }
        begin();
        if (begun && value) Append(to, *value);
        if (earlier.Count() == 0 || earlier.LastTime() <= to) continue;
        size_t i = earlier.FirstFrom(to);
        Append(to, i > 0 ? earlier.Value(i - 1) : SeriesGap);
        if (i == 0) Append(earlier.Time(0), SeriesGap);
        for (; i < earlier.Count(); ++i) Points->Append(earlier.Time(i), earlier.Value(i));
    }
    Lack = wasUnarchived && Points->Count() == 0 ? UnarchivedText.toString() : QString();
}

double TGraphDataList::NearestValue(TDateTime time) const {
    const TSeriesPoints& points = *Points;
    if (points.Count() == 0 || time < points.Time(0)) return SeriesGap;
    if (time >= points.LastTime()) return points.LastValue();
    const size_t later = points.FirstFrom(std::nextafter(time, points.LastTime()));
    return points.Value(time - points.Time(later - 1) >= points.Time(later) - time ? later : later - 1);
}
