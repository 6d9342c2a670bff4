#include "widgets/dialogs_on_top.h"

#include <QApplication>
#include <QWidget>

#include "widgets/placement.h"

namespace {

constexpr char letThrough[] = "letThroughDialogs", onTopWhileActive[] = "onTopWhileActive";

std::vector<QWidget*> WindowsLetThrough() {
    std::vector<QWidget*> windows;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->property(letThrough).toBool() && window->windowHandle()) windows.push_back(window);
    return windows;
}

// A window manager does not raise a dialog above other windows that stay on top when the dialog's parent is none of
// them. So those that lie over the dialog step back. One that takes no keyboard is a mere sign.
void Uncover(const QWidget& window) {
    for (QWidget* other : WindowsLetThrough())
        if (other != &window && other->isVisible() && !other->windowFlags().testFlag(Qt::WindowDoesNotAcceptFocus) &&
            other->frameGeometry().intersects(window.frameGeometry()))
            other->lower();
}

}  // namespace

TDialogsOnTop::TDialogsOnTop(QWidget* mainWindow) : QObject(mainWindow), mainWindow(*mainWindow) {
    qApp->installEventFilter(this);
}

void TDialogsOnTop::LetThrough(QWidget& window) {
    window.setProperty(letThrough, true);
}

void TDialogsOnTop::OnTopWhileActive(QWidget& window) {
    window.setProperty(onTopWhileActive, true);
}

bool TDialogsOnTop::eventFilter(QObject* object, QEvent* e) {
    const QEvent::Type type = e->type();
    const bool isShown = type == QEvent::Show && !e->spontaneous(), isActivated = type == QEvent::WindowActivate;
    if (!isShown && !isActivated && type != QEvent::WindowDeactivate && type != QEvent::MouseButtonPress) return false;
    if (!object->isWidgetType()) return false;
    auto& widget = static_cast<QWidget&>(*object);
    const QWidget& window = *widget.window();
    QWindow* const handle = window.windowHandle();
    if (!handle || (&widget != &window && type != QEvent::MouseButtonPress)) return false;

    const bool isRead = window.property(onTopWhileActive).toBool();
    if (isRead && type != QEvent::MouseButtonPress) handle->setFlag(Qt::WindowStaysOnTopHint, isShown || isActivated);
    if (isShown && window.property(letThrough).toBool()) handle->setTransientParent(Uppermost());
    if (isShown && window.isModal()) Opened(*handle);
    if (isActivated) PassKeyboard(*handle);
    if ((isRead || window.isModal()) && (isActivated || type == QEvent::MouseButtonPress)) Uncover(window);
    return false;
}

// Qt passes the keyboard from a blocked window to the dialog only when that blocks all others too.
void TDialogsOnTop::PassKeyboard(const QWindow& activated) {
    for (const QPointer<QWindow>& dialog : dialogs)
        if (dialog && activated.isAncestorOf(dialog, QWindow::IncludeTransients)) dialog->requestActivate();
}

// Qt lets a window through a dialog that is its transient parent. So the windows that must answer hang on the uppermost
// dialog, and one that was opened from them on what they hung on before: a ring of parents would never end.
void TDialogsOnTop::Opened(QWindow& dialog) {
    dialog.setFlag(Qt::WindowStaysOnTopHint);
    Closed(&dialog);
    const std::vector<QWidget*> letThroughNow = WindowsLetThrough();
    for (const QWidget* window : letThroughNow) {
        if (window->windowHandle()->isAncestorOf(&dialog, QWindow::IncludeTransients))
            dialog.setTransientParent(Uppermost());
        window->windowHandle()->setTransientParent(&dialog);
    }
    // Without a parent, the dialog would lie above these windows even when somebody raises them.
    if (!letThroughNow.empty() && !dialog.transientParent()) dialog.setTransientParent(mainWindow.windowHandle());
    dialogs.emplace_back(&dialog);
    dialog.disconnect(this);
    connect(&dialog, &QWindow::visibleChanged, this, [this, &dialog](bool isVisible) {
        if (isVisible) return;
        Closed(&dialog);
        // Xfce would pass the keyboard to the alarm list. The main window's own dialogs may have come over any frame.
        QWindow* below = dialog.transientParent();
        if (below == mainWindow.windowHandle()) below = Uppermost();
        if (below && QGuiApplication::focusWindow() == &dialog) below->requestActivate();
    });
}

// Qt counts the dialog out only afterwards, and then finds the windows that must answer on the one below.
void TDialogsOnTop::Closed(const QWindow* dialog) {
    std::erase_if(dialogs, [dialog](const QPointer<QWindow>& open) { return !open || open == dialog; });
    for (const QWidget* window : WindowsLetThrough()) window->windowHandle()->setTransientParent(Uppermost());
}
