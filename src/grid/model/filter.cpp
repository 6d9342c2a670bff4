#include "grid/model/filter.h"

#include "base/ask.h"
#include "base/format.h"
#include "base/recent.h"
#include "grid/model/item_order.h"

namespace {

const QString andEmpty = u" и пустые"_s, onlyEmpty = u"пустые"_s;

QStringList Parts(const QString& text) {
    QStringList parts;
    for (const QString& part : text.split(u',', Qt::SkipEmptyParts)) parts += part.trimmed();
    return parts;
}

}  // namespace

std::unique_ptr<TGridFilter> TGridFilter::ByType(TColumnData& column) {
    switch (column.DataType) {
        case cdtString:
        case cdtLongString: return std::make_unique<TGridStringFilter>(column);
        case cdtEnum:
        case cdtLongEnum: return std::make_unique<TGridEnumFilter>(column);
        case cdtDate:
        case cdtDateTime: return std::make_unique<TGridDateTimeFilter>(column);
        case cdtOwner:
        case cdtColumn: return nullptr;
        default: return std::make_unique<TGridRangeFilter>(column);
    }
}

void TGridFilter::SetActive(bool on) {
    if (on == active) return;
    active = on;
    Column.Order.FilterChanged(Column, on);
}

void TGridFilter::SwitchOn(bool changed) {
    if (!active)
        SetActive(true);
    else if (changed)
        Column.Order.Refresh();
}

void TGridFilter::Load(const TSettings& from) {
    ShowEmpty = from.GetBool(u"ShowEmpty", true);
}
void TGridFilter::Save(TSettings& to) const {
    to.SetBool(u"ShowEmpty", ShowEmpty);
}

void TGridFilter::LoadSettings() {
    Guarded([&] {
        const auto store = Column.Order.HistoryOf(Column, u"Filters"_s);
        if (!store) return;
        if (active)
            LoadHistory(*store);
        else
            Load(*store);
    });
}
void TGridFilter::SaveSettings() const {
    if (auto store = Column.Order.HistoryOf(Column, u"Filters"_s)) Save(*store);
}

// ── With a history ──────────────────────────────────────────────────────────────────────────────────────────────────

QString TGridHistoryFilter::GetText(const TLocale&) const {
    const QString text = History.value(0);
    if (!Active()) return {};
    if (text.isEmpty()) return ShowEmpty ? onlyEmpty : QString();
    return ShowEmpty ? text + andEmpty : text;
}

void TGridHistoryFilter::Load(const TSettings& from) {
    TGridFilter::Load(from);
    History = from.GetStrings(u"FilterHistory").mid(0, 10);
    // An empty text is a condition too ("only the empty cells"), though no entry for the list that drops down.
    if (from.GetInt(u"FilterHistoryCount") > 0 && from.GetStr(u"FilterHistory0").isEmpty()) History.prepend({});
}
void TGridHistoryFilter::Save(TSettings& to) const {
    TGridFilter::Save(to);
    to.SetStrings(u"FilterHistory", History);
}
void TGridHistoryFilter::LoadHistory(const TSettings& from) {
    const QString present = History.value(0);
    History = from.GetStrings(u"FilterHistory");
    AddRecent(History, present);
}

// ── A choice of enumeration texts ───────────────────────────────────────────────────────────────────────────────────

bool TGridEnumFilter::Passes(const TCellData& cell) const {
    return std::find(Values.begin(), Values.end(), cell.Int()) != Values.end();
}

QStringList TGridEnumFilter::Texts() const {
    QStringList texts;
    for (int value : Values) texts += Column.GetCellText({value, Column.DataType}, {});
    return texts;
}

QString TGridEnumFilter::GetText(const TLocale&) const {
    if (!Active()) return {};
    if (Values.empty()) return onlyEmpty;
    return Texts().join(u", "_s) + (ShowEmpty ? andEmpty : QString());
}

void TGridEnumFilter::Apply(const std::vector<int>& values, bool nothingHidden, bool showEmpty) {
    const bool changed = values != Values || showEmpty != ShowEmpty;
    const bool on = showEmpty ? !nothingHidden : !values.empty();
    Values = on ? values : std::vector<int>();
    ShowEmpty = on && showEmpty;
    if (!Values.empty()) AddRecent(History, Texts().join(u','));
    SaveSettings();
    if (on)
        SwitchOn(changed);
    else
        SetActive(false);
}

