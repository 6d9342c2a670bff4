#include "frames/elements/navigation/form_button.h"

void TFormButton::MouseDown(const TMouse& m) {
    TSpeedButton::MouseDown(m);
    if (m.Button == Qt::LeftButton) opener.ShowForm();
}

// Until the plant says who sits here, it is an operator.
void TFormButtonAccess::Loaded() {
    if (!IsDesigning()) ValuesTaken();
}

std::vector<TLink> TFormButtonAccess::Links() {
    level = OperatorLevel();
    ValuesTaken();
    return {TLink(AccessLevelPath, &level).OrNone()};
}

void TFormButtonAccess::ValuesTaken() {
    SetEnabled(level >= AccessLevel);
    if (!Enabled && AutoClose) opener.CloseForm();
}

const TClassInfo TFormButton::Info =
    Published<TFormButton>("TFormButton", TSpeedButton::Info,
                           {
                               P<&TFormButton::FormName, &TFormButton::SetFormName>("FormName"),
                               P<&TFormButton::FullFormPath, &TFormButton::KeepFullFormPath>("FullFormPath").ReadOnly(),
                               P<&TFormButton::ClosesForm, &TFormButton::SetClosesForm>("CloseFormWhenDestroying"),
                               P<&TFormButton::BindToCursorPos, &TFormButton::SetBindToCursorPos>("BindToCursorPos"),
                           });

const TClassInfo TFormButtonAccess::Info =
    Published<TFormButtonAccess>("TFormButtonAccess", TFormButton::Info,
                                 {
                                     P<&TFormButtonAccess::AccessLevel>("AccessLevel").Always(),
                                     P<&TFormButtonAccess::AutoClose>("AutoClose").Always(),
                                 });
