#include <array>

#include <QRegularExpression>

#include "base/format.h"
#include "base/pattern.h"

namespace {

const QStringList monthNames = {u"Январь"_s, u"Февраль"_s, u"Март"_s,     u"Апрель"_s,  u"Май"_s,    u"Июнь"_s,
                                u"Июль"_s,   u"Август"_s,  u"Сентябрь"_s, u"Октябрь"_s, u"Ноябрь"_s, u"Декабрь"_s};
const QStringList dayNames = {u"понедельник"_s, u"вторник"_s, u"среда"_s,      u"четверг"_s,
                              u"пятница"_s,     u"суббота"_s, u"воскресенье"_s};
const QStringList shortDayNames = {u"Пн"_s, u"Вт"_s, u"Ср"_s, u"Чт"_s, u"Пт"_s, u"Сб"_s, u"Вс"_s};

QString Padded(int n, qsizetype width) {
    return QString::number(n).rightJustified(width, u'0');
}

QChar DateSign(const TLocale& locale) {
    for (const QChar c : locale.DateFormat)
        if (!c.isLetter()) return c;
    return u'.';
}

}  // namespace

QString FormatDateTime(QStringView pattern, TDateTime t, const TLocale& locale) {
    const TCivilTime at = SplitDateTime(t);
    const bool halfDays =
        pattern.contains(u"am/pm", Qt::CaseInsensitive) || pattern.contains(u"a/p", Qt::CaseInsensitive);
    const auto place = [&](char16_t letter, qsizetype n) -> QString {
        switch (letter) {
            case 'd':
                if (n == 1 || n == 2) return Padded(at.Day, n);
                if (n == 3) return shortDayNames[DayOfWeek(t) - 1];
                return n == 4 ? dayNames[DayOfWeek(t) - 1] : FormatDateTime(locale.DateFormat, t, locale);
            case 'm':
                if (n == 1 || n == 2) return Padded(at.Month, n);
                return n == 3 ? monthNames[at.Month - 1].left(3).toLower() : monthNames[at.Month - 1];
            case 'y': return n <= 2 ? Padded(at.Year % 100, 2) : Padded(at.Year, 4);
            case 'h': return Padded(halfDays ? (at.Hour + 11) % 12 + 1 : at.Hour, std::min<qsizetype>(n, 2));
            case 'n': return Padded(at.Minute, std::min<qsizetype>(n, 2));
            case 's': return Padded(at.Second, std::min<qsizetype>(n, 2));
            case 'z': return Padded(at.Msec, std::min<qsizetype>(n, 3));
            case 't': return FormatDateTime(n == 1 ? u"h:nn" : u"h:nn:ss", t, locale);
            case 'c': {
                const QString date = FormatDateTime(locale.DateFormat, t, locale);
                const bool midnight = !at.Hour && !at.Minute && !at.Second;
                return midnight ? date : date + FormatDateTime(u" h:nn:ss", t, locale);
            }
        }
        return {};
    };

    QString out;
    char16_t before = 0;  // the letter of the place before this one
    for (qsizetype i = 0; i < pattern.size();) {
        const QChar c = pattern[i];
        const QStringView rest = pattern.sliced(i);
        if (c == u'"' || c == u'\'') {
            const qsizetype end = rest.indexOf(c, 1);
            out += rest.mid(1, end < 0 ? -1 : end - 1);
            i += end < 0 ? rest.size() : end + 1;
        } else if (rest.startsWith(u"am/pm", Qt::CaseInsensitive)) {
            out += rest.mid(at.Hour < 12 ? 0 : 3, 2);
            i += 5;
        } else if (rest.startsWith(u"a/p", Qt::CaseInsensitive)) {
            out += rest[at.Hour < 12 ? 0 : 2];
            i += 3;
        } else if (char16_t letter = c.toLower().unicode(); QStringView(u"dmyhnsztc").contains(letter)) {
            qsizetype n = 1;
            while (n < rest.size() && rest[n].toLower() == letter) ++n;
            if (letter == 'm' && before == 'h') letter = 'n';
            out += place(letter, n);
            before = letter;
            i += n;
        } else {
            out += c == u'/' ? DateSign(locale) : c;
            ++i;
        }
    }
    return out;
}

std::optional<TDateRange> ParseDateRange(QStringView text, const TLocale& locale) {
    const QString sign = u"\\s*[-"_s + QRegularExpression::escape(QString(DateSign(locale))) + u"]\\s*"_s;
    const QRegularExpression datePart(Format(u"^(\\d{1,4})%s(\\d{1,4})(?:%s(\\d{1,4}))?(?:%s)?\\s*", sign, sign, sign));
    static const QRegularExpression timePart(
        u"^(am|pm)?\\s*(\\d{1,4})(?:\\s*:\\s*(\\d{1,4})(?:\\s*:\\s*(\\d{1,4})"
        "(?:\\s*\\.\\s*(\\d{1,4}))?)?)?\\s*(am|pm)?$"_s,
        QRegularExpression::CaseInsensitiveOption);
    QString rest = text.trimmed().toString();
    std::optional<TDateTime> date;
    if (const auto m = datePart.match(rest); m.hasMatch()) {
        QString order;
        for (const QChar c : locale.DateFormat.toLower())
            if (QStringView(u"dmy").contains(c) && !order.contains(c)) order += c;
        const int thisYear = SplitDateTime(Now()).Year;
        const QString year = m.captured(3).isEmpty() ? QString() : m.captured(int(order.indexOf(u'y')) + 1);
        if (year.isEmpty()) order.remove(u'y');
        const int month = m.captured(int(order.indexOf(u'm')) + 1).toInt(),
                  day = m.captured(int(order.indexOf(u'd')) + 1).toInt();
        int y = year.isEmpty() ? thisYear : year.toInt();
        if (!year.isEmpty() && year.size() <= 2) {  // the nearest such year, at most 50 years back
            y += (thisYear - 50) / 100 * 100;
            if (y < thisYear - 50) y += 100;
        }
        if (!IsCivilDate(y, month, day)) return {};
        date = JoinDateTime({y, month, day});
        rest.remove(0, m.capturedEnd());
        if (rest.isEmpty()) return TDateRange{*date, *date + 1};
    }

    const auto m = timePart.match(rest);
    if (!m.hasMatch()) return {};
    constexpr std::array limits = {23, 59, 59, 999};
    std::array<int, 4> from{}, to = limits;
    for (int i = 0; i < 4; ++i)
        if (const QString s = m.captured(i + 2); !s.isEmpty()) from[i] = to[i] = s.toInt();
    if (const QString half = (m.captured(1) + m.captured(6)).toLower(); !half.isEmpty()) {
        if (half.size() > 2 || from[0] < 1 || from[0] > 12) return {};
        from[0] = to[0] = from[0] % 12 + (half == u"pm" ? 12 : 0);
    }
    for (int i = 0; i < 4; ++i)
        if (from[i] > limits[i]) return {};
    TCivilTime day = SplitDateTime(date.value_or(0));
    const auto moment = [&](const std::array<int, 4>& t) {
        return JoinDateTime({day.Year, day.Month, day.Day, t[0], t[1], t[2], t[3]});
    };
    return TDateRange{moment(from), moment(to)};
}

std::optional<TDateTime> ParseDateTime(QStringView text, const TLocale& locale) {
    const auto range = ParseDateRange(text, locale);
    return range ? std::optional(range->From) : std::nullopt;
}
