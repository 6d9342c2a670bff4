#include "forms/core/window_place.h"

#include <QScreen>
#include <QWidget>

#include "base/format.h"
#include "widgets/placement.h"

namespace {

QString PlaceOnThisScreen(const QWidget& window) {
    const QSize screen = window.screen()->size();
    return Format(u"NormPos(%dx%d)", screen.width(), screen.height());
}

}  // namespace

// Not saveGeometry: what that restores is off by the title bar until the window has been shown.
void SavePlacement(const QWidget& window, TSettings to) {
    to.SetBool(u"Maximized", window.isMaximized());
    if (window.isMaximized()) return;
    const QString bounds =
        Format(u"%d,%d,%d,%d", window.x(), window.y(), window.x() + window.width(), window.y() + window.height());
    to.SetStr(u"NormPos", bounds);
    to.SetStr(PlaceOnThisScreen(window), bounds);
}

bool RestorePlacement(QWidget& window, const TSettings& from) {
    const QStringList edges = from.GetStr(PlaceOnThisScreen(window), from.GetStr(u"NormPos")).split(u',');
    const bool stored = edges.size() == 4;
    if (stored) {
        const auto edge = [&edges](int i) { return int(edges[i].toShort()); };
        window.move(edge(0), edge(1));
        window.resize(QSize(edge(2) - edge(0), edge(3) - edge(1)).expandedTo(window.minimumSizeHint()));
        MoveOntoScreen(window);
    }
    if (from.GetBool(u"Maximized")) window.setWindowState(Qt::WindowMaximized);
    return stored;
}
