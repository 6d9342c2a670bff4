#include "frames/elements/navigation/form_label.h"

TDataFormLabel::TDataFormLabel() {
    NormalFont.Height = RefFont.Height = 10;
    NormalFont.Color = clBlack;
    RefFont.Color = clBlue;
    RefFont.Style = {fsUnderline};
    Font = NormalFont;
    ParentFont = false;
    opener.CloseFormWhenDestroying = false;
}

void TDataFormLabel::ShowFont(const TFont& font) {
    Font = font;
    FitText();
    Invalidate();
}

void TDataFormLabel::MouseDown(const TMouse& m) {
    if (m.Button == Qt::LeftButton && !IsDesigning()) opener.ShowForm();
}

const TClassInfo TDataFormLabel::Info = Published<TDataFormLabel>(
    "TDataFormLabel", TLabel::Info,
    {
        Hide("Font"),
        Hide("ParentFont"),
        P<&TDataFormLabel::NormalFont, &TDataFormLabel::FontsSet>("NormalFont"),
        P<&TDataFormLabel::RefFont, &TDataFormLabel::FontsSet>("RefFont"),
        P<&TDataFormLabel::FormName, &TDataFormLabel::SetFormName>("FormName"),
        P<&TDataFormLabel::FullFormPath, &TDataFormLabel::KeepFullFormPath>("FullFormPath").ReadOnly(),
        P<&TDataFormLabel::BindToCursorPos, &TDataFormLabel::SetBindToCursorPos>("BindToCursorPos"),
    });
