// Buttons that open a frame beside the mouse.
#pragma once

#include "frames/elements/library/access_level.h"
#include "frames/elements/library/speed_button.h"
#include "frames/kernel/element.h"
#include "frames/window/frame_opener.h"

class TFormButton : public TSpeedButton {
public:
    static const TClassInfo Info;
    TFormButton() { Flat = true; }

    void MouseDown(const TMouse& m) override;

protected:
    TFrameOpener opener;

private:
    QString FormName() const { return opener.FormName(); }
    void SetFormName(const QString& name) { opener.SetFormName(name); }
    QString FullFormPath() const { return opener.FullFormPath(); }
    void KeepFullFormPath(const QString&) {}  // only shown
    bool ClosesForm() const { return opener.CloseFormWhenDestroying; }
    void SetClosesForm(bool on) { opener.CloseFormWhenDestroying = on; }
    bool BindToCursorPos() const { return opener.BindToCursorPos; }
    void SetBindToCursorPos(bool on) { opener.BindToCursorPos = on; }
};

// Only for operators with the needed rights.
class TFormButtonAccess : public TBound<TFormButton> {
public:
    static const TClassInfo Info;

    TSecureMode AccessLevel = smOper;
    bool AutoClose = false;  // the frame goes when the rights go

    void Loaded() override;

protected:
    std::vector<TLink> Links() override;
    void ValuesTaken() override;

private:
    quint8 level = smOper;
};
