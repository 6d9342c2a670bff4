#include "grid/look.h"

#include <QToolTip>

void ShowHint(QWidget* over, const QPoint& at, const QString& text, const QRect& area) {
    if (text.isEmpty()) return QToolTip::hideText();
    const int pause = 2500;
    QToolTip::showText(at, text, over, area, text.size() > 40 ? pause + 50 * int(text.size()) : pause);
}
