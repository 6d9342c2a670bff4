#include "base/format.h"
#include "st/parser.h"

namespace {

// How a variable of each type is read and written. "Other" reads an integer as a float, or a Boolean into the open
// entry of a relay list. Without a popping store the value is kept and dropped.
struct TAccess {
    TSTType Type, Value;
    TICOp Load, Other, Store, StorePop;
};
constexpr TAccess accesses[] = {
    {stBoolean, stBoolean, icLoadBool, icLoadBoolInto, icStoreBool, icEnd},
    {stSetBit, stBoolean, icLoadBool, icLoadBoolInto, icStoreSetBit, icEnd},
    {stLongBit, stBoolean, icLoadLongBit, icLoadLongBitInto, icStoreLongBit, icEnd},
    {stBoolVector, stBoolean, icLoadBoolElem, icLoadBoolElemInto, icStoreBoolElem, icEnd},
    {stFloat, stFloat, icLoadFloat, icEnd, icStoreFloat, icStoreFloatPop},
    {stFloatVector, stFloat, icLoadFloatElem, icEnd, icStoreFloatElem, icStoreFloatElemPop},
    {stLong, stInt, icLoadLong, icLoadLongAsFloat, icStoreLong, icEnd},
    {stInt, stInt, icLoadInt, icLoadIntAsFloat, icStoreInt, icEnd},
    {stWord, stInt, icLoadWord, icLoadWordAsFloat, icStoreWord, icEnd},
    {stByte, stInt, icLoadByte, icLoadByteAsFloat, icStoreByte, icEnd},
    {stIntVector, stInt, icLoadIntElem, icEnd, icStoreIntElem, icEnd},
    {stStringChar, stInt, icLoadStrChar, icEnd, icStoreStrChar, icEnd},
    {stString, stString, icLoadStr, icEnd, icStoreStrKeep, icStoreStr},
    {stStringVector, stString, icLoadStrElem, icEnd, icStoreStrElemKeep, icStoreStrElem},
};

const TAccess* AccessOf(TSTType type) {
    for (const TAccess& a : accesses)
        if (a.Type == type) return &a;
    return nullptr;
}

struct TTypeTexts {
    TSTType Value;
    QStringView Result, Load, Store, Name;
};
constexpr TTypeTexts typeTexts[] = {
    {stFloat, StMsg::ResultNotFloat, StMsg::ParamNotNumber, StMsg::FloatIntoOther, StMsg::BadFloatVar},
    {stBoolean, StMsg::ResultNotBool, StMsg::ParamNotBool, StMsg::ParamNotBool, StMsg::BadBoolVar},
    {stInt, StMsg::ResultNotInt, StMsg::ParamNotInt, StMsg::IntIntoOther, StMsg::BadIntVar},
    {stString, StMsg::ParamNotStr, StMsg::ParamNotStr, StMsg::ParamNotStr, StMsg::BadStrVar},
};

const TTypeTexts& TextsOf(TSTType value) {
    for (const TTypeTexts& t : typeTexts)
        if (t.Value == value) return t;
    throw EAssert(Format(u"no variables of type %d", int(value)));
}

bool IsVector(TSTType type) {
    return type >= stFloatVector && type <= stStringVectors && type != stLongBit;
}

// The element of an inner vector, by the type of the outer one.
TSTType NestedType(TSTType type) {
    switch (type) {
        case stFloatVectors: return stFloatVector;
        case stIntVectors: return stIntVector;
        case stBoolVectors: return stBoolVector;
        case stStringVectors: return stStringVector;
        default: return stNone;
    }
}

bool IsInteger(TSTType type) {
    return type >= stLong && type <= stByte;
}

// "a AND b" is an expression like "a & b", and no name with blanks.
bool HasOperatorWord(QStringView text) {
    for (const QStringView word : {u"and", u"or", u"xor", u"not", u"div", u"mod"})
        for (qsizetype i = 0; i < text.size(); ++i)
            if (IsSTWordAt(text, i, word)) return true;
    return false;
}

}  // namespace

TSTType STValueType(TSTType variable) {
    const TAccess* access = AccessOf(variable);
    return access ? access->Value : stNone;
}

QString TSTParser::ParamText(int number) {
    const QString text = params.Text(number);
    if (!text.isEmpty()) return u'<' + text + u'>';
    return number ? Format(u"%%%d", number) : u"(%0)"_s;
}

// In a reading that does not suit them, numbers and the language's own words are taken for names too.
bool TSTParser::FailUnknown(QStringView pattern, QStringView name) {
    const bool isName = !name.isEmpty() && name[0] != u'.' && !(name[0] >= u'0' && name[0] <= u'9') &&
                        !IsSTWord(name, u"true") && !IsSTWord(name, u"false") && !HasOperatorWord(name);
    return isName ? FailName(pattern, name) : Fail(pattern, name);
}

bool TSTParser::FindNumber(QStringView text, bool wantFB, int& number) {
    if (text.startsWith(u'%')) {
        const bool minus = text.size() > 1 && text[1] == u'-';
        const auto v = ParseSTInt(text.sliced(minus ? 2 : 1));
        if (!v) return false;
        number = int(minus ? -qint64(*v) : *v);
        if (number < 0 || number > 255) return Fail(StMsg::ParamRange, number, 0, 255);
    } else {
        if (std::any_of(text.begin(), text.end(), IsSTOperatorChar)) return false;
        const auto odd = std::find_if_not(text.begin(), text.end(), IsSTNameChar);
        if (odd != text.end()) {
            if (!IsSTBlank(*odd)) return Fail(StMsg::BadNameChar, text, QString(*odd));
            return !HasOperatorWord(text) && Fail(StMsg::BlankInName, text);
        }
        if (params.OnlyNumbers()) return Fail(StMsg::NamesUnsupported, text);
        QString why;
        if (!params.Find(text, wantFB, number, why))
            return why.isEmpty() ? FailUnknown(StMsg::UnknownName, text) : FailName(u"%s", why);
    }
    // 255 is taken: it stands for an inner vector.
    return number < PushedVector || Fail(StMsg::TooManyParams);
}

