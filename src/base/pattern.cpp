#include "base/pattern.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

#include <QLocale>

namespace {

// A number as digits without zeros at either end; the decimal point stands Exponent digits from the left.
struct TDigits {
    QString Text;
    int Exponent = 0;
};

// So many significant digits, several times faster than through Qt. Nothing where the next digit is a 5: to_chars would
// round an exact half to even.
std::optional<TDigits> QuickDigits(double v, int count) {
    if (v == 0) return TDigits();
    if (count < 1 || count > 17) return {};
    char text[32];
    const auto print = [&](int decimals) {
        return std::to_chars(std::begin(text), std::end(text), std::fabs(v), std::chars_format::scientific, decimals)
            .ptr;
    };
    if (std::find(text, print(count), 'e')[-1] == '5') return {};
    char* const end = print(count - 1);
    char* last = std::find(text, end, 'e');
    int exponent = 0;
    std::from_chars(last + (last[1] == '+' ? 2 : 1), end, exponent);
    last = std::remove(text, last, '.');
    while (last[-1] == '0') --last;
    return TDigits{QString::fromLatin1(text, last - text), exponent + 1};
}

// format 'f': digits after the point, format 'e': significant digits.
TDigits Digits(double v, char format, int count) {
    if (format == 'e')
        if (const auto quick = QuickDigits(v, count)) return *quick;
    const QString s = QString::number(std::fabs(v), format, format == 'e' ? count - 1 : count);
    const qsizetype e = s.indexOf(u'e'), point = s.indexOf(u'.');
    TDigits d{s.left(e).remove(u'.'), 0};
    d.Exponent = int(format == 'e' ? s.mid(e + 1).toInt() + 1 : point < 0 ? s.size() : point);
    while (d.Text.startsWith(u'0')) d.Text.remove(0, 1), --d.Exponent;
    while (d.Text.endsWith(u'0')) d.Text.chop(1);
    if (d.Text.isEmpty()) d.Exponent = 0;
    return d;
}

QString SpecialText(double v) {
    return std::isnan(v) ? u"NAN"_s : v < 0 ? u"-INF"_s : u"INF"_s;
}

// One part of a number pattern, taken apart into its places.
struct TNumberPart {
    struct TItem {
        QChar Place;   // '0', '#', 'E' or nothing for plain text
        QString Text;  // of an exponent: its sign
        int Digits = 0;
    };
    std::vector<TItem> Items;
    int Places = 0, Before = -1;  // all digit places, those before the point
    int FirstZero = -1, LastZero = -1;
    bool Grouped = false, HasExponent = false;

    explicit TNumberPart(QStringView s) {
        for (qsizetype i = 0; i < s.size(); ++i) {
            const QChar c = s[i];
            if (c == u'0' || c == u'#') {
                if (c == u'0') LastZero = Places, FirstZero = FirstZero < 0 ? Places : FirstZero;
                ++Places;
                Items.push_back({c, {}});
            } else if (c == u'.') {
                if (Before < 0) Before = Places;
            } else if (c == u',') {
                Grouped = true;
            } else if (c == u'"' || c == u'\'') {
                const qsizetype end = s.indexOf(c, i + 1);
                Items.push_back({{}, s.mid(i + 1, end < 0 ? -1 : end - i - 1).toString()});
                i = end < 0 ? s.size() : end;
            } else if (c.toUpper() == u'E' && i + 1 < s.size() && (s[i + 1] == u'+' || s[i + 1] == u'-')) {
                TItem exponent{u'E', s.mid(i, 2).toString()};
                for (++i; i + 1 < s.size() && s[i + 1] == u'0'; ++i) ++exponent.Digits;
                Items.push_back(exponent);
                HasExponent = true;
            } else {
                Items.push_back({{}, c});
            }
        }
        if (Before < 0) Before = Places;
    }

    TDigits Round(double v) const {
        return HasExponent ? Digits(v, 'e', std::max(Places, 1)) : Digits(v, 'f', Places - Before);
    }

    QString Text(const TDigits& d, const TLocale& locale) const {
        const QChar group = locale.Decimal == u',' ? QChar(QChar::Nbsp) : QChar(u',');
        const int first = FirstZero < 0 ? 0 : std::max(0, Before - FirstZero),  // places that always show a digit
            last = LastZero < 0 ? 0 : std::min(0, Before - LastZero - 1);
        // place n stands n digits before the point; more digits than places before it go to the first place
        int place = HasExponent ? Before : std::max(d.Exponent, Before);
        int missing = HasExponent ? 0 : std::max(0, Before - d.Exponent), more = HasExponent ? 0 : d.Exponent - Before;
        qsizetype next = 0;
        QString out;
        const auto put = [&] {
            QChar digit;
            if (missing > 0)
                --missing, digit = place <= first ? u'0' : u'\0';
            else if (next < d.Text.size())
                digit = d.Text[next++];
            else if (place > last)
                digit = u'0';
            if (!digit.isNull()) {
                if (place == 0) out += locale.Decimal;
                out += digit;
                if (Grouped && place > 1 && place % 3 == 1) out += group;
            }
            --place;
        };
        for (const TItem& item : Items) {
            if (item.Place.isNull()) {
                out += item.Text;
            } else if (item.Place == u'E') {
                const int e = d.Text.isEmpty() ? 0 : d.Exponent - Before;
                out += item.Text[0];
                if (e < 0)
                    out += u'-';
                else if (item.Text[1] == u'+')
                    out += u'+';
                out += QString::number(std::abs(e)).rightJustified(item.Digits, u'0');
            } else {
                for (; more > 0; --more) put();
                put();
            }
        }
        return out;
    }
};

std::vector<QStringView> Parts(QStringView pattern) {
    std::vector<QStringView> parts;
    QChar quote;
    qsizetype start = 0;
    for (qsizetype i = 0; i < pattern.size(); ++i) {
        const QChar c = pattern[i];
        if (!quote.isNull())
            quote = c == quote ? QChar() : quote;
        else if (c == u'"' || c == u'\'')
            quote = c;
        else if (c == u';')
            parts.push_back(pattern.sliced(start, i - start)), start = i + 1;
    }
    parts.push_back(pattern.mid(start));
    return parts;
}

QString Scientific(const TDigits& d, const TLocale& locale) {
    QString s = d.Text;
    if (s.size() > 1) s.insert(1, locale.Decimal);
    return s + u'E' + QString::number(d.Exponent - 1);
}

}  // namespace

