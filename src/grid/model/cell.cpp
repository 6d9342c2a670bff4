#include "grid/model/cell.h"

#include <bit>
#include <cmath>

#include "base/bytes.h"
#include "base/format.h"
#include "grid/model/collate.h"

namespace {

constexpr double msec = 1.0 / 86'400'000;

[[noreturn]] void BadInt(QStringView s) {
    throw EGridError(Format(u"Неверное целое число \"%s\"", s));
}
[[noreturn]] void BadPositive(QStringView s) {
    throw EGridError(Format(u"Неверное целое положительное число \"%s\"", s));
}

qint64 ReadInt(QStringView s, qint64 low, qint64 high) {
    const QStringView t = s.trimmed();
    bool ok = false;
    const qint64 n = t.startsWith(u'$') ? qint64(t.mid(1).toULongLong(&ok, 16)) : t.toLongLong(&ok);
    if (!ok || n > high || (n < low && low < 0)) BadInt(s);
    if (n < low) BadPositive(s);
    return n;
}
qint64 ReadUnsigned(QStringView s) {
    return ReadInt(s, 0, UINT32_MAX);
}
qint64 ReadSigned(QStringView s) {
    return ReadInt(s, INT32_MIN, INT32_MAX);
}

// "12" and "12.5"; the minor is a number of its own, so "3.5" is version 3.05.
TIntPair ReadPair(const QString& s) {
    const qsizetype dot = s.indexOf(u'.');
    const auto part = [](QStringView t) { return quint16(ReadInt(t, 0, 0xFFFF)); };
    if (dot < 0) return {part(s), TIntPair::NoMinor};
    return {part(QStringView(s).left(dot)), part(QStringView(s).mid(dot + 1))};
}

template <class T>
int Sign(T a, T b) {
    return a < b ? -1 : a > b;
}

int CompareFloats(double a, double b) {
    return std::isunordered(a, b) ? std::isnan(a) - std::isnan(b) : Sign(a, b);
}

}  // namespace

const QString TCellData::noText;

void TCellData::ThrowOtherKind() const {
    if (IsNull()) throw EGridError(u"ячейка не может быть пустой"_s);
    throw EAssert(u"the value of a cell is of another kind than its type"_s);
}

int CompareCells(const TCellData& a, const TCellData& b) {
    if (const int d = KindOf(a) - KindOf(b); d != 0 || a.IsNull()) return d;
    if (const auto* text = std::get_if<QString>(&a.Value)) return CompareTexts(*text, b.Text());
    if (const auto* number = std::get_if<qint64>(&a.Value)) return Sign(*number, b.Int());
    if (const auto* number = std::get_if<double>(&a.Value)) return CompareFloats(*number, b.Float());
    // A missing minor comes before every minor: adding one wraps 65535 to 0.
    const TIntPair p = a.Pair(), q = b.Pair();
    return p.Major != q.Major ? p.Major - q.Major : quint16(p.Minor + 1) - quint16(q.Minor + 1);
}

int CompareSearched(const TCellData& searched, const TCellData& item, bool caseSensitive) {
    if (KindOf(searched) != KindOf(item) || item.IsNull()) return CompareCells(searched, item);
    const auto cs = caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive;
    if (searched.DataType == cdtString) return !item.Text().startsWith(searched.Text(), cs);
    if (searched.DataType == cdtLongString) return !item.Text().contains(searched.Text(), cs);
    if (searched.DataType == cdtDate || searched.DataType == cdtDateTime)
        return CompareFloats(RoundedMsec(searched.Float()), RoundedMsec(item.Float()));
    if (searched.DataType != cdtIntPair) return CompareCells(searched, item);
    // An item without minor lies beyond every minor, hence outside of 9.0-9.17.
    const TIntPair p = searched.Pair(), q = item.Pair();
    if (p.Major != q.Major) return p.Major - q.Major;
    return p.Minor == TIntPair::NoMinor ? 0 : p.Minor - q.Minor;
}

