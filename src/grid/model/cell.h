// One value of a list's cell, by whatever kind of column it stands in: how it is shown, how a typed text becomes
// one, which of two comes first, and how it is written into files. Sorting, filters, search, editing and mark files
// share these few functions. A cell owns its text.
#pragma once

#include <cmath>
#include <concepts>
#include <variant>

#include "base/errors.h"
#include "base/pattern.h"
#include "base/text.h"

class EGridError : public EError {
    using EError::EError;
};

enum TCellDataType : quint8 {
    cdtOwner,       // shown and compared by the owner's handlers only
    cdtString,      // text, searched and filtered by its beginning
    cdtLongString,  // text, searched and filtered by any part
    cdtInt,         // 0 .. 4294967295
    cdtSignedInt,
    cdtEnum,      // number of one of the column's texts
    cdtLongEnum,  // the same, chosen in a window of its own
    cdtDate,
    cdtDateTime,
    cdtIntPair,  // version: major and minor
    cdtDouble,
    cdtHex,          // 0 .. 4294967295, shown as "$001F"
    cdtColumn = 255  // the column's own type
};

struct TIntPair {
    static constexpr quint16 NoMinor = 0xFFFF;
    quint16 Major = 0, Minor = NoMinor;
    bool operator==(const TIntPair&) const = default;
};

struct TCellData {
    TCellDataType DataType = cdtColumn;
    std::variant<std::monostate, QString, qint64, double, TIntPair> Value;  // nothing: an empty cell

    TCellData() = default;
    TCellData(const QString& text, TCellDataType type = cdtColumn) : DataType(type), Value(text) {}
    TCellData(TIntPair pair) : DataType(cdtIntPair), Value(pair) {}
    template <std::integral T>
    TCellData(T number, TCellDataType type = cdtColumn) : DataType(type), Value(qint64(number)) {}
    TCellData(double number, TCellDataType type = cdtColumn) : DataType(type), Value(number) {}

    static TCellData Empty(TCellDataType type) {
        TCellData d;
        d.DataType = type;
        return d;
    }

    bool IsNull() const { return Value.index() == 0; }
    const QString& Text() const { return IsNull() ? noText : Get<QString>(); }
    // These three refuse an empty cell in words for the user, so a setter that needs a value just reads it.
    qint64 Int() const { return Get<qint64>(); }
    double Float() const { return Get<double>(); }
    TIntPair Pair() const { return Get<TIntPair>(); }
    bool operator==(const TCellData&) const = default;

private:
    static const QString noText;

    template <class T>
    const T& Get() const {
        if (const T* v = std::get_if<T>(&Value)) return *v;
        ThrowOtherKind();
    }
    [[noreturn]] void ThrowOtherKind() const;
};

// What a cell held and showed at one moment. The text alone could not bring the value back: it may be rounded.
struct TCellState {
    TCellData Value;
    QString Text;
};

// Moments are shown, typed and stored to the millisecond, so that is how searches and filters compare them.
inline double RoundedMsec(TDateTime t) {
    return std::rint(t * 86'400'000);
}

// Only values of one kind compare by value. Whole numbers are one kind, signed or not; empty cells are one, the first.
constexpr int CellKinds = cdtHex + 2;
constexpr int KindOf(TCellDataType type) {
    return type == cdtSignedInt || type == cdtHex ? cdtInt + 1 : type + 1;
}
inline int KindOf(const TCellData& cell) {
    return cell.IsNull() ? 0 : KindOf(cell.DataType);
}

// Negative when a comes first: the lower kind does, then the lower value. Texts compare without case; NaN
// comes after all numbers.
int CompareCells(const TCellData& a, const TCellData& b);

// The same, but 0 when the item satisfies what was searched for: a text its beginning (or any part, cdtLongString), a
// version without minor every minor of its major.
int CompareSearched(const TCellData& searched, const TCellData& item, bool caseSensitive = false);

// Conversions for every type but cdtOwner and the enumerations, whose texts the column holds (grid/model/column.h).
QString CellToText(const TCellData& cell, const QString& dateFormat, const TLocale& locale);
TCellData TextToCell(const QString& text, TCellDataType type, const TLocale& locale);
QString CellToKey(const TCellData& cell);  // for files: independent of locale and display
TCellData KeyToCell(const QString& key, TCellDataType type);
