#include "widgets/look.h"

#include <QToolTip>
#include <QWindow>

void ShowHint(QWidget* over, const QPoint& at, const QString& text, const QRect& area) {
    if (text.isEmpty()) return QToolTip::hideText();
    const int pause = 2500;
    QToolTip::showText(at, text, over, area, text.size() > 40 ? pause + 50 * int(text.size()) : pause);
    // The hint lies over the rows; a click means what is below it.
    for (const QWidget* w : QApplication::topLevelWidgets())
        if (w->inherits("QTipLabel") && w->windowHandle()) w->windowHandle()->setFlag(Qt::WindowTransparentForInput);
}
