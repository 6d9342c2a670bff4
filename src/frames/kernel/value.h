// Everything a frame holds is a tree of objects with named values. Frame files are the text form of this tree, stored
// cells and old frames its binary form; the clipboard, the frame test, change tracking and cloning use it as it is.
#pragma once

#include <variant>
#include <vector>

#include <QByteArray>
#include <QLocale>
#include <QString>
#include <QStringList>

#include "base/errors.h"

class TValue;
struct TNode;

struct TNodeProp;
using TNodeProps = std::vector<TNodeProp>;

// A word whose meaning hangs on the property: enumeration value, True, nil, component, handler, named number.
struct TIdent {
    QString Name;
    bool operator==(const TIdent&) const = default;
};

// Form is the letter behind the number in the text: 's' single, 'c' currency (in 1/10000), 'd' date, 0 none.
struct TReal {
    double Number = 0;
    char Form = 0;
    bool operator==(const TReal&) const;
};

struct TIdentSet {
    QStringList Names;
    bool operator==(const TIdentSet&) const = default;
};

struct TValueList {
    std::vector<TValue> Values;
    bool operator==(const TValueList&) const;
};

struct TItem {
    TNodeProps Props;
    int Place = -1;  // written as "item [3]" when it is not negative
    bool operator==(const TItem&) const;
};

struct TItems {
    std::vector<TItem> Items;
    bool operator==(const TItems&) const;
};

// Whole components as one value: "( object … end )".
struct TObjects {
    std::vector<TNode> Nodes;
    bool operator==(const TObjects&) const;
};

// A value that does not suit its property. The message names neither property nor element: whoever sets it does.
class EValue : public EError {
    using EError::EError;
};

class TValue {
public:
    using TAny = std::variant<std::monostate, qint64, TReal, QString, TIdent, TIdentSet, TValueList, QByteArray, TItems,
                              TObjects>;

    TValue() = default;  // nothing: such a property is not stored
    template <class T>
    requires(!std::is_arithmetic_v<std::remove_cvref_t<T>> && !std::same_as<std::remove_cvref_t<T>, TValue> &&
             std::constructible_from<TAny, T>) TValue(T&& v)
        : any(std::forward<T>(v)) {}
    template <std::integral T>
    requires(!std::same_as<T, bool>) TValue(T v);
    TValue(std::floating_point auto v);
    TValue(std::same_as<bool> auto v);

    bool IsNull() const { return any.index() == 0; }
    template <class T>
    const T* If() const {
        return std::get_if<T>(&any);
    }
    const TAny& Any() const { return any; }

    // What the value says as the wanted kind; throws EValue when it cannot be said so.
    qint64 Int() const;
    double Real() const;  // integers too
    bool Bool() const;
    const QString& Text() const;
    const QString& Ident() const;
    const QByteArray& Bytes() const;
    QStringList Texts() const;  // a list of texts

    QString Show() const;  // a few words for messages

    bool operator==(const TValue&) const = default;

private:
    template <class T>
    const T& As(const char* wanted) const;

    TAny any;
};

struct TNodeProp {
    QString Name;  // dotted for nested objects: "Font.Height"
    TValue Value;
    bool operator==(const TNodeProp&) const = default;
};

struct TNode {
    enum TForm : quint8 { nfObject, nfInherited, nfInline };

    QString Class, Name = {};
    TNodeProps Props = {};
    std::vector<TNode> Kids = {};
    int Place = -1;  // written as "object Name: Class [3]" when it is not negative
    TForm Form = nfObject;

    const TValue* Find(QStringView prop) const;  // null when the node does not hold it
    bool operator==(const TNode&) const = default;
};

// A value can only be made where all that it may hold is known.
template <std::integral T>
requires(!std::same_as<T, bool>) TValue::TValue(T v) : any(qint64(v)) {}
TValue::TValue(std::floating_point auto v) : any(TReal{v}) {}
TValue::TValue(std::same_as<bool> auto v) : any(TIdent{v ? QStringLiteral("True") : QStringLiteral("False")}) {}
