#include "frames/elements/operator/inputs.h"

#include <cmath>

#include <QApplication>

#include "base/ask.h"
#include "base/format.h"
#include "frames/elements/library/typed_number.h"
#include "frames/kernel/block_facts.h"

void TQvDrawInput::SetTextColor(TColor color) {
    if (color == Font.Color) return;
    Font.Color = color;
    Changed();
}

void TQvDrawInput::ShowText(const QString& text, TColor color) {
    SetText(text);
    SetTextColor(color);
}

QChar TQvDrawInput::KeyPress(QChar c) {
    SetTextColor(clGray);
    if (c == u'\b' || Accepts(c)) return c;
    QApplication::beep();
    return {};
}

// ── Numbers ─────────────────────────────────────────────────────────────────────────────────────────────────────────

QString TQvDrawInpNumber::General(double v) const {
    return FormatGeneral(v, 15, ScreenLocale);
}

QString TQvDrawInpNumber::ValueText() const {
    return General(Value);
}

int TQvDrawInpNumber::Judge() {
    const double v = IsBeingTyped() || std::isnan(Value) ? Parse(Text) : Value;  // the plant's text is rounded
    const auto [low, high] = Bounds();
    if (v < RangeMin || v > RangeMax) {
        Ask(akWarning,
            Format(u"Минимум диапазона = %s !\nМаксимум диапазона = %s !", General(RangeMin), General(RangeMax)));
        ShowText(ValueText(), Value < low || Value > high ? clRed : clBlack);
        return 0;
    }
    const bool isLow = (v < low), isHigh = (v > high);
    if ((isLow || isHigh) &&
        Ask(akWarning,
            Format(u"Нижняя граница = %s !\nВерхняя граница = %s !\nПодтверждаете ввод?", General(low), General(high)),
            anYes | anNo) != anYes)
        return 0;  // what has been typed stays, to be corrected
    Value = v;
    SetTextColor(isLow || isHigh ? clRed : clBlack);
    return CommandFor(isLow, isHigh);
}

// The plant has 32 bits: more digits would show 13.2 as 13.1999998092651.
QString TQvDrawInpFP::General(double v) const {
    return FormatGeneral(v, 7, ScreenLocale);
}

QChar TQvDrawInpFP::KeyPress(QChar c) {
    return TQvDrawInput::KeyPress(AsDecimalSign(c));
}

bool TQvDrawInpFP::Accepts(QChar c) const {
    return (c >= u'0' && c <= u'9') || c == u'-' || c == u'E' || c == u'e' || c == ScreenLocale.Decimal;
}

double TQvDrawInpFP::Parse(const QString& text) const {
    return float(TypedReal(text));
}

bool TQvDrawInpInt::Accepts(QChar c) const {
    return (c >= u'0' && c <= u'9') || c == u'-';
}

double TQvDrawInpInt::Parse(const QString& text) const {
    return double(TypedWhole(text));
}

TQvDrawInpNumber::TBounds TQvDrawInpInt::Bounds() const {
    return Deviation == 0 ? TBounds{LowBound, HighBound} : TBounds{Value - Deviation, Value + Deviation};
}

std::vector<TLink> TDataInpFP::Links() {
    if (FbName.IsEmpty()) return {};
    std::vector<TLink> links{LockLink(),
                             ValueLink(),
                             {Either(FbName, u"XBL", u"LB"), &LowBound},
                             {Either(FbName, u"XBH", u"HB"), &HighBound},
                             {FbName.Field(u"XBmin"), &RangeMin},
                             {FbName.Field(u"XBmax"), &RangeMax},
                             {Either(FbName, u"XAL", u"OLB"), &BelowLow},
                             {Either(FbName, u"XAH", u"OHB"), &AboveHigh},
                             TLink(FbName.Field(u"Command"))};
    for (TLink& link : links) link.IsNeeded = true;
    return links;
}

void TDataInpFP::SetValueFormat(const TFloatFormat& format) {
    if (format == ValueFormat) return;
    format.Check(Value, u"'%s' не является правильным форматом");
    ValueFormat = format;
    SetText(ValueText());
}

std::vector<TLink> TDataInpInt::Links() {
    if (FbName.IsEmpty()) return {};
    return {LockLink(),
            ValueLink(),
            {Either(FbName, u"XBL", u"LB"), &LowBound},
            {Either(FbName, u"XBH", u"HB"), &HighBound},
            {FbName.Field(u"XDI"), &Deviation},
            {FbName.Field(u"XBmin"), &RangeMin},
            {FbName.Field(u"XBmax"), &RangeMax},
            {Either(FbName, u"XAL", u"OLB"), &BelowLow},
            {Either(FbName, u"XAH", u"OHB"), &AboveHigh}};
}

// ── Texts ───────────────────────────────────────────────────────────────────────────────────────────────────────────

int TQvDrawInpStr::Judge() {
    Value = Text;
    SetTextColor(clBlack);
    return 1;
}

std::vector<TLink> TDataInpStr::Links() {
    if (FbName.IsEmpty()) return {};
    SetEnabled(DataSource()->Find(FbName.Field(u"Ilock")) >= 0);  // a block that can't lock it is no input
    return {LockLink(), ValueLink()};
}

// ── Their tables ────────────────────────────────────────────────────────────────────────────────────────────────────

const TClassInfo TQvDrawInput::Info = Published<TQvDrawInput>("TQvDrawInput", TEdit::Info, {});
const TClassInfo TQvDrawInpNumber::Info = Published<TQvDrawInpNumber>("TQvDrawInpNumber", TQvDrawInput::Info, {});
const TClassInfo TQvDrawInpFP::Info = Published<TQvDrawInpFP>("TQvDrawInpFP", TQvDrawInpNumber::Info, {});
const TClassInfo TQvDrawInpInt::Info = Published<TQvDrawInpInt>("TQvDrawInpInt", TQvDrawInpNumber::Info, {});
const TClassInfo TQvDrawInpStr::Info = Published<TQvDrawInpStr>("TQvDrawInpStr", TQvDrawInput::Info, {});

const TClassInfo TDataInpFP::Info =
    Published<TDataInpFP>("TDataInpFP", TQvDrawInpFP::Info,
                          {
                              P<&TDataInpFP::FbName>("FbName"),
                              P<&TDataInpFP::ValueFormat, &TDataInpFP::SetValueFormat>("ValueFormat"),
                              P<&TDataInpFP::Text>("Text").Never(),
                          });
const TClassInfo TDataInpInt::Info =
    Published<TDataInpInt>("TDataInpInt", TQvDrawInpInt::Info, {P<&TDataInpInt::FbName>("FbName")});
const TClassInfo TDataInpStr::Info =
    Published<TDataInpStr>("TDataInpStr", TQvDrawInpStr::Info, {P<&TDataInpStr::FbName>("FbName")});
