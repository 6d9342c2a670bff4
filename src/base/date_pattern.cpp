#include <array>
#include <charconv>

#include <QVarLengthArray>

#include "base/pattern.h"

namespace {

const QStringList monthNames = {u"Январь"_s, u"Февраль"_s, u"Март"_s,     u"Апрель"_s,  u"Май"_s,    u"Июнь"_s,
                                u"Июль"_s,   u"Август"_s,  u"Сентябрь"_s, u"Октябрь"_s, u"Ноябрь"_s, u"Декабрь"_s};
const QStringList dayNames = {u"понедельник"_s, u"вторник"_s, u"среда"_s,      u"четверг"_s,
                              u"пятница"_s,     u"суббота"_s, u"воскресенье"_s};
const QStringList shortDayNames = {u"Пн"_s, u"Вт"_s, u"Ср"_s, u"Чт"_s, u"Пт"_s, u"Сб"_s, u"Вс"_s};

// Lists export moments by the million, so the text is gathered in place, without a string for each part.
class TMomentText {
public:
    void Add(QChar c) { text.append(c); }
    void Add(QStringView s) { text.append(s.data(), s.size()); }
    void Add(int n, qsizetype width) {
        if (width == 2 && n >= 0 && n < 100) return Add(QChar(u'0' + n / 10)), Add(QChar(u'0' + n % 10));
        char digits[12];
        const char* end = std::to_chars(std::begin(digits), std::end(digits), n).ptr;
        for (qsizetype size = end - digits; size < width; ++size) text.append(u'0');
        for (const char* c = digits; c != end; ++c) text.append(QLatin1Char(*c));
    }
    QString Text() const { return QString(text.data(), text.size()); }

private:
    QVarLengthArray<QChar, 64> text;
};

char16_t LowerLatin(QChar c) {
    return c >= u'A' && c <= u'Z' ? c.unicode() - u'A' + u'a' : c.unicode();
}

bool IsPlaceLetter(char16_t c) {
    return c == 'd' || c == 'm' || c == 'y' || c == 'h' || c == 'n' || c == 's' || c == 'z' || c == 't' || c == 'c';
}

// Reads a typed moment from left to right. Each function passes what it finds and the blanks after it.
struct TMomentReader {
    QStringView Rest;

    bool Word(QStringView word) {
        if (Rest.isEmpty() || LowerLatin(Rest.front()) != word.front() || !Rest.startsWith(word, Qt::CaseInsensitive))
            return false;
        Rest = Rest.sliced(word.size()).trimmed();
        return true;
    }
    bool Sign(QChar sign) {
        if (!Rest.startsWith(sign)) return false;
        Rest = Rest.sliced(1).trimmed();
        return true;
    }
    struct TNumber {
        int Value = 0, Digits = 0;
    };
    TNumber Number() {  // of up to four digits
        TNumber n;
        for (; n.Digits < 4 && n.Digits < Rest.size() && Rest[n.Digits] >= u'0' && Rest[n.Digits] <= u'9'; ++n.Digits)
            n.Value = n.Value * 10 + Rest[n.Digits].unicode() - u'0';
        Rest = Rest.sliced(n.Digits).trimmed();
        return n;
    }
};

QChar DateSign(const TLocale& locale) {
    for (const QChar c : locale.DateFormat)
        if (!c.isLetter()) return c;
    return u'.';
}

// Two or three numbers in the locale's order. Nothing, and nothing read, when the text does not begin so; the day that
// is returned may not exist.
std::optional<TCivilTime> ReadDate(TMomentReader& text, const TLocale& locale) {
    TMomentReader in = text;
    const QChar sign = DateSign(locale);
    std::array<TMomentReader::TNumber, 3> numbers;
    size_t count = 0;
    while (count < numbers.size() && (numbers[count] = in.Number()).Digits > 0) {
        ++count;
        if (!in.Sign(sign) && !in.Sign(u'-')) break;
    }
    if (count < 2) return {};
    text = in;

    TMomentReader::TNumber day, month, year;
    size_t next = 0;
    for (const QChar c : locale.DateFormat) {
        const char16_t letter = LowerLatin(c);
        auto* part = letter == 'd' ? &day : letter == 'm' ? &month : letter == 'y' && count == 3 ? &year : nullptr;
        if (part && part->Digits == 0) *part = numbers[next++];
    }
    if (year.Digits <= 2) {  // this year, or the nearest such year, at most 50 years back
        const int thisYear = SplitDateTime(Now()).Year;
        year.Value = year.Digits == 0 ? thisYear : year.Value + (thisYear - 50) / 100 * 100;
        if (year.Value < thisYear - 50) year.Value += 100;
    }
    return TCivilTime{year.Value, month.Value, day.Value};
}

// The rest of the text as a time of that day; the parts that are left out span their whole range.
std::optional<TDateRange> ReadTime(TMomentReader in, const TCivilTime& day) {
    constexpr std::array limits = {23, 59, 59, 999};
    constexpr QStringView signs = u"::.";
    const auto readHalfDay = [&] { return in.Word(u"am") ? 0 : in.Word(u"pm") ? 12 : -1; };
    const int halfBefore = readHalfDay();
    std::array<int, 4> from{}, to = limits;
    for (int i = 0; i < 4 && (i == 0 || in.Sign(signs[i - 1])); ++i) {
        const auto number = in.Number();
        if (number.Digits == 0 || number.Value > limits[i]) return {};
        from[i] = to[i] = number.Value;
    }
    const int half = halfBefore >= 0 ? halfBefore : readHalfDay();
    if (!in.Rest.isEmpty()) return {};
    if (half >= 0) {
        if (from[0] < 1 || from[0] > 12) return {};
        from[0] = to[0] = from[0] % 12 + half;
    }
    const auto moment = [&](const std::array<int, 4>& t) {
        return JoinDateTime({day.Year, day.Month, day.Day, t[0], t[1], t[2], t[3]});
    };
    return TDateRange{moment(from), moment(to)};
}

}  // namespace

