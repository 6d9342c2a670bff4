#include "reports/stored_param.h"

#include "base/pattern.h"

TReportValue TStoredParam::ReportValue() const {
    using enum TParamDataType;
    if (Value.isEmpty()) return {};
    if (DataType == ftUnknown || DataType == ftString) return Value;
    const std::optional<double> number = ParseFloat(Value);
    if (DataType == ftDate || DataType == ftTime || DataType == ftDateTime) {
        const std::optional<TDateTime> moment = number ? number : ParseDateTime(Value);
        return moment ? TReportValue(TReportMoment{*moment}) : Value;
    }
    bool isWhole = false;
    if (const qint64 whole = Value.toLongLong(&isWhole); isWhole) return whole;
    return number ? TReportValue(*number) : Value;
}

// Files hold a value of any kind; the inspector edits a text.
void TStoredParam::ReadValue(const TValue& value) {
    if (const auto* word = value.If<TIdent>())
        Value = SameText(word->Name, u"True") ? u"1"_s : SameText(word->Name, u"False") ? u"0"_s : QString();
    else
        Value = value.If<QString>() ? value.Text() : FormatGeneral(value.Real());
}

const TClassInfo TStoredParam::Info = [] {
    TProp value = P<&TStoredParam::Value>("Value");
    value.Set = [](TObj& o, const TValue& v) { static_cast<TStoredParam&>(o).ReadValue(v); };
    return PublishedObject("TParam", {P<&TStoredParam::DataType>("DataType"), P<&TStoredParam::Name>("Name"),
                                      P<&TStoredParam::ParamType>("ParamType"), value});
}();
