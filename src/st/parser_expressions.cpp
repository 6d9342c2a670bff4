#include <QScopeGuard>

#include "base/format.h"
#include "st/parser.h"

struct TSTOperator {
    QStringView Text;  // a sign or a lower-case word
    TICOp Op;
};

struct TSTLevel {
    std::vector<TSTOperator> Operators;
    bool Prefix = false;
};

// One type of expression. Its levels stand from the loosest binding to the tightest; inside a level operators group to
// the left, since the text is split from its right end.
struct TSTGrammar {
    TSTType Type;
    TRefKind Function;
    TICOp Merge;  // ends the first arm of "c ? a : b"; icEnd: has no such form
    QStringView Empty, Other, BadNumber;
    std::vector<TSTLevel> Levels;
};

namespace {

// No result is remembered during the first attempts: the order in which names are met gives them their numbers.
constexpr int literalAttempts = 100000;
// Of one expression. None that a calculator can store needs half as many.
constexpr int mostAttempts = 500000;
constexpr int maxNesting = 1200;

const TSTGrammar& GrammarOf(TSTType type) {
    static const TSTGrammar grammars[] = {
        {stFloat,
         rkFloat,
         icMergeFloat,
         StMsg::EmptyFloat,
         StMsg::NotFloat,
         StMsg::BadFloat,
         {{{{u"+", icFAdd}, {u"-", icFSub}}}, {{{u"*", icFMul}, {u"/", icFDiv}}}}},
        {stBoolean,
         rkBool,
         icEnd,
         StMsg::EmptyBool,
         StMsg::NotBool,
         {},
         {{{{u"xor", icXor}, {u"#", icXor}}},
          {{{u"or", icOr}, {u"|", icOr}}},
          {{{u"and", icAnd}, {u"&", icAnd}}},
          {{{u"not", icNot}, {u"^", icNot}}, true}}},
        {stInt,
         rkInt,
         icMergeInt,
         StMsg::EmptyInt,
         StMsg::NotInt,
         StMsg::BadInt,
         {{{{u"not", icINot}, {u"^", icINot}}, true},
          {{{u"or", icIOr}, {u"|", icIOr}, {u"xor", icIXor}, {u"#", icIXor}}},
          {{{u"and", icIAnd}, {u"&", icIAnd}}},
          {{{u"+", icIAdd}, {u"-", icISub}}},
          {{{u"*", icIMul}, {u"div", icIDiv}, {u"mod", icIMod}}}}},
        {stString, rkStr, icEnd, StMsg::EmptyStr, StMsg::NotStr, {}, {{{{u"+", icConcat}}}}},
    };
    for (const TSTGrammar& g : grammars)
        if (g.Type == type) return g;
    throw EAssert(Format(u"no grammar for expressions of type %d", int(type)));
}

bool BeginsLikeNumber(QStringView text, TSTType type) {
    return !text.isEmpty() && ((text[0] >= u'0' && text[0] <= u'9') || (text[0] == u'$' && type == stInt));
}

}  // namespace

int STComparisonAt(QStringView text, qsizetype at, int& length) {
    const QChar c = text[at], next = at + 1 < text.size() ? text[at + 1] : QChar(),
                before = at ? text[at - 1] : QChar();
    length = 2;
    if (c == u'<' && next == u'>') return 1;
    if (c == u'>' && next == u'=') return 3;
    if (c == u'<' && next == u'=') return 5;
    length = 1;
    if (c == u'=') return before == u'<' || before == u'>' || before == u':' ? -1 : 0;
    if (c == u'>') return before == u'<' ? -1 : 2;
    return c == u'<' ? 4 : -1;
}

bool IsSTCall(QStringView text) {
    if (!text.endsWith(u')')) return false;
    const QStringView name = TrimST(text.first(std::max<qsizetype>(text.indexOf(u'('), 0)));
    return !name.isEmpty() && std::all_of(name.begin(), name.end(), IsSTNameChar);
}

TSTParser::TAttempt::TAttempt(TSTParser& parser, int deeper)
    : parser(parser), before(std::exchange(parser.held, {})), start(parser.code.Pos()), depth(parser.depth) {
    if (parser.nesting == maxNesting) throw ETooDeep(StMsg::TooDeep.toString());
    parser.depth += deeper;
    ++parser.nesting;
}

TSTParser::TAttempt::~TAttempt() {
    --parser.nesting;
    parser.depth = depth;
    if (!kept) {
        parser.code.Cut(start);
        before.Merge(parser.held);
    }
    parser.held = std::move(before);
}

bool TSTParser::Value(TSTType type, QStringView text, bool compress) {
    const auto from = quintptr(text.data()), known = quintptr(flat.Text.data());
    if (from >= known && from + text.size() * sizeof(QChar) <= known + flat.Text.size() * sizeof(QChar))
        return Expression(type, text);

    const QString compressed = compress ? CompressSTText(text) : QString();
    const QStringView read = compress ? compressed : text;
    TFlat outer = std::exchange(flat, {read});
    const auto back = qScopeGuard([&] { flat = std::move(outer); });
    try {
        return Expression(type, read);
    } catch (const TFlat::EGaveUp&) {
        return false;  // with the best message so far
    }
}