void TGridEnumFilter::Load(const TSettings& from) {
    TGridHistoryFilter::Load(from);
    Values.clear();
    // A filter for empty cells only has no values; the top of its history is an older condition.
    if (from.Has(u"Count") && from.GetInt(u"Count") == 0) return;
    if (Column.Options & coSaveEnumAsString) {
        for (const QString& text : Parts(History.value(0))) try {
                const int value = Column.FindEnumValue(text);
                if (std::find(Values.begin(), Values.end(), value) == Values.end()) Values.push_back(value);
            } catch (const EGridError&) {  // a text that the enumeration has lost
            }
        return;
    }
    for (int i = 0, n = from.GetInt(u"Count"); i < n && from.Has(u"Value"_s + QString::number(i)); ++i)
        Values.push_back(from.GetInt(u"Value"_s + QString::number(i)));
}
void TGridEnumFilter::Save(TSettings& to) const {
    TGridHistoryFilter::Save(to);
    to.SetInt(u"Count", int(Values.size()));
    for (size_t i = 0; i < Values.size(); ++i) to.SetInt(u"Value"_s + QString::number(i), Values[i]);
}

// ── Ranges of numbers ───────────────────────────────────────────────────────────────────────────────────────────────

bool TGridRangeFilter::Passes(const TCellData& cell) const {
    const bool inside = std::any_of(Ranges.begin(), Ranges.end(), [&](const TRange& r) {
        return CompareSearched(r.Low, cell) <= 0 && CompareSearched(r.High, cell) >= 0;
    });
    return inside != InvertFilter;
}

// Ranges read the same on every workstation, so "." is their decimal sign and "," stands between them.
std::vector<TGridRangeFilter::TRange> TGridRangeFilter::ParseRanges(const QString& text) const {
    std::vector<TRange> ranges;
    for (const QString& part : Parts(text)) try {
            const qsizetype dash = part.indexOf(u'-', 1);  // the first one may be the sign of the lower bound
            const TCellData a = Column.TextToData(dash < 0 ? part : part.left(dash).trimmed(), {});
            const TCellData b = dash < 0 ? a : Column.TextToData(part.mid(dash + 1).trimmed(), {});
            if (a.IsNull() || b.IsNull()) throw EGridError(part);
            ranges.push_back(CompareSearched(a, b) > 0 ? TRange{b, a} : TRange{a, b});
        } catch (const EError&) {
            throw EGridError(Format(u"Неверно задан диапазон %s", part));
        }
    return ranges;
}

QString TGridRangeFilter::RangesToText() const {
    QStringList texts;
    for (const TRange& r : Ranges) {
        const QString low = Column.GetCellText(r.Low, {}), high = Column.GetCellText(r.High, {});
        texts += low == high ? low : low + u'-' + high;
    }
    return texts.join(u',');
}

QString TGridRangeFilter::ExampleText() const {
    switch (Column.DataType) {
        case cdtIntPair: return u"5-8,9.0-9.17,10.34"_s;
        case cdtHex: return u"1,8-0A,F0-FF"_s;
        case cdtDouble: return u"3.14159,5.3-5.5,-3--1"_s;
        default: return u"1,3-5,20-46,99"_s;
    }
}

void TGridRangeFilter::Apply(const QString& text, bool showEmpty, bool invert) {
    const QString before = RangesToText();
    Ranges = ParseRanges(text);
    const QString now = RangesToText();
    const bool changed = now != before || showEmpty != ShowEmpty || invert != InvertFilter;
    ShowEmpty = showEmpty;
    InvertFilter = invert;
    if (Ranges.empty() && !showEmpty) return SetActive(false);
    AddRecent(History, now);
    SaveSettings();
    SwitchOn(changed);
}

void TGridRangeFilter::Load(const TSettings& from) {
    TGridHistoryFilter::Load(from);
    InvertFilter = from.GetBool(u"InvertFilter");
    Ranges.clear();
    if (!Guarded([&] { Ranges = ParseRanges(History.value(0)); })) AddRecent(History, {});
}
void TGridRangeFilter::Save(TSettings& to) const {
    TGridHistoryFilter::Save(to);
    to.SetBool(u"InvertFilter", InvertFilter);
}

