// The values that a report prints, and lists of them by name: a report's parameters and the program's variables.
#pragma once

#include <optional>
#include <variant>
#include <vector>

#include <QVariant>

#include "base/datetime.h"

struct TReportMoment {
    TDateTime Value = 0;
    bool operator==(const TReportMoment&) const = default;
};

using TReportValue = std::variant<std::monostate, qint64, double, QString, TReportMoment>;

// The pattern is one of base/pattern.h. A text that reads as what the pattern is for, a number or a moment, is
// written by it too: SQLite knows moments only as texts.
TReportValue ValueForPattern(const TReportValue& value, QStringView pattern);
QString ReportValueText(const TReportValue& value, QStringView pattern = {});
double ReportValueNumber(const TReportValue& value);  // throws EConvertError

TReportValue ValueFromSql(const QVariant& value);
QVariant ValueForSql(const TReportValue& value);  // a moment goes as the text "yyyy-mm-dd hh:nn:ss"

// Names compare without case:  params.Set(u"Date1"_s, TReportMoment{from});
class TParams {
public:
    struct TParam {
        QString Name;
        TReportValue Value;
    };

    void Set(const QString& name, TReportValue value);  // adds one that is missing
    std::optional<TReportValue> Find(QStringView name) const;
    const std::vector<TParam>& Items() const { return items; }

private:
    std::vector<TParam> items;
};
