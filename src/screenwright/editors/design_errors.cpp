#include "screenwright/editors/design_errors.h"

#include <QScreen>

#include "widgets/placement.h"

TFormDesignErrors::TFormDesignErrors() {
    setWindowFlags(Qt::Dialog | Qt::WindowStaysOnTopHint);
    setWindowTitle(u"Ошибки в кадрах"_s);
    setReadOnly(true);
    resize(620, 170);
    // In the corner that frames reach last.
    const QRect desk = screen()->availableGeometry();
    move(desk.bottomRight() - QPoint(width() + 20, height() + 50));
}

void TFormDesignErrors::DesignError(const QString& text) {
    appendPlainText(text);
    if (!isVisible()) ShowWithoutKeyboard(*this);
}

void TFormDesignErrors::closeEvent(QCloseEvent* e) {
    clear();
    QPlainTextEdit::closeEvent(e);
}
