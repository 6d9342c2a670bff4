#include "reports/report_value.h"

#include <algorithm>

#include <QDateTime>

#include "base/errors.h"
#include "base/format.h"
#include "widgets/screen_locale.h"

namespace {

// The wall clock as the database tells it, whatever zone the driver has put on it.
TReportMoment MomentOf(QDate d, QTime t) {
    return {JoinDateTime({d.year(), d.month(), d.day(), t.hour(), t.minute(), t.second(), t.msec()})};
}

QDate DayZero() {
    const TCivilTime zero;
    return {zero.Year, zero.Month, zero.Day};
}

// "2005-01-10 12:00:00", or either half of it.
std::optional<TReportMoment> ReadSqlMoment(QStringView text) {
    constexpr int dateLetters = 10;
    const QDate date = QDate::fromString(text.left(dateLetters), Qt::ISODate);
    if (date.isValid() && text.size() == dateLetters) return MomentOf(date, QTime(0, 0));
    const QTime time = QTime::fromString(date.isValid() ? text.mid(dateLetters + 1) : text, Qt::ISODateWithMs);
    if (!time.isValid() || !text.contains(u':')) return {};
    return MomentOf(date.isValid() ? date : DayZero(), time);
}

bool IsNumberPattern(QStringView pattern) {
    return pattern.contains(u'0') || pattern.contains(u'#');
}

// Firebird and PostgreSQL fill a CHAR column with blanks, the former up to four times its length.
QString WithoutPadding(QString text) {
    while (text.endsWith(u' ')) text.chop(1);
    return text;
}

}  // namespace

TReportValue ValueForPattern(const TReportValue& value, QStringView pattern) {
    if (pattern.isEmpty() || std::holds_alternative<std::monostate>(value)) return value;
    const QString* text = std::get_if<QString>(&value);
    if (!IsNumberPattern(pattern)) {
        if (!text) return TReportMoment{ReportValueNumber(value)};
        if (const auto moment = ReadSqlMoment(*text)) return *moment;
        return value;
    }
    if (!text) return ReportValueNumber(value);
    if (const auto number = ParseFloat(*text)) return *number;
    return value;
}

QString ReportValueText(const TReportValue& value, QStringView pattern) {
    if (const auto* text = std::get_if<QString>(&value)) return *text;
    if (const auto* whole = std::get_if<qint64>(&value); whole && pattern.isEmpty()) return QString::number(*whole);
    if (const auto* moment = std::get_if<TReportMoment>(&value)) {
        const bool isTimeOfDay = moment->Value >= 0 && moment->Value < 1;
        return FormatDateTime(!pattern.isEmpty() ? pattern : isTimeOfDay ? u"tt" : u"c", moment->Value, ScreenLocale);
    }
    if (std::holds_alternative<std::monostate>(value)) return {};
    return FormatFloat(pattern, ReportValueNumber(value), ScreenLocale);
}

double ReportValueNumber(const TReportValue& value) {
    if (const auto* whole = std::get_if<qint64>(&value)) return double(*whole);
    if (const auto* number = std::get_if<double>(&value)) return *number;
    if (const auto* moment = std::get_if<TReportMoment>(&value)) return moment->Value;
    const auto* text = std::get_if<QString>(&value);
    if (!text) return 0;
    if (const auto number = ParseFloat(*text)) return *number;
    throw EConvertError(Format(u"'%s' не является числом", *text));
}

TReportValue ValueFromSql(const QVariant& value) {
    if (value.isNull()) return {};
    switch (value.typeId()) {
        case QMetaType::Bool:
        case QMetaType::Short:
        case QMetaType::Int:
        case QMetaType::UInt:
        case QMetaType::LongLong:
        case QMetaType::ULongLong: return qint64(value.toLongLong());
        case QMetaType::Float:
        case QMetaType::Double: return value.toDouble();
        case QMetaType::QDateTime: return MomentOf(value.toDateTime().date(), value.toDateTime().time());
        case QMetaType::QDate: return MomentOf(value.toDate(), QTime(0, 0));
        case QMetaType::QTime: return MomentOf(DayZero(), value.toTime());
        default: return WithoutPadding(value.toString());
    }
}

QVariant ValueForSql(const TReportValue& value) {
    if (const auto* whole = std::get_if<qint64>(&value)) return *whole;
    if (const auto* number = std::get_if<double>(&value)) return *number;
    if (const auto* text = std::get_if<QString>(&value)) return *text;
    if (const auto* moment = std::get_if<TReportMoment>(&value))
        return FormatDateTime(u"yyyy-mm-dd hh:nn:ss", moment->Value);
    return {};
}

void TParams::Set(const QString& name, TReportValue value) {
    const auto found = std::ranges::find_if(items, [&](const TParam& p) { return SameText(p.Name, name); });
    if (found == items.end())
        items.push_back({name, std::move(value)});
    else
        found->Value = std::move(value);
}

std::optional<TReportValue> TParams::Find(QStringView name) const {
    for (const TParam& param : items)
        if (SameText(param.Name, name)) return param.Value;
    return {};
}
