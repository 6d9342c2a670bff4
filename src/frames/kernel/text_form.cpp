#include <charconv>
#include <cmath>

#include "base/format.h"
#include "base/text.h"
#include "frames/kernel/forms.h"

namespace {

constexpr int LineLength = 64;  // characters of a text before it goes on in the next line
constexpr int BytesPerLine = 32;
constexpr int Decimals = 18;
constexpr ushort FirstCyrillicCode = 1000;  // a code of four digits turns its line into letters

bool IsSpace(char c) {
    return quint8(c) <= ' ';
}
bool IsDigit(char c) {
    return c >= '0' && c <= '9';
}
bool IsHex(char c) {
    return IsDigit(c) || (quint8(c | 32) >= 'a' && quint8(c | 32) <= 'f');
}
int HexDigit(char c) {
    return IsDigit(c) ? c - '0' : (c | 32) - 'a' + 10;
}
bool IsWordStart(char c) {
    return (quint8(c | 32) >= 'a' && quint8(c | 32) <= 'z') || c == '_';
}
bool IsWord(char c) {
    return IsWordStart(c) || IsDigit(c);
}

class TTextReader {
public:
    explicit TTextReader(QByteArrayView file) : begin(file.begin()), at(begin), end(file.end()) {}

    TNode Root() {
        const QByteArrayView word = Word();
        TNode node;
        if (!ObjectKeyword(word, node.Form)) Fail(u"ожидалось слово object"_s);
        ReadObject(node);
        Skip();
        if (at != end) Fail(u"лишний текст после последнего end"_s);
        return node;
    }

private:
    [[noreturn]] void Fail(const QString& what) const {
        throw EForm(Format(u"Строка %d: %s", 1 + std::count(begin, std::min(at, end), '\n'), what));
    }

    void Skip() {
        while (at != end && IsSpace(*at)) ++at;
    }
    char Peek() {
        Skip();
        return at == end ? '\0' : *at;
    }
    bool Take(char c) {
        if (Peek() != c || at == end) return false;
        ++at;
        return true;
    }
    void Want(char c) {
        if (!Take(c)) Fail(Format(u"ожидался знак «%s»", QString(QLatin1Char(c))));
    }

    // A name, dotted or not.
    QByteArrayView Word() {
        Skip();
        const char* from = at;
        if (at != end && IsWordStart(*at)) {
            while (at != end && (IsWord(*at) || (*at == '.' && at + 1 != end && IsWordStart(at[1])))) ++at;
        }
        if (at == from) Fail(u"ожидалось имя"_s);
        return {from, at};
    }
    static bool Is(QByteArrayView word, const char* keyword) {
        return word.size() == qsizetype(strlen(keyword)) && qstrnicmp(word.data(), keyword, word.size()) == 0;
    }
    static bool ObjectKeyword(QByteArrayView word, TNode::TForm& form) {
        if (Is(word, "object"))
            form = TNode::nfObject;
        else if (Is(word, "inherited"))
            form = TNode::nfInherited;
        else if (Is(word, "inline"))
            form = TNode::nfInline;
        else
            return false;
        return true;
    }
    int Place() {
        if (!Take('[')) return -1;
        Skip();
        const qint64 place = Number().Int();
        Want(']');
        return int(place);
    }

    void ReadObject(TNode& node) {
        TNesting level(depth);
        node.Class = QString::fromLatin1(Word());
        if (Take(':')) node.Name = std::exchange(node.Class, QString::fromLatin1(Word()));
        node.Place = Place();
        for (;;) {
            const QByteArrayView word = Word();
            if (Is(word, "end")) return;
            TNode::TForm form;
            if (ObjectKeyword(word, form) && Peek() != '=') {
                node.Kids.emplace_back().Form = form;
                ReadObject(node.Kids.back());
            } else {
                ReadProp(node.Props, word);
            }
        }
    }

    void ReadProp(TNodeProps& props, QByteArrayView name) {
        Want('=');
        props.push_back({QString::fromLatin1(name), Value()});
    }

    TValue Value() {
        TNesting level(depth);
        const char c = Peek();
        if (c == '\'' || c == '#') return String();
        if (c == '-' || c == '$' || IsDigit(c)) return Number();
        if (Take('[')) return Set();
        if (Take('(')) return List();
        if (Take('{')) return Bytes();
        if (Take('<')) return Items();
        return TIdent{QString::fromLatin1(Word())};
    }

    QString String() {
        QString s;
        do {
            Skip();
            if (at == end || (*at != '\'' && *at != '#')) Fail(u"ожидалось продолжение строки"_s);
            while (at != end && (*at == '\'' || *at == '#')) Piece(s);
        } while (Take('+'));
        return s;
    }

