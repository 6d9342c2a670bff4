#include "widgets/time_edit.h"

#include <QKeyEvent>

void TOrvTimeEdit::keyPressEvent(QKeyEvent* e) {
    const bool isSeparator = e->text().size() == 1 && e->text().front().isPunct();
    if (std::exchange(wentOn, false) && isSeparator) return;
    const int before = currentSectionIndex();
    QTimeEdit::keyPressEvent(e);
    wentOn = e->text().size() == 1 && e->text().front().isDigit() && currentSectionIndex() != before;
}
