#include "widgets/time_edit.h"

#include <QKeyEvent>
#include <QLineEdit>

#include "base/text.h"
#include "widgets/moment_line.h"

TOrvTimeEdit::TOrvTimeEdit(QTime time, QWidget* parent) : QTimeEdit(time, parent) {
    auto* line = new TMomentLine(this);
    line->SetPattern(u"hh:nn:ss"_s);
    setLineEdit(line);
    line->setContextMenuPolicy(Qt::DefaultContextMenu);  // pasting is the line's
    setDisplayFormat(u"HH:mm:ss"_s);
}

// Its own way of typing goes on to the next number by itself, and once more with the colon.
void TOrvTimeEdit::keyPressEvent(QKeyEvent* e) {
    const bool isTyped = !e->text().isEmpty() && e->text().front().isPrint();
    isTyped ? void(lineEdit()->event(e)) : QTimeEdit::keyPressEvent(e);
}
