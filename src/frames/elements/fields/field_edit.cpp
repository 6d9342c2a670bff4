#include "frames/elements/fields/field_edit.h"

#include <cmath>
#include <optional>

#include "frames/elements/library/typed_number.h"
#include "frames/kernel/keyboard.h"

namespace {

// The number that a text means for a field of this kind; none when the field cannot hold it.
std::optional<double> EnteredNumber(const QString& text, TStorage kind) {
    if (kind == fdtBool && (SameText(text, u"True") || SameText(text, u"False"))) return SameText(text, u"True");
    if (kind == fdtFloat) {
        if (const double v = TypedReal(text); FitsSingle(v)) return v;
    }
    if (kind >= fdtByte && kind <= fdtLong) {
        if (const auto n = double(TypedWhole(text)); TFieldValue::Limits(kind).Hold(n)) return n;
    }
    return {};
}

}  // namespace

bool FitsSingle(double v) {
    constexpr double largest = 3.4e38;
    return std::fabs(v) <= largest;
}

// What was typed for the old connection is dropped. The keyboard goes too, or the rest of the number would be typed
// over the plant's value and sent alone.
void TFieldEdit::ForgetValues() {
    if (Widget()) ReleaseKeyboard(*Widget());
    TBound::ForgetValues();
    told = {};
    ShowPlant();
}

// An entry that the plant has not told back may never have arrived.
void TFieldEdit::Unbind() {
    TBound::Unbind();
    if (!IsBeingTyped()) ShowPlant();
}

// Qt tells of no lost keyboard while the window is not active.
void TFieldEdit::Refresh() {
    TBound::Refresh();
    LetGoWhenLeft();
    if ((isTyped || echo.IsOverdue()) && !IsBeingTyped()) ShowPlant();
}

void TFieldEdit::Take(const TFieldValue& v) {
    told = v;
    isBehind = true;
}

void TFieldEdit::ValuesTaken() {
    if (isBehind && !IsBeingTyped()) ShowPlant();
}

void TFieldEdit::ShowPlant() {
    isTyped = isBehind = false;
    echo.End();
    Text = LacksValue(told) ? QString() : PlantText();
    if (IsBeingTyped()) EndTyping();
    Changed();
}

void TFieldEdit::TextEdited() {
    isTyped = true;
    Changed();
}

void TFieldEdit::TypingLeft() {
    if (isTyped) ShowPlant();
}

void TFieldEdit::EnterPressed() {
    if (ReadOnly) return;
    const TComponentPtr alive(this);
    TPlantOrder order(Orderer());
    const bool canGo = order.Check();
    if (canGo && !Judge(order)) return;
    if (canGo && order.Send()) {
        isTyped = isBehind = false;
        echo.Begin();
        EndTyping();
        Changed();
    } else if (alive) {
        ShowPlant();
    }
}

void TFieldEdit::ShowState() {
    TBound::ShowState();
    QPalette colors = Widget()->palette();
    colors.setColor(QPalette::Base, Paper());
    for (const auto group : {QPalette::Active, QPalette::Inactive}) colors.setColor(group, QPalette::Text, Ink());
    Widget()->setPalette(colors);
}

std::vector<TLink> TInputEdit::Links() {
    return Fields.Links([this](const TFieldValue& v) { Take(v); });
}

QString TInputEdit::PlantText() const {
    return told.Kind == fdtFloat ? Fields.FltFormat(told.Number()) : told.ToText();
}

QChar TInputEdit::KeyPress(QChar c) {
    return Fields.DataType == fdtFloat ? AsDecimalSign(c) : c;
}

bool TInputEdit::Judge(TPlantOrder& order) {
    const QString& path = Fields.XTLink.FieldName.Name;
    if (Fields.DataType == fdtStr)
        order.Set(path, Text);
    else if (IsUntouched())
        order.Set(path, told.Number());
    else if (const std::optional<double> number = EnteredNumber(Text.trimmed(), Fields.DataType))
        order.Set(path, *number);
    else
        throw EConvertError(Format(u"%s - несовместимое значение", Text));
    return true;
}

const TClassInfo TFieldEdit::Info =
    Published<TFieldEdit>("TFieldEdit", TEdit::Info, {P<&TFieldEdit::Text>("Text").Old()});
const TClassInfo TInputEdit::Info =
    Published<TInputEdit>("TInputEdit", TFieldEdit::Info, {P<&TInputEdit::Fields>("Links")});
const TClassInfo TDataEdit::Info =
    Published<TDataEdit>("TDataEdit", TFieldEdit::Info, {P<&TDataEdit::DataLink>("DataLink")});