    void Piece(QString& s) {
        if (*at++ == '#') {
            s += QChar(ushort(CharCode()));
            return;
        }
        for (;;) {
            const char* from = at;
            while (at != end && *at != '\'' && *at != '\n') ++at;
            if (at == end || *at == '\n') Fail(u"строка не закрыта апострофом"_s);
            s += From1251({from, at});
            if (++at == end || *at != '\'') return;
            s += u'\'';  // a doubled apostrophe stands for one
            ++at;
        }
    }

    uint CharCode() {
        const int base = at != end && *at == '$' ? ++at, 16 : 10;
        uint code = 0;
        const auto [stop, error] = std::from_chars(at, end, code, base);
        if (error != std::errc() || code > 0xFFFF) Fail(u"неверный код символа"_s);
        at = stop;
        return code;
    }

    TValue Number() {
        const char* from = at;
        if (*at == '$') {
            quint64 v = 0;
            const auto [stop, error] = std::from_chars(++at, end, v, 16);
            if (error != std::errc()) Fail(u"неверное шестнадцатеричное число"_s);
            at = stop;
            return qint64(v);
        }
        if (*at == '-') ++at;
        while (at != end && IsDigit(*at)) ++at;
        bool whole = true;
        if (at != end && *at == '.') {
            whole = false;
            for (++at; at != end && IsDigit(*at); ++at) {
            }
        }
        if (at != end && (*at | 32) == 'e') {
            whole = false;
            if (++at != end && (*at == '-' || *at == '+')) ++at;
            while (at != end && IsDigit(*at)) ++at;
        }
        const char* to = at;
        char form = 0;
        if (at != end && (*at | 32) != 'e' && strchr("scdSCD", *at) && *at) form = char(*at++ | 32);
        if (whole && !form) {
            qint64 v = 0;
            if (std::from_chars(from, to, v).ec == std::errc()) return v;
        }
        double v = 0;
        const auto [stop, error] = std::from_chars(from, to, v);
        if (stop != to || error == std::errc::invalid_argument) Fail(u"неверное число"_s);
        if (error ==
            std::errc::result_out_of_range) {  // the old machines had wider numbers: without end here, or nothing
            long double wide = 0;
            std::from_chars(from, to, wide);
            v = double(wide);
        }
        return TReal{v, form};
    }

    TValue Set() {
        TIdentSet set;
        while (!Take(']')) {
            set.Names << QString::fromLatin1(Word());
            if (Peek() != ']') Want(',');
        }
        return set;
    }

    TValue List() {
        const char* from = at;
        TNode::TForm form;
        if (IsWordStart(Peek()) && ObjectKeyword(Word(), form)) {
            TObjects objects;
            do {
                objects.Nodes.emplace_back().Form = form;
                ReadObject(objects.Nodes.back());
            } while (!Take(')') && (ObjectKeyword(Word(), form) || (Fail(u"ожидалось слово object"_s), false)));
            return objects;
        }
        at = from;
        TValueList list;
        while (!Take(')')) list.Values.push_back(Value());
        return list;
    }

    TValue Bytes() {
        QByteArray bytes;
        while (!Take('}')) {
            if (end - at < 2 || !IsHex(at[0]) || !IsHex(at[1])) Fail(u"ожидались шестнадцатеричные цифры"_s);
            bytes += char(HexDigit(at[0]) << 4 | HexDigit(at[1]));
            at += 2;
        }
        return bytes;
    }

    TValue Items() {
        TItems items;
        while (!Take('>')) {
            if (!Is(Word(), "item")) Fail(u"ожидалось слово item"_s);
            TItem& item = items.Items.emplace_back();
            item.Place = Place();
            for (QByteArrayView word = Word(); !Is(word, "end"); word = Word()) ReadProp(item.Props, word);
        }
        return items;
    }

    const char *begin, *at, *end;
    int depth = 0;
};

class TTextWriter {
public:
    QByteArray Root(const TNode& root) {
        Object(root);
        out += "\r\n";
        return std::move(out);
    }

private:
    [[noreturn]] static void Refuse(const QString& name) {
        throw EForm(Format(u"Имя «%s» нельзя записать в файл кадра", name));
    }
    // A name, dotted or not. Those of a damaged binary frame can be anything.
    static QByteArray Word(const QString& name) {
        if (!std::ranges::all_of(QStringView(name).split(u'.'), IsFormIdentifier)) Refuse(name);
        return name.toLatin1();
    }

    void Line() {
        out += "\r\n";
        out.append(2 * indent, ' ');
    }
    void Place(int place) {
        if (place >= 0) out += " [" + QByteArray::number(place) + ']';
    }

    void Object(const TNode& node) {
        static constexpr const char* keywords[] = {"object ", "inherited ", "inline "};
        out += keywords[node.Form];
        if (!node.Name.isEmpty()) out += Word(node.Name) + ": ";
        out += Word(node.Class);
        Place(node.Place);
        ++indent;
        Props(node.Props);
        for (const TNode& kid : node.Kids) {
            Line();
            Object(kid);
        }
        --indent;
        Line();
        out += "end";
    }

