#include "frames/kernel/value.h"

#include <cmath>

#include "base/format.h"
#include "base/text.h"

// A not-a-number equals itself here: comparing trees asks whether something was changed.
bool TReal::operator==(const TReal& o) const {
    if (Form == 's' && o.Form == 's' && float(Number) == float(o.Number)) return true;
    return Form == o.Form && (Number == o.Number || (std::isnan(Number) && std::isnan(o.Number)));
}

bool TValueList::operator==(const TValueList& o) const {
    return Values == o.Values;
}
bool TItem::operator==(const TItem& o) const {
    return Place == o.Place && Props == o.Props;
}
bool TItems::operator==(const TItems& o) const {
    return Items == o.Items;
}
bool TObjects::operator==(const TObjects& o) const {
    return Nodes == o.Nodes;
}

template <class T>
const T& TValue::As(const char* wanted) const {
    if (const T* v = std::get_if<T>(&any)) return *v;
    throw EValue(Format(u"%s вместо значения вида «%s»", Show(), QString::fromUtf8(wanted)));
}

qint64 TValue::Int() const {
    return As<qint64>("целое число");
}
const QString& TValue::Ident() const {
    return As<TIdent>("имя").Name;
}
const QByteArray& TValue::Bytes() const {
    return As<QByteArray>("двоичные данные");
}

const QString& TValue::Text() const {
    return As<QString>("текст");
}

double TValue::Real() const {
    if (auto* i = If<qint64>()) return double(*i);
    if (auto* word = If<TIdent>()) {
        if (SameText(word->Name, u"NaN")) return std::nan("");
        if (SameText(word->Name, u"Infinity")) return HUGE_VAL;
        if (SameText(word->Name, u"MinusInfinity")) return -HUGE_VAL;
    }
    return As<TReal>("число").Number;
}

bool TValue::Bool() const {
    const QString& name = As<TIdent>("True или False").Name;
    if (SameText(name, u"True")) return true;
    if (SameText(name, u"False")) return false;
    throw EValue(Format(u"%s вместо True или False", name));
}

QStringList TValue::Texts() const {
    QStringList texts;
    for (const TValue& v : As<TValueList>("список строк").Values) texts << v.Text();
    return texts;
}

QString TValue::Show() const {
    struct {
        QString operator()(std::monostate) const { return QStringLiteral("ничего"); }
        QString operator()(qint64 v) const { return QString::number(v); }
        QString operator()(const TReal& v) const {
            return QString::number(v.Number, 'g', QLocale::FloatingPointShortest);
        }
        QString operator()(const QString& v) const { return u'\'' + v.left(40) + u'\''; }
        QString operator()(const TIdent& v) const { return v.Name; }
        QString operator()(const TIdentSet& v) const { return u'[' + v.Names.join(u", "_s) + u']'; }
        QString operator()(const TValueList&) const { return QStringLiteral("список"); }
        QString operator()(const QByteArray& v) const { return Format(u"%d байт", v.size()); }
        QString operator()(const TItems&) const { return QStringLiteral("набор элементов"); }
        QString operator()(const TObjects&) const { return QStringLiteral("набор компонентов"); }
    } show;
    return std::visit(show, any);
}

const TValue* TNode::Find(QStringView prop) const {
    for (const TNodeProp& p : Props)
        if (SameText(p.Name, prop)) return &p.Value;
    return nullptr;
}
