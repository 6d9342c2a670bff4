// A time of day to be typed with its colons or without. Qt's own field goes on to the next part by itself after two
// digits, and the colon that people type then went one part further: 22:30 became 22:00:30.
#pragma once

#include <QTimeEdit>

class TOrvTimeEdit final : public QTimeEdit {
public:
    using QTimeEdit::QTimeEdit;

protected:
    void keyPressEvent(QKeyEvent* e) override;

private:
    bool wentOn = false;
};
