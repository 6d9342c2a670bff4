#include "frames/elements/fields/field_buttons.h"

void TFieldButton::Click() {
    if (BtnType != btImpulse) return;
    TPlantOrder order(*this);
    order.Set(Path(), SentValue);
    if (!HasQuestion() || order.Confirm(question, UserMessage)) order.Send();
}

void TFieldButton::MouseDown(const TMouse&) {
    if (BtnType != btPotential) return;
    if (HasQuestion()) return PulseAfterQuestion();
    field.Press(Path(), SentValue);
}

// The box takes the mouse, so the press is over by the time of the answer.
void TFieldButton::PulseAfterQuestion() {
    const TComponentPtr alive(this);
    const TConnectionNo began = PresentConnection();
    const TPlantOrder order(*this);
    if (order.Confirm(question, UserMessage)) {
        if (!order.Check()) return;  // nothing is held, so there is nothing to release
        field.Press(Path(), SentValue);
    }
    if (alive && began == PresentConnection()) Release();
}

void TFieldButton::MouseUp(const TMouse&) {
    if (field.IsHeld()) Release();
}

void TFieldButton::Bind() {
    TBound::Bind();
    if (field.IsReleaseOwed()) Release();
}

void TFieldButton::ReleaseIfDue() {
    if (field.IsHeld() || field.IsReleaseOwed()) Release();
}

void TFieldButton::SetBtnType(TBtnType type) {
    if (IsReading() || IsDesigning()) BtnType = type;
}

std::vector<TLink> TDataButton::Links() {
    SetEnabled(EnableLink.FieldName.IsEmpty());  // a lock that is not found holds
    SetVisible(true);
    return {TLink(Path()), EnabledWhile(*this, EnableLink.FieldName.Name),
            VisibleWhile(*this, VisibleLink.FieldName.Name)};
}

void TDetailInfoBtn::Click() {
    if (!FbName.IsEmpty() && !IsDesigning() && DataSource()) DataSource()->ShowDetail(FbName.Name);
}

const TClassInfo TFieldButton::Info =
    Published<TFieldButton>("TFieldButton", TButton::Info,
                            {
                                P<&TFieldButton::UserMessage>("UserMessage"),
                                P<&TFieldButton::SentValue>("SentValue"),
                                P<&TFieldButton::BtnType, &TFieldButton::SetBtnType>("BtnType"),
                            });
const TClassInfo TDataButton::Info = Published<TDataButton>("TDataButton", TFieldButton::Info,
                                                            {
                                                                P<&TDataButton::DataLink>("DataLink"),
                                                                P<&TDataButton::EnableLink>("EnableLink"),
                                                                P<&TDataButton::VisibleLink>("VisibleLink"),
                                                            });
const TClassInfo TDataInputButton::Info =
    Published<TDataInputButton>("TDataInputButton", TFieldButton::Info, {P<&TDataInputButton::Fields>("Links")});
const TClassInfo TDetailInfoBtn::Info =
    Published<TDetailInfoBtn>("TDetailInfoBtn", TButton::Info, {P<&TDetailInfoBtn::FbName>("FbName")});
