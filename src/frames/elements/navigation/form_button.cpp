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
    level = smOper;
    ValuesTaken();
    return {{u"SYSTEM.SecureMode"_s, &level}};
}

void TFormButtonAccess::ValuesTaken() {
    SetEnabled(level >= AccessLevel);
    if (!Enabled && AutoClose) opener.CloseForm();
}

using T = TFormButton;

const TClassInfo T::Info = Published<T>("TFormButton", TSpeedButton::Info,
                                        {
                                            P<&T::FormName, &T::SetFormName>("FormName"),
                                            P<&T::FullFormPath, &T::KeepFullFormPath>("FullFormPath").Never(),
                                            P<&T::ClosesForm, &T::SetClosesForm>("CloseFormWhenDestroying"),
                                            P<&T::BindToCursorPos, &T::SetBindToCursorPos>("BindToCursorPos"),
                                        });

const TClassInfo TFormButtonAccess::Info =
    Published<TFormButtonAccess>("TFormButtonAccess", TFormButton::Info,
                                 {
                                     P<&TFormButtonAccess::AccessLevel>("AccessLevel").Always(),
                                     P<&TFormButtonAccess::AutoClose>("AutoClose").Always(),
                                 });