QString CellToText(const TCellData& cell, const QString& dateFormat, const TLocale& locale) {
    if (cell.IsNull()) return {};
    switch (cell.DataType) {
        case cdtString:
        case cdtLongString: return cell.Text();
        case cdtInt:
        case cdtSignedInt: return QString::number(cell.Int());
        case cdtHex: return Format(u"$%.4X", cell.Int());
        case cdtDouble: return FormatGeneral(cell.Float(), 15, locale);
        case cdtDate:
            if (cell.Float() < msec) return {};
            return FormatDateTime(dateFormat.isEmpty() ? u"ddddd"_s : dateFormat, cell.Float(), locale);
        case cdtDateTime: {
            const double t = cell.Float();
            if (std::fabs(t) < msec) return {};
            const QString usual = std::fabs(t) < 1 ? u"hh:nn:ss"_s : u"ddddd hh:nn:ss"_s;
            return FormatDateTime(dateFormat.isEmpty() ? usual : dateFormat, t, locale);
        }
        case cdtIntPair: {
            const auto [major, minor] = cell.Pair();
            return minor == TIntPair::NoMinor ? QString::number(major) : Format(u"%d.%.2d", major, minor);
        }
        default: throw EGridError(u"a cell of this type is converted by its column"_s);
    }
}

TCellData TextToCell(const QString& text, TCellDataType type, const TLocale& locale) {
    if (text.isEmpty()) return TCellData::Empty(type);
    switch (type) {
        case cdtString:
        case cdtLongString: return {text, type};
        case cdtInt: return {ReadUnsigned(text), type};
        case cdtSignedInt: return {ReadSigned(text), type};
        case cdtHex: return {ReadUnsigned(text.contains(u'$') ? text : u'$' + text.trimmed()), type};
        case cdtIntPair: return ReadPair(text);
        case cdtDouble: {
            const auto v = ParseFloat(text, locale);
            if (!v) throw EGridError(Format(u"Неверное число \"%s\"", text));
            return {*v, type};
        }
        case cdtDate:
        case cdtDateTime: {
            auto t = ParseDateTime(text, locale);
            if (!t) throw EGridError(Format(u"'%s' is not a valid date and time", text));
            if (type == cdtDate)
                t = std::floor(*t);
            else if (*t >= 0 && *t < 1)
                *t += std::floor(Now());
            return {*t, type};
        }
        default: return TCellData::Empty(type);
    }
}

QString CellToKey(const TCellData& cell) {
    if (cell.IsNull()) return {};
    if (const auto* text = std::get_if<QString>(&cell.Value)) return *text;
    if (const auto* number = std::get_if<qint64>(&cell.Value)) return QString::number(*number);
    if (const auto* pair = std::get_if<TIntPair>(&cell.Value))
        return QString::number(qint32(quint32(pair->Major) << 16 | pair->Minor));
    // The bits of the number, its low half first.
    const auto bits = std::bit_cast<quint64>(cell.Float());
    return QString::number(std::rotl(bits, 32), 16).toUpper().rightJustified(16, u'0');
}

TCellData KeyToCell(const QString& key, TCellDataType type) {
    if (key.isEmpty()) return TCellData::Empty(type);
    switch (type) {
        case cdtString:
        case cdtLongString: return {key, type};
        case cdtSignedInt: return {ReadSigned(key), type};
        case cdtInt:
        case cdtEnum:
        case cdtLongEnum:
        case cdtHex: return {ReadUnsigned(key), type};
        case cdtIntPair: {
            const quint32 pair = quint32(ReadSigned(key));
            return TIntPair{quint16(pair >> 16), quint16(pair)};
        }
        case cdtDate:
        case cdtDateTime:
        case cdtDouble: {
            bool low = false, high = false;
            const quint64 bits = key.mid(8).toULongLong(&high, 16) << 32 | key.left(8).toULongLong(&low, 16);
            if (!low || !high || key.size() != 16) BadInt(key);
            return {std::bit_cast<double>(bits), type};
        }
        default: throw EGridError(u"a key of this type is converted by its column"_s);
    }
}
