#include "blocks/cement/laboratory/dose_history.h"

#include <algorithm>

#include "base/format.h"
#include "base/pattern.h"
#include "blocks/cement/element_field.h"

TTypeDesc TDosesHistory::Describe() {
    std::vector<TFieldRow> rows{
        F<&TDosesHistory::AName>(u"AName"_s, u"Наименование"_s, dtEditor),
        F<&TDosesHistory::DTFormat>(u"DTFormat"_s, u"Формат значения времени"_s, dtSetPoint),
        F<&TDosesHistory::MassFormat>(u"MassFormat"_s, u"Формат значения массы"_s, dtSetPoint),
        F<&TDosesHistory::PercentFormat>(u"PercentFormat"_s, u"Формат значения процента"_s, dtSetPoint),
        F<&TDosesHistory::Length>(u"Length"_s, u"Длина истории"_s, dtStatus),
        F<&TDosesHistory::CHID>(u"CHID"_s, u"CHID"_s, dtStatus)};
    ForEachElement<std::tuple_size_v<TDozesHist>>([&]<size_t I>() {
        constexpr auto doses = &TDosesHistory::History;
        rows.push_back(ElementField<doses, I, &TMassHistData::Time>(Format(u"Time%d", I), u"Время"_s, dtStatus));
        rows.push_back(
            ElementField<doses, I, &TMassHistData::Mass>(Format(u"MassVal%d", I), u"Значение массы"_s, dtStatus));
        rows.push_back(ElementField<doses, I, &TMassHistData::Percent>(Format(u"PercentVal%d", I),
                                                                       u"Значение процента"_s, dtStatus));
    });
    return {kyDosesHistory, fbUpperOnly, std::move(rows)};
}

// A form that was open before the start refreshes once.
void TDosesHistory::Serve() {
    if (!std::exchange(Ok, true)) ++CHID;
}

void TDosesHistory::AddDose(TDateTime time, float mass, float percent) {
    TMassHistData dose{FormatDateTime(DTFormat, time), mass, percent};
    std::shift_right(History.begin(), History.end(), 1);
    History.front() = std::move(dose);
    if (Length < History.size()) ++Length;
    ++CHID;
}

size_t TDosesHistory::RowOfDose(TDateTime time, float mass, float percent) const {
    const QString text = FormatDateTime(DTFormat, time);
    const auto row = std::ranges::find_if(History, [&](const TMassHistData& dose) {
        return dose.Mass == mass && dose.Percent == percent && dose.Time == text;
    });
    return row == History.end() ? 0 : size_t(row - History.begin());
}

TMassHistData TDosesHistory::DeleteDose(size_t row) {
    TMassHistData gone = History.at(row);
    std::shift_left(History.begin() + qsizetype(row), History.end(), 1);
    History.back() = {};
    if (Length > 0) --Length;
    ++CHID;
    return gone;
}

void TDosesHistory::Clear() {
    History.fill({});
    Length = 0;
    ++CHID;
}