const TLocale& TLocale::System() {
    static const TLocale system = [] {
        const QLocale l = QLocale::system();
        TLocale t;
        t.Decimal = l.decimalPoint().at(0);
        t.List = t.Decimal == u',' ? u';' : u',';
        const QString date = l.dateFormat(QLocale::ShortFormat).toLower();
        if (!date.contains(u"mmm")) t.DateFormat = date;
        return t;
    }();
    return system;
}

QString FormatFloat(QStringView pattern, double v, const TLocale& locale) {
    const std::vector<QStringView> parts = Parts(pattern);
    const auto choose = [&](double x) {
        const size_t n = x > 0 ? 0 : x < 0 ? 1 : 2;
        return n < parts.size() && !parts[n].isEmpty() ? n : 0;
    };
    size_t n = choose(v);
    if (!std::isfinite(v)) return SpecialText(v);
    if (parts[n].isEmpty()) return FormatGeneral(v, 15, locale);
    TNumberPart part(parts[n]);
    if (std::fabs(v) >= 1e18 && !part.HasExponent) return FormatGeneral(v, 15, locale);
    TDigits d = part.Round(v);
    if (d.Text.isEmpty() && choose(0) != n) {  // rounds to zero
        n = choose(0);
        part = TNumberPart(parts[n]);
        d = part.Round(0);
    }
    return (v < 0 && n == 0 && !d.Text.isEmpty() ? u"-"_s : QString()) + part.Text(d, locale);
}

QString FormatFixed(double v, int digits, int decimals, const TLocale& locale) {
    if (!std::isfinite(v)) return SpecialText(v);
    const TDigits significant = Digits(v, 'e', digits);
    if (significant.Exponent > digits) return FormatGeneral(v, digits, locale);
    if (significant.Exponent + decimals > digits) v = QString::number(v, 'e', digits - 1).toDouble();
    QString s = QString::number(v, 'f', decimals);
    if (s.startsWith(u'-') && Digits(v, 'f', decimals).Text.isEmpty()) s.remove(0, 1);
    return s.replace(u'.', locale.Decimal);
}

QString FormatGeneral(double v, int digits, const TLocale& locale) {
    if (!std::isfinite(v)) return SpecialText(v);
    // Most numbers were typed or rounded once, and their shortest exact text is the answer already.
    if (std::fabs(v) >= 1e-4 && std::fabs(v) < 1e15 && digits <= 15) {
        char text[48];
        const char* end = std::to_chars(std::begin(text), std::end(text), v, std::chars_format::fixed).ptr;
        if (std::count_if(std::cbegin(text), end, [](char c) { return c >= '0'; }) <= digits)
            return QString::fromLatin1(text, end - text).replace(u'.', locale.Decimal);
    }
    const TDigits d = Digits(v, 'e', digits);
    QString s = d.Text;
    if (s.isEmpty()) return u"0"_s;
    if (d.Exponent > digits || d.Exponent < -4)
        s = Scientific(d, locale);
    else if (d.Exponent <= 0)
        s = u'0' + (locale.Decimal + s.rightJustified(s.size() - d.Exponent, u'0'));
    else if (d.Exponent >= s.size())
        s = s.leftJustified(d.Exponent, u'0');
    else
        s.insert(d.Exponent, locale.Decimal);
    return v < 0 ? u'-' + s : s;
}

std::optional<double> ParseFloat(QStringView text, const TLocale& locale) {
    // Plain digits with a sign and a decimal sign, as imports bring them by the million, need no copies.
    char plain[32];
    const auto isPlain = [&](QChar c) { return (c >= u'0' && c <= u'9') || c == u'-' || c == locale.Decimal; };
    if (text.size() <= std::ssize(plain) && std::all_of(text.begin(), text.end(), isPlain)) {
        const char* end = std::transform(text.begin(), text.end(), plain,
                                         [&](QChar c) { return c == locale.Decimal ? '.' : c.toLatin1(); });
        double v = 0;
        if (const auto read = std::from_chars(plain, end, v); read.ec == std::errc() && read.ptr == end) return v;
    }
    QString s = text.trimmed().toString();
    if (locale.Decimal != u'.') {
        if (s.contains(u'.')) return {};
        s.replace(locale.Decimal, u'.');
    }
    // The words for infinity and the like are no numbers here.
    if (std::ranges::any_of(s, [](QChar c) { return c.isLetter() && c.toUpper() != u'E'; })) return {};
    bool ok = false;
    const double v = s.toDouble(&ok);
    return ok && std::isfinite(v) ? std::optional(v) : std::nullopt;
}
