#include "st/front_end.h"

#include "st/parser.h"

namespace {

// Control characters stand for removed comments; runs of blanks come from the layout of the program.
QString Tidy(const QString& text) {
    QString out;
    for (const QChar c : TrimST(text)) {
        if (c < u' ' && c != u'\r' && c != u'\n') continue;
        if (c == u' ' && out.endsWith(u' ')) continue;
        out += c;
    }
    return out;
}

}  // namespace

bool TQXComp::Compile(const QString& text, TSTType kind) {
    Compiled = false;
    Msg.clear();
    ErrStart = ErrEnd = 0;
    Code.Clear();
    Code32 = Code16 = {};
    TSTParser parser(Code, params, Targets);
    const QString read = kind == stFB ? text : CompressSTText(text);
    if (read.isEmpty()) {
        Msg = StMsg::Empty.toString();
        return false;
    }
    try {
        switch (kind) {
            case stFB:
                if (params.OnlyNumbers())
                    Msg = StMsg::NoReferences.toString();
                else
                    Compiled = parser.Program(read);
                break;
            case stRelayList: Compiled = parser.RelayList(read); break;
            case stNone: Msg = StMsg::UnknownKind.toString(); break;
            default: Compiled = parser.Value(kind, read);
        }
        if (Compiled) Generate(kind);
    } catch (const EAbort&) {
    } catch (const ETooDeep& e) {
        Msg = e.Message;
    } catch (...) {
        Code.Clear();
        throw;
    }
    if (Compiled) {
        Msg = StMsg::Success.toString();
        return true;
    }
    Code.Clear();
    if (Msg.isEmpty()) Msg = Tidy(parser.Message());
    if (Msg.isEmpty()) Msg = StMsg::Internal.toString();
    ErrStart = parser.ErrStart() ? parser.ErrStart() : 1;
    ErrEnd = parser.ErrStart() ? parser.ErrEnd() : int(text.size());
    return false;
}

// A program may be right and yet too large for a target, or use what the controllers lack.
void TQXComp::Generate(TSTType kind) {
    Code.Op(icEnd);
    if (kind == stInt || kind == stString) return;
    try {
        Code32 = GenerateCode32(Code.Bytes(), kind, RelativeRefs);
        if (Targets & ttLower) Code16 = GenerateCode16(Code.Bytes(), kind, RelativeRefs, Real48);
    } catch (const EError& e) {
        Compiled = false;
        Msg = e.Message;
    }
}