// ── A piece of text ─────────────────────────────────────────────────────────────────────────────────────────────────

bool TGridStringFilter::Passes(const TCellData& cell) const {
    if (ShowAllNotEmpty) return true;
    if (Text.isEmpty()) return false;
    return anywhere ? cell.Text().contains(Text, Qt::CaseInsensitive) : BeginsWith(cell.Text(), Text);
}

QString TGridStringFilter::HelpText() const {
    return anywhere ? u"Показать значения, содержащие строку:"_s : u"Показать значения, начинающиеся со строки:"_s;
}

void TGridStringFilter::Apply(const QString& text, bool showEmpty, bool showAllNotEmpty) {
    const bool changed = text != Text || showEmpty != ShowEmpty || showAllNotEmpty != ShowAllNotEmpty;
    ShowEmpty = showEmpty;
    ShowAllNotEmpty = showAllNotEmpty;
    if (showEmpty == showAllNotEmpty && (showEmpty || text.isEmpty())) return SetActive(false);
    Text = text;
    AddRecent(History, text);
    SaveSettings();
    SwitchOn(changed);
}

void TGridStringFilter::Load(const TSettings& from) {
    TGridHistoryFilter::Load(from);
    ShowAllNotEmpty = from.GetBool(u"ShowAllNotEmpty");
    Text = History.value(0);
}
void TGridStringFilter::Save(TSettings& to) const {
    TGridHistoryFilter::Save(to);
    to.SetBool(u"ShowAllNotEmpty", ShowAllNotEmpty);
}

// ── An interval of time ─────────────────────────────────────────────────────────────────────────────────────────────

bool TGridDateTimeFilter::Passes(const TCellData& cell) const {
    constexpr double second = 1000;
    const double t = RoundedMsec(cell.Float());
    return (Interval.HaveDateFrom || Interval.HaveDateTo) &&
           (!Interval.HaveDateFrom || t >= RoundedMsec(Interval.DateFrom)) &&
           (!Interval.HaveDateTo || t <= RoundedMsec(Interval.DateTo) + second);
}

QString TGridDateTimeFilter::GetText(const TLocale& locale) const {
    if (!Active()) return {};
    if (!Interval.HaveDateFrom && !Interval.HaveDateTo) return onlyEmpty;
    const QString usual = Column.DataType == cdtDate ? u"ddddd"_s : u"ddddd hh:nn:ss"_s;
    const QString format = Column.DateFormat.isEmpty() ? usual : Column.DateFormat;
    const auto bound = [&](bool have, TDateTime t, const QString& open) {
        return have ? FormatDateTime(format, t, locale) : open;
    };
    return u"от "_s + bound(Interval.HaveDateFrom, Interval.DateFrom, u"начала"_s) + u" до "_s +
           bound(Interval.HaveDateTo, Interval.DateTo, u"конца"_s) + (ShowEmpty ? andEmpty : QString());
}

void TGridDateTimeFilter::Apply(const TInterval& interval, bool showEmpty) {
    const bool changed = interval != Interval || showEmpty != ShowEmpty;
    Interval = interval;
    ShowEmpty = showEmpty;
    SaveSettings();
    if (Interval.HaveDateFrom || Interval.HaveDateTo || showEmpty)
        SwitchOn(changed);
    else
        SetActive(false);
}

void TGridDateTimeFilter::Load(const TSettings& from) {
    TGridFilter::Load(from);
    const TInterval open;
    Interval = {from.GetBool(u"HaveDateFrom"), from.GetBool(u"HaveDateTo"), from.GetFloat(u"DateFrom", open.DateFrom),
                from.GetFloat(u"DateTo", open.DateTo)};
}
void TGridDateTimeFilter::Save(TSettings& to) const {
    TGridFilter::Save(to);
    to.SetFloat(u"DateFrom", Interval.DateFrom);
    to.SetFloat(u"DateTo", Interval.DateTo);
    to.SetBool(u"HaveDateFrom", Interval.HaveDateFrom);
    to.SetBool(u"HaveDateTo", Interval.HaveDateTo);
}