QString FormatDateTime(QStringView pattern, TDateTime t, const TLocale& locale) {
    const TCivilTime at = SplitDateTime(t);
    const bool halfDays = pattern.contains(u'/') && (pattern.contains(u"am/pm", Qt::CaseInsensitive) ||
                                                     pattern.contains(u"a/p", Qt::CaseInsensitive));
    TMomentText out;
    const auto place = [&](char16_t letter, qsizetype n) {
        switch (letter) {
            case 'd':
                if (n == 1 || n == 2) return out.Add(at.Day, n);
                if (n == 3) return out.Add(shortDayNames[DayOfWeek(t) - 1]);
                return out.Add(n == 4 ? dayNames[DayOfWeek(t) - 1] : FormatDateTime(locale.DateFormat, t, locale));
            case 'm':
                if (n == 1 || n == 2) return out.Add(at.Month, n);
                return out.Add(n == 3 ? monthNames[at.Month - 1].left(3).toLower() : monthNames[at.Month - 1]);
            case 'y': return n <= 2 ? out.Add(at.Year % 100, 2) : out.Add(at.Year, 4);
            case 'h': return out.Add(halfDays ? (at.Hour + 11) % 12 + 1 : at.Hour, std::min<qsizetype>(n, 2));
            case 'n': return out.Add(at.Minute, std::min<qsizetype>(n, 2));
            case 's': return out.Add(at.Second, std::min<qsizetype>(n, 2));
            case 'z': return out.Add(at.Msec, std::min<qsizetype>(n, 3));
            case 't': return out.Add(FormatDateTime(n == 1 ? u"h:nn" : u"h:nn:ss", t, locale));
            case 'c':
                out.Add(FormatDateTime(locale.DateFormat, t, locale));
                if (at.Hour || at.Minute || at.Second) out.Add(FormatDateTime(u" h:nn:ss", t, locale));
        }
    };

    char16_t before = 0;  // the letter of the place before this one
    for (qsizetype i = 0; i < pattern.size();) {
        const QChar c = pattern[i];
        const QStringView rest = pattern.sliced(i);
        if (c == u'"' || c == u'\'') {
            const qsizetype end = rest.indexOf(c, 1);
            out.Add(rest.mid(1, end < 0 ? -1 : end - 1));
            i += end < 0 ? rest.size() : end + 1;
        } else if (halfDays && rest.startsWith(u"am/pm", Qt::CaseInsensitive)) {
            out.Add(rest.mid(at.Hour < 12 ? 0 : 3, 2));
            i += 5;
        } else if (halfDays && rest.startsWith(u"a/p", Qt::CaseInsensitive)) {
            out.Add(rest[at.Hour < 12 ? 0 : 2]);
            i += 3;
        } else if (char16_t letter = LowerLatin(c); IsPlaceLetter(letter)) {
            qsizetype n = 1;
            while (n < rest.size() && LowerLatin(rest[n]) == letter) ++n;
            if (letter == 'm' && before == 'h') letter = 'n';
            place(letter, n);
            before = letter;
            i += n;
        } else {
            out.Add(c == u'/' ? DateSign(locale) : c);
            ++i;
        }
    }
    return out.Text();
}

std::optional<TDateRange> ParseDateRange(QStringView text, const TLocale& locale) {
    TMomentReader in{text.trimmed()};
    const std::optional<TCivilTime> date = ReadDate(in, locale);
    if (date && !IsCivilDate(date->Year, date->Month, date->Day)) return {};
    if (date && in.Rest.isEmpty()) return TDateRange{JoinDateTime(*date), JoinDateTime(*date) + 1};
    return ReadTime(in, date.value_or(TCivilTime()));
}

std::optional<TDateTime> ParseDateTime(QStringView text, const TLocale& locale) {
    const auto range = ParseDateRange(text, locale);
    return range ? std::optional(range->From) : std::nullopt;
}
