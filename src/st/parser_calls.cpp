#include "st/parser.h"

namespace {

// What a value of each kind of parameter is to the language.
TSTType TypeOfKind(TRefKind kind) {
    switch (kind) {
        case rkFB: return stFB;
        case rkBool:
        case rkBoolIn:
        case rkBoolOut: return stBoolean;
        case rkByte: return stByte;
        case rkWord: return stWord;
        case rkInt: return stInt;
        case rkLong: return stLong;
        case rkFloat: return stFloat;
        case rkStr: return stString;
        default: return stNone;
    }
}

TSTElemKind ElemKind(TSTType element) {
    switch (element) {
        case stBoolVector: return ekByte;
        case stIntVector: return ekInt;
        case stFloatVector:
        case stStringVector: return ekLong;
        case stStringChar: return ekChar;
        default: return ekVector;
    }
}

QString KindName(TRefKind kind) {
    return QString::fromUtf16(RefKindNames[kind]);
}

// Native functions yield Int; a data procedure also any other integer field.
bool Yields(const TStRow& row, TRefKind wanted) {
    return row.Result == wanted || (wanted == rkInt && row.Result >= rkByte && row.Result <= rkLong);
}

bool CallsDataProcedure(QByteArrayView code, int pos) {
    while (pos < code.size()) {
        const TICInstr i = ReadICInstr(code, pos);
        if (i.Op == icCall && i.B == slData) return true;
        pos = i.End;
    }
    return false;
}

}  // namespace

bool TSTParser::Call(QStringView text, TRefKind wanted) {
    const qsizetype open = text.indexOf(u'(');
    const QStringView name = TrimST(text.first(open));
    const TStRow* row = params.FindProc(name);
    if (!row) return FailUnknown(StMsg::UnknownProc, name);
    std::vector<QStringView> args;
    if (!CheckUse(*row, wanted) || !SplitArgs(*row, text.sliced(open + 1).chopped(1), args)) return false;

    TAttempt attempt(*this, 0);
    // The integers at hand are put aside before anything of the call is compiled, the writing of a data procedure's
    // arguments included: it stands inside an expression like any other function.
    code.Op(icCallBegin);
    return (row->Slot == slData && row->DataFB ? DataCall(*row, args) : NativeCall(*row, args)) && attempt.Keep();
}

bool TSTParser::CheckUse(const TStRow& row, TRefKind wanted) {
    if ((targets & ttLower) && !row.OnLower()) return FailName(StMsg::ProcNotOnLower, row.Name);
    if (Yields(row, wanted)) return true;
    if (row.Result == rkNone) return Fail(StMsg::ProcAsFunction, row.Name, KindName(wanted).toLower());
    if (wanted == rkNone) return Fail(StMsg::FunctionAsProc, KindName(row.Result), row.Name);
    return Fail(StMsg::WrongResult, row.Name, KindName(row.Result).toLower(), KindName(wanted).toLower());
}

// One text a parameter, empty for those that are missing.
bool TSTParser::SplitArgs(const TStRow& row, QStringView text, std::vector<QStringView>& args) {
    const size_t count = row.Params.size();
    if (!TrimST(text).isEmpty() || count) {
        int depth = 0;
        bool literal = false;
        qsizetype start = 0;
        for (qsizetype i = 0; i <= text.size(); ++i) {
            const QChar c = i < text.size() ? text[i] : u',';
            if (i == text.size() && depth) return Fail(StMsg::OpenBracket, TrimST(text.sliced(start)), row.Name);
            if (c == u'\'') literal = !literal;
            if (literal && i < text.size()) continue;
            if (c == u'(' || c == u'[') ++depth;
            if ((c == u')' || c == u']') && --depth < 0)
                return Fail(StMsg::ExtraBracket, TrimST(text.sliced(start, i + 1 - start)), row.Name);
            if (c != u',' || depth) continue;
            if (args.size() == count) return Fail(StMsg::ExtraArgs, TrimST(text.sliced(start)), int(count), row.Name);
            args.push_back(text.sliced(start, i - start));
            start = i + 1;
        }
    }
    args.resize(count);
    return true;
}

bool TSTParser::NativeCall(const TStRow& row, const std::vector<QStringView>& args) {
    TStCheck check{row};
    for (size_t i = 0; i < args.size(); ++i) {
        TAttempt arg(*this);
        const TStParam& p = row.Params[i];
        if (p.Mode == pmRef) {
            if (!RefArg(row, int(i), args[i], check)) return false;
        } else {
            if (!Value(TypeOfKind(p.Kind), args[i])) return false;
            code.Op(p.Mode == pmFloatReg ? icArgFloatReg
                    : p.Kind == rkBool   ? icArgBool
                    : p.Kind == rkFloat  ? icArgFloat
                    : p.Kind == rkStr    ? icArgStr
                                         : icArgInt);
        }
        arg.Keep();
    }
    code.Op(icCall, quint8(args.size()), row.Slot);
    return true;
}