    void Props(const TNodeProps& props) {
        for (const TNodeProp& p : props) {
            if (p.Value.IsNull()) continue;
            Line();
            if (SameText(p.Name, u"end")) Refuse(p.Name);
            out += Word(p.Name) + " = ";
            std::visit(*this, p.Value.Any());
        }
    }

public:
    void operator()(std::monostate) { out += "nil"; }
    void operator()(qint64 v) { out += QByteArray::number(v); }
    void operator()(const TIdent& v) { out += Word(v.Name); }
    void operator()(const TIdentSet& v) {
        QByteArrayList words;
        for (const QString& name : v.Names) words << Word(name);
        out += '[' + words.join(", ") + ']';
    }

    void operator()(const TReal& v) {
        if (!std::isfinite(v.Number)) {
            out += std::isnan(v.Number) ? "NaN" : v.Number > 0 ? "Infinity" : "MinusInfinity";
            return;
        }
        if (v.Form) {
            out += QByteArray::number(v.Number, 'g', v.Form == 's' ? 15 : QLocale::FloatingPointShortest) + v.Form;
            return;
        }
        // Eighteen decimals, as these files always had them; the digits are the fewest that give the same number back.
        QByteArray digits = QByteArray::number(v.Number, 'f', QLocale::FloatingPointShortest);
        if (!digits.contains('.')) digits += '.';
        const qsizetype length = digits.indexOf('.') + 1 + Decimals;
        if (digits.size() > length || std::abs(v.Number) >= 1e18) {
            out += QByteArray::number(v.Number, 'e', QLocale::FloatingPointShortest);
        } else {
            out += digits.leftJustified(length, '0');
        }
    }

    void operator()(const QString& s) {
        if (s.isEmpty()) {
            out += "''";
            return;
        }
        ++indent;
        if (s.size() > LineLength) Line();
        for (qsizetype from = 0; from < s.size(); from += LineLength) {
            if (from > 0) {
                out += " +";
                Line();
            }
            TextLine(QStringView(s).sliced(from, std::min<qsizetype>(LineLength, s.size() - from)));
        }
        --indent;
    }

    void operator()(const TValueList& list) {
        out += '(';
        ++indent;
        for (const TValue& v : list.Values) {
            Line();
            std::visit(*this, v.Any());
        }
        --indent;
        out += ')';
    }

    void operator()(const QByteArray& bytes) {
        out += '{';
        ++indent;
        for (qsizetype i = 0; i < bytes.size(); i += BytesPerLine) {
            if (bytes.size() >= BytesPerLine) Line();
            out += bytes.sliced(i, std::min<qsizetype>(BytesPerLine, bytes.size() - i)).toHex().toUpper();
        }
        --indent;
        out += '}';
    }

    void operator()(const TItems& items) {
        out += '<';
        ++indent;
        for (const TItem& item : items.Items) {
            Line();
            out += "item";
            Place(item.Place);
            ++indent;
            Props(item.Props);
            --indent;
            Line();
            out += "end";
        }
        --indent;
        out += '>';
    }

    void operator()(const TObjects& objects) {
        out += '(';
        ++indent;
        for (const TNode& node : objects.Nodes) {
            Line();
            Object(node);
        }
        --indent;
        out += ')';
    }

private:
    // A line with a Cyrillic letter is written in letters, every other one keeps codes for what is not ASCII: so these
    // files were always written, and so two versions of a frame can be compared line by line.
    void TextLine(QStringView s) {
        const bool letters = std::any_of(s.begin(), s.end(), [](QChar c) { return c.unicode() >= FirstCyrillicCode; });
        bool quoted = false;
        auto quote = [&](bool on) {
            if (quoted != on) out += '\'';
            quoted = on;
        };
        for (const QChar c : s) {
            const ushort code = c.unicode();
            if (code < ' ' || code == '\'' || (code > 127 && !(letters && Fits1251(c)))) {
                quote(false);
                out += '#' + QByteArray::number(code);
            } else {
                quote(true);
                if (code > 127)
                    out += To1251(QStringView(&c, 1));
                else
                    out += char(code);
            }
        }
        quote(false);
    }

    QByteArray out;
    int indent = 0;
};

}  // namespace

bool IsFormIdentifier(QStringView name) {
    return !name.isEmpty() && IsWordStart(name[0].toLatin1()) &&
           std::ranges::all_of(name, [](QChar c) { return IsWord(c.toLatin1()); });
}

TNode ReadTextForm(QByteArrayView file) {
    return TTextReader(file).Root();
}
QByteArray WriteTextForm(const TNode& root) {
    return TTextWriter().Root(root);
}
