#include <cmath>

#include "base/bytes.h"
#include "base/format.h"
#include "base/text.h"
#include "frames/kernel/forms.h"

namespace {

constexpr QByteArrayView Signature("TPF0", 4);

enum TTag : quint8 {
    tgNull,
    tgList,
    tgInt8,
    tgInt16,
    tgInt32,
    tgExtended,
    tgShortText,
    tgIdent,
    tgFalse,
    tgTrue,
    tgBytes,
    tgSet,
    tgLongText,
    tgNil,
    tgItems,
    tgSingle,
    tgCurrency,
    tgDate,
    tgWideText,
    tgInt64,
    tgUtf8Text,
    tgObjects = 64,  // our own: components inside a value
};

constexpr quint8 Prefix = 0xF0, PrefixInherited = 1, PrefixPlace = 2, PrefixInline = 4;

// 64 bits of mantissa with its leading one, then sign and exponent: the widest number of the old machines.
double ReadExtended(TByteReader& in) {
    const auto mantissa = in.Get<quint64>();
    const quint16 top = in.U16();
    const int exponent = top & 0x7FFF;
    double v = exponent == 0x7FFF ? (mantissa << 1 ? std::nan("") : HUGE_VAL)
                                  : std::ldexp(double(mantissa), exponent - 16383 - 63);
    return top & 0x8000 ? -v : v;
}

void WriteExtended(TByteWriter& out, double v) {
    const quint16 sign = std::signbit(v) ? 0x8000 : 0;
    quint64 mantissa = 0;
    quint16 top = 0;
    if (!std::isfinite(v)) {
        mantissa = std::isnan(v) ? 3ull << 62 : 1ull << 63;
        top = 0x7FFF;
    } else if (v != 0) {
        int exponent;
        mantissa = quint64(std::ldexp(std::frexp(std::abs(v), &exponent), 64));
        top = quint16(exponent + 16382);
    }
    out.Put<quint64>(mantissa);
    out.U16(top | sign);
}

class TBinaryReader {
public:
    explicit TBinaryReader(QByteArrayView file) : in(file) {}

    TNode Root() {
        try {
            if (in.Take(4) != Signature) throw EForm(u"нет признака двоичной формы"_s);
            return Object();
        } catch (const EError& e) {
            throw EForm(Format(u"Байт %d: %s", in.Pos(), e.Message));
        }
    }

private:
    quint8 Peek() {
        const quint8 next = in.U8();
        in.Seek(in.Pos() - 1);
        return next;
    }
    bool ListEnds() {
        if (Peek() != 0) return false;
        in.Skip(1);
        return true;
    }

    TNode Object() {
        TNesting level(depth);
        TNode node;
        quint8 length = in.U8();
        if (length >= Prefix) {
            node.Form = length & PrefixInherited ? TNode::nfInherited
                        : length & PrefixInline  ? TNode::nfInline
                                                 : TNode::nfObject;
            if (length & PrefixPlace) node.Place = int(Value().Int());
            length = in.U8();
        }
        node.Class = From1251(in.Take(length));
        node.Name = in.ShortStr();
        node.Props = Props();
        while (!ListEnds()) node.Kids.push_back(Object());
        return node;
    }

    TNodeProps Props() {
        TNodeProps props;
        while (!ListEnds()) {
            QString name = in.ShortStr();
            props.push_back({std::move(name), Value()});
        }
        return props;
    }

    qsizetype Length(int unit = 1) { return qsizetype(in.I32()) * unit; }

    TValue Value() {
        TNesting level(depth);
        const quint8 tag = in.U8();
        switch (tag) {
            case tgNull: return TIdent{u"Null"_s};
            case tgInt8: return in.Get<qint8>();
            case tgInt16: return in.Get<qint16>();
            case tgInt32: return in.I32();
            case tgInt64: return in.Get<qint64>();
            case tgExtended: return ReadExtended(in);
            case tgSingle: return TReal{in.Get<float>(), 's'};
            case tgCurrency: return TReal{double(in.Get<qint64>()), 'c'};
            case tgDate: return TReal{in.Get<double>(), 'd'};
            case tgShortText: return in.ShortStr();
            case tgLongText: return From1251(in.Take(Length()));
            case tgUtf8Text: return QString::fromUtf8(in.Take(Length()));
            case tgWideText: {
                const QByteArrayView bytes = in.Take(Length(2));
                QString s(bytes.size() / 2, Qt::Uninitialized);
                memcpy(s.data(), bytes.data(), bytes.size());
                return s;
            }
            case tgIdent: return TIdent{in.ShortStr()};
            case tgFalse: return false;
            case tgTrue: return true;
            case tgNil: return TIdent{u"nil"_s};
            case tgBytes: return in.Take(Length()).toByteArray();
            case tgSet: {
                TIdentSet set;
                for (QString name = in.ShortStr(); !name.isEmpty(); name = in.ShortStr()) set.Names << name;
                return set;
            }
            case tgList: {
                TValueList list;
                while (!ListEnds()) list.Values.push_back(Value());
                return list;
            }
            case tgItems: {
                TItems items;
                while (!ListEnds()) {
                    TItem& item = items.Items.emplace_back();
                    if (Peek() != tgList) item.Place = int(Value().Int());
                    if (in.U8() != tgList) throw EForm(u"неверный элемент набора"_s);
                    item.Props = Props();
                }
                return items;
            }
            case tgObjects: {
                TObjects objects;
                while (!ListEnds()) objects.Nodes.push_back(Object());
                return objects;
            }
        }
        throw EForm(Format(u"неизвестный вид значения %d", int(tag)));
    }