const TSTParser::TResult* TSTParser::Remembered(TPart part) {
    if (const auto it = flat.Known.find(part); it != flat.Known.end()) return &it->second;
    part.NameBefore = lastName;
    const auto it = flat.Known.find(part);
    if (it == flat.Known.end()) return nullptr;
    oldestNameUsed = std::min(oldestNameUsed, lastNameNo);
    return &it->second;
}

bool TSTParser::Expression(TSTType type, QStringView text) {
    if (++flat.Attempts > mostAttempts) throw TFlat::EGaveUp();
    TPart part{type, text.data(), text.size()};
    const bool remember = ++attempts > literalAttempts;
    if (const TResult* r = remember ? Remembered(part) : nullptr) {
        if (r->NameAfter) lastName = *r->NameAfter, ++lastNameNo;
        if (r->Ok)
            code.Append(r->Code);
        else
            held.Merge({r->Held.Text, r->Held.Depth + depth, true});
        return r->Ok;
    }

    const int start = code.Pos(), outerDepth = depth, nameNoBefore = lastNameNo;
    const int usedOutside = std::exchange(oldestNameUsed, std::numeric_limits<int>::max());
    const QString nameBefore = remember ? lastName : QString();
    TAttempt attempt(*this);
    const TSTGrammar& grammar = GrammarOf(type);
    const bool ok = text.isEmpty() ? Fail(grammar.Empty) : Forms(grammar, text);
    if (!ok && !held.Any) Fail(grammar.Other, text);
    if (remember) {
        if (oldestNameUsed <= nameNoBefore) part.NameBefore = nameBefore;
        TResult& r = flat.Known[part];
        r = {ok, ok ? code.Bytes().sliced(start) : QByteArray(), held, {}};
        r.Held.Depth -= outerDepth;
        if (lastNameNo != nameNoBefore) r.NameAfter = lastName;
    }
    oldestNameUsed = std::min(oldestNameUsed, usedOutside);
    return ok && attempt.Keep();
}

bool TSTParser::Forms(const TSTGrammar& grammar, QStringView text) {
    if (grammar.Type == stString && Literal(stString, text)) return true;
    if (AssignmentValue(grammar, text) || Conditional(grammar, text)) return true;
    for (const TSTLevel& level : grammar.Levels)
        if (Operators(grammar, level, text)) return true;
    return (grammar.Type == stBoolean && Comparison(text)) || Operand(grammar, text);
}

// v := e stores the value and yields it.
bool TSTParser::AssignmentValue(const TSTGrammar& grammar, QStringView text) {
    const qsizetype at = FindSTSign(text, [&](qsizetype i) { return text.sliced(i).startsWith(u":="); });
    if (at < 0) return false;
    TAttempt attempt(*this, 0);
    return Expression(grammar.Type, text.sliced(at + 2)) && Store(grammar.Type, text.first(at), true, text) &&
           attempt.Keep();
}

// c ? a : b, where the first ":" that leaves two valid arms counts.
bool TSTParser::Conditional(const TSTGrammar& grammar, QStringView text) {
    if (grammar.Merge == icEnd) return false;
    const qsizetype at = FindSTSign(text, [&](qsizetype i) { return text[i] == u'?'; });
    if (at < 0) return false;
    TAttempt attempt(*this, 0);
    if (!Expression(stBoolean, text.first(at))) return false;
    const int skip = code.Jump(icJumpIfFalse);
    const QStringView arms = text.sliced(at + 1);
    const auto split = [&](qsizetype i) {
        if (arms[i] != u':' || arms.sliced(i).startsWith(u":=")) return false;
        TAttempt both(*this, 0);
        if (!Expression(grammar.Type, arms.first(i))) return false;
        code.Op(grammar.Merge);
        const int end = code.Jump(icJump);
        if (!code.Land(skip) || !Expression(grammar.Type, arms.sliced(i + 1))) return false;
        code.Op(icLabel);
        return code.Land(end) && both.Keep();
    };
    return FindSTSign(arms, split) >= 0 && attempt.Keep();
}

bool TSTParser::Operators(const TSTGrammar& grammar, const TSTLevel& level, QStringView text) {
    if (level.Prefix) {
        for (const TSTOperator& op : level.Operators) {
            const bool word = IsSTNameChar(op.Text[0]);
            if (word ? !StartsWithSTWord(text, op.Text) : !text.startsWith(op.Text)) continue;
            TAttempt attempt(*this, 0);
            const QStringView rest = text.sliced(op.Text.size());
            if (!Expression(grammar.Type, word ? TrimST(rest) : rest)) return false;
            code.Op(op.Op);
            return attempt.Keep();
        }
        return false;
    }
    const auto split = [&](qsizetype i) {
        for (const TSTOperator& op : level.Operators) {
            const bool word = IsSTNameChar(op.Text[0]);
            if (word ? !IsSTWordAt(text, i, op.Text) : text[i] != op.Text[0]) continue;
            QStringView left = text.first(i), right = text.sliced(i + op.Text.size());
            if (word) left = TrimST(left), right = TrimST(right);
            TAttempt attempt(*this, 0);
            if (!Expression(grammar.Type, left) || !Expression(grammar.Type, right)) return false;
            code.Op(op.Op);
            return attempt.Keep();
        }
        return false;
    };
    return FindSTSign(text, split, true) >= 0;
}

