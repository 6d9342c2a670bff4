#include "frames/elements/navigation/frame_buttons.h"

#include "base/format.h"
#include "frames/kernel/frame.h"

bool TQvDrawFrameButton::IsStored() const {
    return !As<TQvDrawFrameButtons>(Parent());
}

void TQvDrawFrameButton::Click() {
    if (TFrame* f = Frame(); f && f->Host) f->Host->ShowDetailFrame(*this);
}

TValue TQvDrawFrameButtons::StoredButtons() const {
    TObjects buttons;
    for (const auto& c : Children())
        if (!c->IsStored()) buttons.Nodes.push_back(StoreTree(*c));
    return buttons.Nodes.empty() ? TValue() : TValue(buttons);
}

void TQvDrawFrameButtons::ReadButtons(const TValue& v) {
    const auto* buttons = v.If<TObjects>();
    if (!buttons) throw EValue(Format(u"%s вместо набора кнопок", v.Show()));
    for (size_t i = Children().size(); i-- > 0;)
        if (As<TQvDrawFrameButton>(Children()[i].get())) Take(*Children()[i]);
    for (const TNode& button : buttons->Nodes) ReadInto(*this, button);
    ArrangeButtons();
}

void TQvDrawFrameButtons::ArrangeButtons() {
    int left = 0;
    for (const auto& c : Children()) {
        auto* button = As<TQvDrawFrameButton>(c.get());
        if (!button) continue;
        button->SetBounds({left, 0, ButtonsWidth, ButtonsHeight});
        left += ButtonsWidth + 1;
    }
    if (left > Width) SetBounds({Left, Top, left, Height});
}

// The designer has no editor for the buttons, so the row has no handler and shows disabled.
TMenuRows TQvDrawFrameButtons::DesignRows() {
    return {{.Caption = u"Редактировать кнопки"_s}};
}

const TClassInfo TQvDrawFrameButton::Info = Published<TQvDrawFrameButton>(
    "TQvDrawFrameButton", TSpeedButton::Info, {P<&TQvDrawFrameButton::FramePath>("FramePath")});

const TClassInfo TQvDrawFrameButtons::Info = Published<TQvDrawFrameButtons>(
    "TQvDrawFrameButtons", TPanel::Info,
    {
        Hide("Alignment"),
        Hide("BevelInner"),
        Hide("BevelOuter"),
        Hide("BevelWidth"),
        Hide("BorderStyle"),
        Hide("BorderWidth"),
        Hide("Caption"),
        P<&TQvDrawFrameButtons::ButtonsWidth, &TQvDrawFrameButtons::ArrangeButtons>("ButtonsWidth").Pixels(),
        P<&TQvDrawFrameButtons::ButtonsHeight, &TQvDrawFrameButtons::ArrangeButtons>("ButtonsHeight").Pixels(),
        P<&TQvDrawFrameButtons::StoredButtons, &TQvDrawFrameButtons::ReadButtons>("Buttons").Last(),
    });
