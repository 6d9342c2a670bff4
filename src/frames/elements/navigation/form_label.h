// A text that looks like a link under the mouse, and opens a frame.
#pragma once

#include "frames/elements/library/label.h"
#include "frames/window/frame_opener.h"

class TDataFormLabel : public TLabel {
public:
    static const TClassInfo Info;
    TDataFormLabel();

    TFont NormalFont, RefFont;  // the second one under the mouse

    void MouseDown(const TMouse& m) override;
    void MouseOver(bool on) override { ShowFont(on && !IsDesigning() ? RefFont : NormalFont); }

private:
    void ShowFont(const TFont& font);
    void FontsSet() { ShowFont(NormalFont); }
    QString FormName() const { return opener.FormName(); }
    void SetFormName(const QString& name) { opener.SetFormName(name); }
    QString FullFormPath() const { return opener.FullFormPath(); }
    void KeepFullFormPath(const QString&) {}  // only shown
    bool BindToCursorPos() const { return opener.BindToCursorPos; }
    void SetBindToCursorPos(bool on) { opener.BindToCursorPos = on; }

    TFrameOpener opener;
};