bool TSTParser::RefArg(const TStRow& row, int i, QStringView text, TStCheck& check) {
    const TStParam& p = row.Params[i];
    text = TrimST(text);
    if (text.isEmpty()) return Fail(StMsg::NoArg, i + 1, row.Name);
    TVar var;
    if (!Resolve(text, vuArg, TypeOfKind(p.Kind), var, p.Kind == rkFB)) {
        // This message quotes the reason, so it must outrank it.
        const int rank = depth + 1 + (held.Depth >= nameRank ? nameRank : 0);
        return held.Text.isEmpty() ? FailAt(rank, StMsg::BadArg, i + 1, text, row.Name)
                                   : FailAt(rank, StMsg::ArgError, i + 1, text, row.Name, held.Text);
    }
    if (var.Type == stLongBit) return Fail(StMsg::BitAsArg, i + 1, text, row.Name);
    const int indexes = !var.Element || var.Type == stStringChar ? 0 : var.Operand == PushedVector ? 2 : 1;
    const auto address = params.Address(var.Number, indexes);
    if (!address) return Fail(StMsg::UnknownArg, i + 1, text, row.Name);
    QString refusal;
    try {
        refusal = params.CheckArg(check, p, *address, var.Type == stStringChar && p.Kind == rkByte);
    } catch (const std::exception&) {
        return Fail(StMsg::CheckFailed, row.Name);
    }
    if (!refusal.isEmpty()) return Fail(StMsg::ArgRefused, text, row.Name, refusal);
    if (var.Element)
        code.Op(icArgElemAddr, ElemKind(var.Type), var.Operand);
    else
        code.Op(icArgParamAddr, var.Operand);
    return true;
}

// A data procedure is a block: its arguments are written into its fields, then it runs, then its results are read back.
bool TSTParser::DataCall(const TStRow& row, const std::vector<QStringView>& args) {
    const int start = code.Pos();
    int firstWritten = 0;
    if (!WriteArgs(row, args, false, firstWritten)) return false;
    // A later argument may call this very procedure: then all are computed before the first is written.
    if (CallsDataProcedure(code.Bytes(), firstWritten)) {
        code.Cut(start);
        if (!WriteArgs(row, args, true, firstWritten)) return false;
    }

    TVar field;
    if (!DataField(row, 0, vuArg, field)) return false;
    code.Op(icArgParamAddr, field.Operand);
    code.Op(icCall, 1, slData);
    for (size_t i = 0; i < args.size(); ++i) {
        const TStParam& p = row.Params[i];
        if (p.Mode != pmReadBack && p.Mode != pmBoth) continue;
        TAttempt arg(*this);
        const QStringView text = TrimST(args[i]);
        if (text.isEmpty()) return Fail(StMsg::NoArg, int(i) + 1, row.Name);
        TVar target;
        if (!Resolve(text, vuLook, stNone, target) || !DataField(row, p.Field, vuLoad, field)) return false;
        const TSTType type = STValueType(target.Type);
        if (type == stNone) return Fail(StMsg::BadTarget, text);
        if (!LoadVar(type, field) || !Store(type, text, false, text)) return false;
        arg.Keep();
    }
    if (row.Result == rkNone) return true;
    return DataField(row, row.ResultField, vuLoad, field) && LoadVar(STValueType(field.Type), field);
}

bool TSTParser::WriteArgs(const TStRow& row, const std::vector<QStringView>& args, bool together, int& firstWritten) {
    std::vector<TVar> waiting;
    bool first = true;
    firstWritten = code.Pos();
    for (size_t i = 0; i < args.size(); ++i) {
        const TStParam& p = row.Params[i];
        if (p.Mode != pmValue && p.Mode != pmBoth) continue;
        TAttempt arg(*this);
        TVar field;
        if (!DataField(row, p.Field, vuStore, field)) return false;
        const TSTType type = STValueType(field.Type);
        if (type == stNone || !Value(type, args[i])) return false;
        if (together)
            waiting.push_back(field);
        else if (!StoreVar(type, field, false))
            return false;
        if (std::exchange(first, false)) firstWritten = code.Pos();
        arg.Keep();
    }
    for (; !waiting.empty(); waiting.pop_back())
        if (!StoreVar(STValueType(waiting.back().Type), waiting.back(), false)) return false;
    return true;
}

bool TSTParser::DataField(const TStRow& row, int field, TUse use, TVar& var) {
    QString why;
    var = {};
    if (!params.FindDataField(row, field, var.Number, why))
        return why.isEmpty() ? FailName(StMsg::UnknownProc, row.Name) : FailName(u"%s", why);
    if (var.Number >= PushedVector) return Fail(StMsg::TooManyParams);
    var.Operand = quint8(var.Number);
    var.Type = params.Type(var.Number, stNone);
    return use != vuStore || params.CanWrite(var.Number, why) || (!why.isEmpty() && Fail(u"%s", why));
}