bool TSTParser::Comparison(QStringView text) {
    const auto split = [&](qsizetype i) {
        int length = 0;
        const int sign = STComparisonAt(text, i, length);
        return sign >= 0 && Compare(text.first(i), sign, text.sliced(i + length));
    };
    return FindSTSign(text, split, true) >= 0;
}

// As integers when both sides allow it, else as floats; two blocks can be the same one.
bool TSTParser::Compare(QStringView left, int sign, QStringView right) {
    THeld leftFault, rightFault;
    {
        TAttempt integers(*this);
        if (!Expression(stInt, left)) {
            leftFault = held;
        } else if (Expression(stInt, right)) {
            code.Op(TICOp(icIEq + sign));
            return integers.Keep();
        }
    }
    {
        TAttempt floats(*this, 0);
        code.Op(icFloatCmpBegin);
        if (Expression(stFloat, left)) {
            if (Expression(stFloat, right)) {
                code.Op(TICOp(icFEq + sign));
                return floats.Keep();
            }
            rightFault = held;
        }
    }
    // When the left side is a number with a fraction, the right one is to blame.
    if (leftFault.Any && rightFault.Any)
        held.Merge({rightFault.Text, std::max(leftFault.Depth, rightFault.Depth), true});
    if (sign > 1 || (targets & ttLower) || !IsSTCall(left) || !IsSTCall(right)) return false;
    TAttempt blocks(*this, 0);
    if (!Call(left, rkFB)) return false;
    code.Op(icFBResultToInt);
    if (!Call(right, rkFB)) return false;
    code.Op(icFBResultToInt);
    code.Op(TICOp(icIEq + sign));
    return blocks.Keep();
}

bool TSTParser::Operand(const TSTGrammar& grammar, QStringView text) {
    if (text.startsWith(u'(') && text.endsWith(u')') && OpeningBracket(text) == 0)
        return Expression(grammar.Type, text.sliced(1, text.size() - 2));
    if (IsSTCall(text)) {
        if (Call(text, grammar.Function)) return true;
    } else {
        if (Literal(grammar.Type, text)) return true;
        if (grammar.Type == stInt && text.contains(u'!')) return NamedValue(text);
        const THeld before = held;
        if (Load(grammar.Type, text)) return true;
        // Names may begin with a digit, but what is no name either was meant as a number.
        if (!grammar.BadNumber.isEmpty() && BeginsLikeNumber(TrimST(text), grammar.Type)) {
            held = before;
            Fail(grammar.BadNumber, text);
        }
    }
    if (grammar.Type != stFloat) return false;
    TAttempt integer(*this, -2);
    if (!Expression(stInt, text)) return false;
    code.Op(icIntToFloat);
    return integer.Keep();
}

bool TSTParser::Literal(TSTType type, QStringView text) {
    if (type == stBoolean) {
        const bool yes = IsSTWord(text, u"true");
        if (!yes && !IsSTWord(text, u"false")) return false;
        code.Op(yes ? icTrue : icFalse);
    } else if (type == stFloat) {
        const auto v = ParseSTFloat(text);
        if (!v) return false;
        code.FloatConst(*v);
    } else if (type == stInt) {
        const auto v = ParseSTInt(text);
        if (!v) return false;
        code.LongConst(*v);
    } else {
        if (text.size() < 2 || text.size() > 256 || !text.startsWith(u'\'') || !text.endsWith(u'\'')) return false;
        const QStringView chars = text.sliced(1, text.size() - 2);
        if (chars.contains(u'\'')) return Fail(StMsg::QuoteInStr, text);
        code.StrConst(To1251(chars));
    }
    return true;
}

// Field!Name, or !Name for the field named before it: the number that the name stands for.
bool TSTParser::NamedValue(QStringView text) {
    TAttempt attempt(*this, 3);
    const qsizetype at = text.indexOf(u'!');
    const QStringView name = TrimST(text.sliced(at + 1));
    const bool bare = TrimST(text.first(at)).isEmpty();
    if (bare) oldestNameUsed = std::min(oldestNameUsed, lastNameNo);
    const QString field = bare ? lastName : text.first(at).toString();
    if (field.isEmpty()) return Fail(StMsg::NoValueField, name);
    if (params.OnlyNumbers()) return Fail(StMsg::ValuesUnsupported, text);
    TVar var;
    if (!Resolve(field, vuPlain, stByte, var)) return false;
    if (var.Type != stByte && var.Type != stLong) return Fail(StMsg::ValueFieldType, ParamText(var.Number));
    const auto value = params.NamedValue(var.Number, name);
    if (!value) return Fail(StMsg::UnknownValue, name, ParamText(var.Number));
    code.LongConst(*value);
    return attempt.Keep();
}