    TByteReader in;
    int depth = 0;
};

class TBinaryWriter {
public:
    QByteArray Root(const TNode& root) {
        out.Bytes(Signature);
        Object(root);
        return out.Release();
    }

    void operator()(std::monostate) { out.U8(tgNil); }
    void operator()(qint64 v) {
        if (v == qint8(v))
            Put<qint8>(tgInt8, qint8(v));
        else if (v == qint16(v))
            Put<qint16>(tgInt16, qint16(v));
        else if (v == qint32(v))
            Put<qint32>(tgInt32, qint32(v));
        else
            Put<qint64>(tgInt64, v);
    }
    void operator()(const TReal& v) {
        switch (v.Form) {
            case 's': return Put<float>(tgSingle, float(v.Number));
            case 'c': return Put<qint64>(tgCurrency, qint64(v.Number));
            case 'd': return Put<double>(tgDate, v.Number);
        }
        out.U8(tgExtended);
        WriteExtended(out, v.Number);
    }
    void operator()(const QString& s) {
        if (!std::all_of(s.begin(), s.end(), Fits1251)) {
            Put<qint32>(tgWideText, qint32(s.size()));
            out.Bytes({reinterpret_cast<const char*>(s.utf16()), 2 * s.size()});
        } else if (s.size() <= 255) {
            out.U8(tgShortText);
            out.ShortStr(s);
        } else {
            Put<qint32>(tgLongText, qint32(s.size()));
            out.Bytes(To1251(s));
        }
    }
    void operator()(const TIdent& v) {
        static const std::pair<QStringView, TTag> own[] = {
            {u"False", tgFalse}, {u"True", tgTrue}, {u"nil", tgNil}, {u"Null", tgNull}};
        for (const auto& [name, tag] : own)
            if (SameText(v.Name, name)) return out.U8(tag);
        out.U8(tgIdent);
        out.ShortStr(v.Name);
    }
    void operator()(const TIdentSet& v) {
        out.U8(tgSet);
        for (const QString& name : v.Names) out.ShortStr(name);
        out.U8(0);
    }
    void operator()(const TValueList& list) {
        out.U8(tgList);
        for (const TValue& v : list.Values) std::visit(*this, v.Any());
        out.U8(0);
    }
    void operator()(const QByteArray& bytes) {
        Put<qint32>(tgBytes, qint32(bytes.size()));
        out.Bytes(bytes);
    }
    void operator()(const TItems& items) {
        out.U8(tgItems);
        for (const TItem& item : items.Items) {
            if (item.Place >= 0) (*this)(qint64(item.Place));
            out.U8(tgList);
            Props(item.Props);
        }
        out.U8(0);
    }
    void operator()(const TObjects& objects) {
        out.U8(tgObjects);
        for (const TNode& node : objects.Nodes) Object(node);
        out.U8(0);
    }

private:
    template <class T>
    void Put(TTag tag, T v) {
        out.U8(tag);
        out.Put<T>(v);
    }

    void Object(const TNode& node) {
        const quint8 prefix = (node.Form == TNode::nfInherited ? PrefixInherited : 0) |
                              (node.Form == TNode::nfInline ? PrefixInline : 0) | (node.Place >= 0 ? PrefixPlace : 0);
        if (prefix) out.U8(Prefix | prefix);
        if (node.Place >= 0) (*this)(qint64(node.Place));
        out.ShortStr(node.Class);
        out.ShortStr(node.Name);
        Props(node.Props);
        for (const TNode& kid : node.Kids) Object(kid);
        out.U8(0);
    }

    void Props(const TNodeProps& props) {
        for (const TNodeProp& p : props) {
            if (p.Value.IsNull()) continue;
            out.ShortStr(p.Name);
            std::visit(*this, p.Value.Any());
        }
        out.U8(0);
    }

    TByteWriter out;
};

}  // namespace

bool IsBinaryForm(QByteArrayView file) {
    return file.startsWith(Signature);
}
TNode ReadBinaryForm(QByteArrayView file) {
    return TBinaryReader(file).Root();
}
QByteArray WriteBinaryForm(const TNode& root) {
    return TBinaryWriter().Root(root);
}
