// A moment to be typed into a mask, or picked from the calendar dialog behind its button. Unlike TOrvDateEdit it may be
// empty, and it tells a wrong entry in place of keeping it from being typed.
#pragma once

#include <functional>

#include "base/datetime.h"
#include "widgets/moment_line.h"

enum TDateTimeKind : quint8 { dtkDateEh, dtkTimeEh, dtkDateTimeEh, dtkCustomEh };

class TQvDBDTEdit final : public TMomentLine {
public:
    explicit TQvDBDTEdit(QWidget* parent = nullptr);

    TDateTimeKind Kind() const { return kind; }
    void SetKind(TDateTimeKind to);
    void SetEditFormat(const QString& format);  // of numbers only, "DD.MM.YYYY HH:NN"; empty: free text

    TDateTime Value() const { return value; }  // 0 when it is empty
    void SetValue(TDateTime to);

    // Takes what was typed; Enter and leaving the edit do so by themselves. A text that cannot be read gives way to the
    // last value, or to today if there was none, and throws EConvertError.
    void UpdateData();

    void ButtonClick();
    std::function<void()> OnButtonClick;

protected:
    void keyPressEvent(QKeyEvent* e) override;
    void focusOutEvent(QFocusEvent* e) override;

private:
    QString Pattern() const;

    TDateTimeKind kind = dtkCustomEh;
    QString editFormat;
    TDateTime value = 0;
    QString shown;  // the text of that value
};
