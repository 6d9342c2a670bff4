#include "reports/template/functions.h"

#include <cmath>

#include "base/errors.h"
#include "base/format.h"
#include "base/pattern.h"
#include "reports/dates/interval_dialog.h"

namespace {

constexpr double secondsInDay = 86'400;

// Halves go to the even number.
qint64 NearestWhole(double number) {
    if (!(std::abs(number) < 0x1p63)) throw ERangeError(Format(u"число %s слишком велико", FormatGeneral(number)));
    return std::llrint(number);
}

quint16 WordArgument(const TReportValue& value) {
    return quint16(NearestWhole(ReportValueNumber(value)));
}

TReportValue CompanyName(const TReportArguments&) {
    return u"ЗАО НПФ \"Вельтарна\""_s;
}

TReportValue CurrentDayName(const TReportArguments&) {
    return FormatDateTime(u"dddd", Now(), TLocale::System());
}

TReportValue CurrentMoment(const TReportArguments&) {
    return TReportMoment{Now()};
}

TReportValue WholeHours(const TReportArguments& arguments) {
    return NearestWhole(std::trunc(ReportValueNumber(arguments[0])));
}

TReportValue MinutesOfHours(const TReportArguments& arguments) {
    const double hours = ReportValueNumber(arguments[0]);
    return NearestWhole((hours - std::trunc(hours)) * 60);
}

TReportValue AskInterval(const TReportArguments& arguments) {
    const auto& [startName, endName, unused] = arguments;
    TDateTime end = Now(), start = end - 1;
    if (!ChooseInterval(true, start, end)) start = end = Now();
    ReportVariables().Set(ReportValueText(startName), TReportMoment{start});
    ReportVariables().Set(ReportValueText(endName), TReportMoment{end});
    return {};
}

TReportValue VariableValue(const TReportArguments& arguments) {
    return ReportVariables().Find(ReportValueText(arguments[0])).value_or(TReportValue());
}

TReportValue EncodedTime(const TReportArguments& arguments) {
    const auto& [hour, minute, second] = arguments;
    return TReportMoment{(WordArgument(hour) * 3600 + WordArgument(minute) * 60 + WordArgument(second)) / secondsInDay};
}

TReportValue EncodedDate(const TReportArguments& arguments) {
    const auto& [year, month, day] = arguments;
    const TCivilTime date{WordArgument(year), WordArgument(month), WordArgument(day)};
    if (!IsCivilDate(date.Year, date.Month, date.Day))
        throw EConvertError(Format(u"нет такой даты: %d.%d.%d", date.Day, date.Month, date.Year));
    return TReportMoment{JoinDateTime(date)};
}

constexpr TReportFunction reportFunctions[] = {
    {u"COMPANYNAME", CompanyName, u"COMPANYNAME([])/ Возвращает название компании разработчика."},
    {u"GETID", nullptr, u"GETID(<BookId>)/ Возвращает из программы идентификатор из справочника с кодом \"BookId\""},
    {u"CURRENTDAYNAME", CurrentDayName,
     u"CURRENTDAYNAME([])/ Возвращает название текущего дня недели в соответствии с национальной установкой"},
    {u"NOW", CurrentMoment, u"NOW([])/ Возвращает текущее время и дату"},
    {u"HRS", WholeHours, u"HRS(<Hours>)/ Возврашает количество целых часов  из дробного аргумента \"Hours\" "},
    {u"MNS", MinutesOfHours,
     u"MNS(<Hours>)/ Возврашает значение целого количества минут из дробной части передаваемого аргумента  \"Hours\" "},
    {u"GETINTERVAL", AskInterval,
     u"GETINTERVAL(<DATESTARTNAME>,<DATEENDNAМE>)/ Возврашает значение интервала времени  как вариантный массив"},
    {u"GETVARIABLE", VariableValue,
     u"GETVARIABLE(<VARIABLE NAME>)/ Возврашает значение переменной предварительно добавленой "},
    {u"ENCODETIME", EncodedTime,
     u"ENCODETIME(<HOUR>,<MIN>,<SECOND>)/ Преобразует целочисленные значения часов, минут и секунд в формат времени "},
    {u"ENCODEDATE", EncodedDate,
     u"ENCODEDATE(<YEAR>,<MONTH>,<DAY>)/ Преобразует целочисленные значения года, месяца и дня в формат даты "},
};

}  // namespace

std::span<const TReportFunction> ReportFunctions() {
    return reportFunctions;
}

const TReportFunction* FindReportFunction(QStringView name) {
    for (const TReportFunction& function : reportFunctions)
        if (function.Call && SameText(function.Name, name)) return &function;
    return nullptr;
}

TParams& ReportVariables() {
    static TParams variables;
    return variables;
}
