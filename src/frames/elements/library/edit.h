// A line to type in, and the base of the elements in which operators enter values.
#pragma once

#include "base/ticks.h"
#include "frames/kernel/window_elem.h"

class TEdit : public TWindowElem {
public:
    static const TClassInfo Info;
    TEdit();

    QString Text;  // the present text, typed or set
    bool AutoSelect = true, ReadOnly = false;
    TBorderStyle BorderStyle = bsSingle;
    qint32 MaxLength = 0;  // 0: any

    void SetText(const QString& text);
    bool HasFocus() const { return Widget() && Widget()->hasFocus(); }
    bool IsBeingTyped() const override;
    void EndTyping();  // the text no longer counts as typed, and is selected
    // For each refresh: an entry that was left half typed for another window is dropped after a while. The keyboard
    // goes too, or the rest of the number would be typed over the plant's value and sent alone.
    void LetGoWhenLeft();

protected:
    // Filters a typed character: returns it, a replacement, or a null character to drop it.
    virtual QChar KeyPress(QChar c) { return c; }
    virtual void TextEdited() {}  // by the keyboard or from the clipboard
    virtual void EnterPressed() {}
    virtual void TypingLeft() {}  // the keyboard has gone elsewhere in the window, without Enter
    virtual bool IsUnknown() const { return IsBlank(); }  // dashes stand in place of the text

    QWidget* MakeWidget(QWidget* parent) override;
    void ShowState() override;

private:
    friend class TEditLine;
    TTickTimer left;  // since another window has had the keyboard
};
