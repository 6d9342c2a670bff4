#include "frames/window/screen_room.h"

#include <algorithm>

#include <QApplication>
#include <QEvent>
#include <QPointer>
#include <QScreen>
#include <QWidget>
#include <QWindow>

#include "widgets/placement.h"

using namespace std::chrono_literals;

namespace {

QPointer<const QWidget> keptInSight;
QPointer<QWidget> lowerList;

// Where the list begins that no line may lie under; below the screen when there is none.
int EndOfRoom(const QRect& window) {
    constexpr int edge = 60;  // less room than this below the list is nobody's
    const int none = std::numeric_limits<int>::max();
    if (!lowerList || !lowerList->isVisible() || lowerList->isMinimized()) return none;
    if (!lowerList->windowFlags().testFlag(Qt::WindowStaysOnTopHint)) return none;
    const QRect list = lowerList->frameGeometry(), desk = FreeRoom(*lowerList->screen());
    const bool isBeside = list.right() < window.left() || list.left() > window.right();
    return isBeside || list.bottom() < desk.bottom() - edge ? none : list.top();
}

// The screen from this height on.
QRect RoomBelow(const QWidget& window, int edge) {
    QRect room = FreeRoom(*window.screen());
    room.setTop(edge + 1);
    return room;
}

// A window may have got its title bar, or lost it, since it was fitted.
bool IsNear(int a, int b) {
    constexpr int titleBar = 60;
    return std::abs(a - b) < titleBar;
}

bool HasTopOf(const QRect& room, const QRect& window) {
    return IsNear(window.top(), room.top()) && IsNear(window.left(), room.left()) &&
           IsNear(window.right(), room.right());
}

bool FillsScreenBelow(const QWidget& window, int edge) {
    const QRect room = RoomBelow(window, edge), place = window.frameGeometry();
    return HasTopOf(room, place) && (IsNear(place.bottom(), room.bottom()) || IsNear(place.bottom(), EndOfRoom(place)));
}

constexpr char smallPlace[] = "PlaceBeforeItFilledTheScreen";

QRect PlaceOf(const QWidget& window) {
    return {window.pos(), window.size()};
}

// A screen may only have been off for a moment.
QRect BringBack(QWidget& window, const QRect& own) {
    const QScreen* screen = QGuiApplication::screenAt(own.center());
    if (screen && FreeRoom(*screen).contains(own)) {
        window.move(own.topLeft());
        window.resize(own.size());
    }
    MoveOntoScreen(window);
    return PlaceOf(window);
}

}  // namespace

void KeepInSight(const QWidget* mainWindow) {
    keptInSight = mainWindow;
}

void LeaveMainWindowInSight(QWidget& maximised) {
    if (!keptInSight || !maximised.isVisible() || maximised.isMinimized()) return;
    if (!maximised.isMaximized() && !maximised.isFullScreen()) return;
    const QRect before = maximised.normalGeometry(), small = maximised.property(smallPlace).toRect();
    const bool filled = HasTopOf(RoomBelow(maximised, keptInSight->frameGeometry().bottom()), before);
    maximised.showNormal();
    maximised.setProperty(smallPlace, filled ? QRect() : before);
    if (filled && small.isValid()) return maximised.setGeometry(small);
    FillScreenBelow(maximised, keptInSight);
}

void FillScreenBelow(QWidget& window, const QWidget* mainWindow) {
    const QRect place =
        mainWindow ? RoomBelow(window, mainWindow->frameGeometry().bottom()) : FreeRoom(*window.screen());
    // A window has no border until it has been shown, so the main window's border stands in for it.
    window.winId();
    QMargins edge = window.windowHandle()->frameMargins();
    if (edge.isNull() && mainWindow && mainWindow->windowHandle()) edge = mainWindow->windowHandle()->frameMargins();
    window.resize(place.marginsRemoved(edge).size());
    window.windowHandle()->setFramePosition(place.topLeft());
}

TRoomKeeper::TRoomKeeper(QWidget& mainWindow) : QObject(&mainWindow), mainWindow(mainWindow) {
    startTimer(1s);
}

