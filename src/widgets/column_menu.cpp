// Qt begins a new column only where a menu reaches the foot of the screen. So each column ends with a filler that
// reaches just that far, and the window is cut off below its last real line. Keys, marks and submenus stay Qt's own.
#include "widgets/column_menu.h"

#include <algorithm>

#include <QActionEvent>
#include <QApplication>
#include <QPainter>
#include <QScreen>
#include <QWidgetAction>

TColumnMenu::TColumnMenu(QWidget* parent) : QMenu(parent) {
    connect(this, &QMenu::aboutToShow, this, [this] {
        for (const TColumnEnd& end : ends) Stretch(*end.Filler, 1);
    });
}

// Qt puts a menu of several columns at the top of the screen, so this one has a single column until it has its place.
void TColumnMenu::showEvent(QShowEvent* e) {
    QMenu::showEvent(e);
    if (ends.empty()) return;
    for (const TColumnEnd& end : ends) Fill(*end.Filler);
    resize(sizeHint());
    const QRect room = screen()->geometry();
    move(std::max(room.left(), std::min(x(), room.right() + 1 - width())), y());
}

void TColumnMenu::Stretch(QWidgetAction& filler, int height) {
    filler.defaultWidget()->setFixedHeight(height);
    QActionEvent changed(QEvent::ActionChanged, &filler);
    QApplication::sendEvent(this, &changed);
}

void TColumnMenu::BeginColumn(bool withBar) {
    if (isEmpty()) return;
    auto* filler = new QWidgetAction(this);
    filler->setDefaultWidget(new QWidget);
    filler->defaultWidget()->setFixedHeight(1);
    filler->defaultWidget()->setMinimumWidth(1);
    filler->setEnabled(false);
    addAction(filler);
    ends.push_back({filler, withBar});
}

// Qt doesn't tell where it takes the foot to be, so the greatest height that stays in the column is found by halving.
void TColumnMenu::Fill(QWidgetAction& filler) {
    const auto leftWith = [&](int height) {
        Stretch(filler, height);
        return actionGeometry(&filler).left();
    };
    const int column = leftWith(1);
    int fits = 1, tooHigh = screen()->virtualSize().height() + 1;
    while (tooHigh - fits > 1) {
        const int height = (fits + tooHigh) / 2;
        (leftWith(height) == column ? fits : tooHigh) = height;
    }
    Stretch(filler, fits);
}

bool TColumnMenu::IsFiller(const QAction* action) const {
    return std::ranges::find(ends, action, &TColumnEnd::Filler) != ends.end();
}

QSize TColumnMenu::sizeHint() const {
    int foot = 0, lastLine = 0;
    for (QAction* action : actions()) {
        const int bottom = actionGeometry(action).bottom();
        foot = std::max(foot, bottom);
        if (!IsFiller(action)) lastLine = std::max(lastLine, bottom);
    }
    return QMenu::sizeHint() - QSize(0, foot - lastLine);
}

void TColumnMenu::paintEvent(QPaintEvent* e) {
    constexpr int barMargin = 3;
    QMenu::paintEvent(e);
    QPainter p(this);
    p.setPen(palette().color(QPalette::Mid));
    for (const TColumnEnd& end : ends) {
        const int x = actionGeometry(end.Filler).right();
        if (end.WithBar) p.drawLine(x, barMargin, x, height() - 1 - barMargin);
    }
}