bool TSTParser::Resolve(QStringView text, TUse use, TSTType wanted, TVar& var, bool wantFB) {
    TAttempt attempt(*this);
    text = TrimST(text);
    if (text.isEmpty()) return Fail(StMsg::NoParam);
    lastName = text.toString();
    ++lastNameNo;
    const int start = code.Pos();
    if (text.endsWith(u']')) {
        if (!Element(text, use, wanted, var)) return false;
    } else {
        if (!FindNumber(text, wantFB, var.Number)) return false;
        var.Operand = quint8(var.Number);
        var.Type = params.Type(var.Number, wanted);
        if (IsVector(var.Type)) var.Type = stFB;
    }
    if (use == vuStore) {
        QString why;
        if (!params.CanWrite(var.Number, why)) return !why.isEmpty() && Fail(u"%s", why);
    }
    if (use == vuLook) code.Cut(start);
    return attempt.Keep();
}

bool TSTParser::Index(QStringView& text) {
    const qsizetype open = OpeningBracket(text);
    if (open < 0 || text[open] != u'[') return Fail(StMsg::UnpairedIndex, text);
    const QStringView name = TrimST(text.first(open)), index = TrimST(text.sliced(open + 1).chopped(1));
    if (name.isEmpty()) return Fail(StMsg::NoVectorName, text);
    if (index.isEmpty()) return Fail(StMsg::NoIndex, text);
    text = name;
    return Value(stInt, index);
}

bool TSTParser::Element(QStringView text, TUse use, TSTType wanted, TVar& var) {
    if (use == vuPlain) return Fail(StMsg::NoElements, text);
    var.Element = true;
    if (!Index(text)) return false;
    const bool inner = text.endsWith(u']');
    if (inner && !Index(text)) return false;
    if (text.endsWith(u']')) return Fail(StMsg::ThirdIndex, text);
    if (!FindNumber(text, true, var.Number)) return false;
    var.Operand = quint8(var.Number);
    var.Type = params.Type(var.Number, wanted);

    if (inner) {
        var.Type = NestedType(var.Type);
        if (var.Type == stNone) return Fail(StMsg::NotNested, text);
        code.Op(icArgElemAddr, ekVector, var.Operand);
        var.Operand = PushedVector;
        return true;
    }
    if (var.Type == stOtherVector) return Fail(StMsg::OddElements, text);
    if (IsVector(var.Type)) return true;
    if (var.Type != stLong && var.Type != stString) return Fail(StMsg::NotVector, text);
    const bool bit = var.Type == stLong;
    if (wanted != stNone && !(bit ? wanted == stBoolean : IsInteger(wanted))) {
        constexpr QStringView names[] = {u"вещественного", u"логического", u"ФБ",        u"длинного целого",
                                         u"целого",        u"словного",    u"байтового", u"строкового"};
        Assert(wanted <= stString);
        return Fail(StMsg::OtherElements, text, names[wanted - 1]);
    }
    var.Type = bit ? stLongBit : stStringChar;
    return true;
}

bool TSTParser::Load(TSTType type, QStringView text, bool into) {
    TAttempt attempt(*this);
    TVar var;
    return Resolve(text, vuLoad, type, var) && LoadVar(type, var, into) && attempt.Keep();
}

bool TSTParser::LoadVar(TSTType type, const TVar& var, bool into) {
    const TAccess* access = AccessOf(var.Type);
    const bool same = access && access->Value == type;
    const bool asFloat = access && type == stFloat && IsInteger(var.Type) && var.Number;
    if (!same && !asFloat) {
        const TTypeTexts& texts = TextsOf(type);
        return Fail(var.Number ? texts.Load : texts.Result, ParamText(var.Number));
    }
    if (!var.Element && !into && type != stString) {
        if (const auto constant = params.Constant(var.Number)) {
            if (type == stFloat)
                code.FloatConst(float(*constant));
            else if (type == stInt)
                code.LongConst(qint32(*constant));
            else
                code.Op(*constant != 0 ? icTrue : icFalse);
            return true;
        }
    }
    code.Op(asFloat || into ? access->Other : access->Load, var.Operand);
    return true;
}

// "whole" is the text that the general message quotes when the target has failed without a message.
bool TSTParser::Store(TSTType type, QStringView text, bool keep, QStringView whole) {
    TAttempt attempt(*this);
    TVar var;
    if (Resolve(text, vuStore, type, var) && StoreVar(type, var, keep)) return attempt.Keep();
    return held.Any ? false : Fail(TextsOf(type).Name, whole);
}

bool TSTParser::StoreVar(TSTType type, const TVar& var, bool keep) {
    const TAccess* access = AccessOf(var.Type);
    if (!access || access->Value != type) {
        const TTypeTexts& texts = TextsOf(type);
        return Fail(var.Number ? texts.Store : texts.Result, ParamText(var.Number));
    }
    if (!keep && access->StorePop != icEnd) {
        code.Op(access->StorePop, var.Operand);
        return true;
    }
    code.Op(access->Store, var.Operand);
    if (keep) return true;
    if (type == stBoolean)
        code.Op(icDropBool);
    else
        code.Op(icDrop, 1, 0);
    return true;
}