void TRoomKeeper::timerEvent(QTimerEvent*) {
    const QScreen& screen = *mainWindow.screen();
    const TRoom now{mainWindow.frameGeometry(), FreeRoom(screen), screen.virtualGeometry()};
    if (!IsOn(screen)) {  // what becomes of the windows meanwhile is nobody's wish
        lastSeen = {};
        return;
    }
    // Then once more, when the window manager has done with moving the windows too.
    const bool changed = now != lastSeen || now != seenBefore;
    seenBefore = std::exchange(lastSeen, now);
    auto before = std::exchange(places, {});
    const QWidgetList windows = QApplication::topLevelWidgets();
    // A toolbar that gets other room may delete its menu, which is a window of this list too.
    for (const QPointer<QWidget>& window : QList<QPointer<QWidget>>(windows.begin(), windows.end())) {
        if (!window || window == &mainWindow || !window->isVisible() || window->windowType() == Qt::Popup) continue;
        if (window->windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus)) continue;  // a sign has a place of its own
        // Qt learns that a screen has moved away from a window only when the window moves. The widget itself would keep
        // the screen for when it is shown anew, even if that has gone by then.
        QWindow* native = window->windowHandle();
        if (QScreen* at = QGuiApplication::screenAt(window->geometry().center())) native->setScreen(at);
        TPlace& place = places[window] = before[window];
        if (window->isMinimized()) continue;  // some desktops bring up one that is moved
        // A frame that was opened while no monitor was on has got no size, nor ever had a place of its own.
        place.Fills = FillsScreenBelow(*window, mainWindow.frameGeometry().bottom()) || (changed && place.Fills) ||
                      (place.Own.isNull() && window->size().isEmpty());
        if (!changed) {
            if (place.Own.isNull() || place.Given != PlaceOf(*window)) place.Own = PlaceOf(*window);
        } else if (place.Fills) {
            QScreen* own = QGuiApplication::screenAt(place.Own.center());
            if (own && !place.Own.isNull()) native->setScreen(own);
            FillScreenBelow(*window, &mainWindow);
            place.Given = PlaceOf(*window);
        } else {
            place.Given = BringBack(*window, place.Own);
        }
    }
}

TEndAboveList::TEndAboveList(QWidget& window) : QObject(&window), window(window) {
    settled.setSingleShot(true);
    settled.setInterval(100ms);  // the window manager moves and sizes in steps
    connect(&settled, &QTimer::timeout, this, &TEndAboveList::Fit);
    window.installEventFilter(this);
    if (lowerList) lowerList->installEventFilter(this);
}

void TEndAboveList::SetList(QWidget* list) {
    lowerList = list;
}

bool TEndAboveList::eventFilter(QObject* object, QEvent* e) {
    switch (e->type()) {
        case QEvent::Hide:
            if (object == &window && !e->spontaneous()) {  // its place is stored without the cut
                settled.stop();
                SetCut(0);
                break;
            }
            [[fallthrough]];
        case QEvent::Show:
        case QEvent::Move:
        case QEvent::Resize:
        case QEvent::WindowStateChange: settled.start(); break;
        default: break;
    }
    return false;
}

void TEndAboveList::Fit() {
    if (!window.isVisible() || window.isMinimized()) return;
    // Until the window manager has answered a move, Qt may take the border's corner for the window's own, and resizing
    // would put the title bar over the main window.
    if (window.windowHandle()->position() != window.geometry().topLeft()) return settled.start();
    if (std::exchange(isFitting, false))
        fitted = window.geometry();
    else if (window.geometry() != fitted)
        cut = 0;
    const int end = EndOfRoom(window.frameGeometry());
    if (end < window.frameGeometry().bottom() && (window.isMaximized() || window.isFullScreen()))
        return LeaveMainWindowInSight(window);  // and the rest when it has settled
    const int whole = window.frameGeometry().bottom() + cut;
    SetCut(std::clamp(whole + 1 - end, 0, std::max(0, window.height() + cut - window.minimumSizeHint().height())));
}

void TEndAboveList::SetCut(int height) {
    if (height == cut) return;
    window.resize(window.width(), window.height() + cut - height);
    cut = height;
    isFitting = true;
}
