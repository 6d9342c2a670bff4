// A date to be typed or picked from a calendar; today unless told otherwise. A text that is no date is told when the
// keyboard leaves, and is never taken for another date.
#pragma once

#include <functional>

#include <QDate>

#include "widgets/moment_line.h"

class TOrvDateEdit final : public TMomentLine {
public:
    explicit TOrvDateEdit(QWidget* parent = nullptr);

    QDate Date() const { return date; }  // the last sound one
    void SetDate(QDate to);
    void Check();                  // takes what is typed; throws EConvertError while that is no date
    std::function<void()> OnEdit;  // not for SetDate

protected:
    void keyPressEvent(QKeyEvent* e) override;
    void focusOutEvent(QFocusEvent* e) override;

private:
    void Take(QDate to);
    bool TakeText();
    void TellLater();
    void DropDown();

    QDate date;
    QString told;  // the wrong text that the user knows of
};
