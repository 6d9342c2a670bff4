#include "st/calc.h"

#include "base/format.h"
#include "base/log.h"
#include "base/text.h"
#include "engine/image.h"
#include "st/language_messages.h"
#include "st/machine.h"

namespace {

constexpr int MaxBlock = 8191, MaxRecord = 64256;
constexpr quint8 Marker = 252, MarkerWithKinds = 253;

void SaveBlock(TByteWriter& file, const QByteArray& block) {
    Assert(block.size() <= MaxBlock);
    file.U16(quint16(block.size()));
    file.Bytes(block);
}

QByteArray LoadBlock(TByteReader& file) {
    const int size = file.U16();
    Assert(size <= MaxBlock, u"Неверный размер блока кода калькулятора"_s);
    return file.Take(size).toByteArray();
}

}  // namespace

void TCalc::SetParamCount(int n) {
    if (n < 0 || n > 255) throw ERangeError(u"У калькулятора может быть до 255 параметров"_s);
    Params.assign(size_t(n) + 1, {});
    ParamKinds.reset();
    linked = false;
}

const TRefInfo* TCalc::ParamInfo(int n, const std::vector<TFBAddr>& refs) const {
    static const TRefInfo anyFB{.Kind = rkFB, .Name = {}, .Caption = u"Любой ФБ"_s, .Access = acRequired},
        written{.Kind = rkCalc, .Name = {}, .Caption = u"RW-поле"_s, .Access = acRequiredRW},
        read{.Kind = rkCalc, .Name = {}, .Caption = u"RO-поле"_s, .Access = acRequired};
    if (n < 1) throw ERangeError(u"Параметры калькулятора считаются с 1"_s);
    if (n > ParamCount() || n > int(refs.size())) return nullptr;
    return refs[size_t(n - 1)].Field == 0 ? &anyFB : ParamKinds[size_t(n)] ? &written : &read;
}

void TCalc::Clear() {
    *this = {};
}

void TCalc::ClearCode() {
    State = 0;
    RanAway = false;
    Imports.clear();
    for (QByteArray* block : {&Code32, &Links32, &Code16, &Links16}) block->clear();
}

void TCalc::Store(const QString& text, quint8 kind, const TMachineCode& code32, const TMachineCode& code16) {
    if (text.size() > MaxLongStr) throw EError(StMsg::LongText.toString());
    ClearCode();
    Text = text;
    for (const QString& module : code16.Imports) Imports += module + u"\r\n"_s;
    for (const TMachineCode* made : {&code32, &code16}) {
        if (made->Code.size() > MaxBlock) throw EError(StMsg::LongCode.toString());
        if (made->Links.size() > MaxBlock) throw EError(StMsg::LongLinks.toString());
    }
    Code32 = code32.Code, Links32 = code32.Links;
    Code16 = code16.Code, Links16 = code16.Links;
    State = kind;
}

void TCalc::Link() {
    linked = true;
    std::shared_ptr<const TLinkedCode> code;
    if (State != 0) {
        try {
            code = TLinkedCode::Link(Code32, Links32, Flags & cfRelativeRefs);
            for (quint8 p : code->Params)
                if (p >= Params.size() || !HasAddress(Params[p]))
                    throw ECalcLinkException(Format(u"Params[%d]=Nil Expr=%s", p, Text.left(64)));
        } catch (const std::exception& e) {
            code = nullptr;
            ShowEngineMessage(QString::fromUtf8(e.what()));
        }
    }
    if (!code) ClearCode();
    running = code;
    runningCode = Code32;
    runState = State;
}

quint32 TCalc::Run(std::span<const TTarget> params) {
    if (Flags & cfNoExec || !linked) return 0;
    try {
        if (State != 0 && runningCode.constData() != Code32.constData()) Link();
        if (runState == 0) return 0;
        if (!running->Calls) return RunProgram(*running, params);
        const std::shared_ptr<const TLinkedCode> code = running;  // a procedure may link this calculator anew
        return RunProgram(*code, params);
    } catch (const EStUnknown&) {
        throw;
    } catch (const ERunaway&) {
        State = runState = 0;
        RanAway = true;
        throw;
    } catch (...) {
        State = runState = 0;
        if (FailedBefore()) throw EToldBefore();
        throw;
    }
}

// A program that is compiled again every minute may fail again every minute.
bool TCalc::FailedBefore() {
    constexpr quint32 hour = 360000;
    const bool before = sinceFault.Running() && sinceFault.Elapsed() < hour && failedText == Text;
    sinceFault.Start();
    failedText = Text;
    return before;
}

// ── Stored form ─────────────────────────────────────────────────────────────────────────────────────────────────────

bool TCalc::IsLeftOut(quint32 options) const {
    return options & sfDesignData && Flags & cfOnline;
}

void TCalc::Save(TByteWriter& file, quint32 options) const {
    if (IsLeftOut(options)) return;
    const qsizetype start = file.Pos();
    if (options & sfNames) {
        file.U8(Marker);
        file.U8(State);
        file.LongStr(Text);
        quint8 kinds[32] = {};
        for (size_t n = 0; n < ParamKinds.size(); ++n) kinds[n / 8] |= quint8(ParamKinds[n] << n % 8);
        file.Bytes(QByteArrayView(reinterpret_cast<const char*>(kinds), sizeof kinds));
        file.U8(AreaMode);
        file.U8(Flags);
        file.U16(0);  // room for what later versions add
        SaveBlock(file, Code32);
        SaveBlock(file, Links32);
    } else {
        file.U8(State);
        file.U8(Flags);
    }
    SaveBlock(file, Code16);
    SaveBlock(file, Links16);
    Assert(file.Pos() - start == StreamSize(options));
}

int TCalc::StreamSize(quint32 options) const {
    if (IsLeftOut(options)) return 0;
    qsizetype size = 6 + Code16.size() + Links16.size();
    if (options & sfNames)
        size += 40 + (Text.size() > MaxLongStr ? 65535 : Text.size() + 2) + Code32.size() + Links32.size();
    Assert(size <= MaxRecord, u"Слишком большой текст или код калькулятора"_s);
    return int(size);
}

bool TCalc::FitsLowerLevel(int limit) const {
    return Flags & cfOnline && State != 0 && StreamSize(0) <= limit;
}

void TCalc::Load(TByteReader& file, quint32 options) {
    ClearCode();
    const int marker = file.U8();
    const quint8 state = marker >= Marker ? file.U8() : quint8(marker);
    if (options & sfNames) {
        Text = file.LongStr();
        if (marker == Marker || marker == MarkerWithKinds) {
            const QByteArrayView kinds = file.Take(32);
            for (size_t n = 0; n < ParamKinds.size(); ++n) ParamKinds[n] = quint8(kinds[qsizetype(n / 8)]) >> n % 8 & 1;
        }
        if (marker == Marker) AreaMode = file.U8();
        if (marker >= Marker) Flags = file.U8();
        file.Skip(file.U16());
        Code32 = LoadBlock(file);
        Links32 = LoadBlock(file);
    } else {
        Flags = file.U8();
    }
    Code16 = LoadBlock(file);
    Links16 = LoadBlock(file);
    if (options & sfNames) State = state;  // a controller's record has nothing to run here
}
