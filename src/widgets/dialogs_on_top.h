// Some windows stay on top: the list of alarms, the designer's tools. A dialog below them could be neither read nor
// uncovered, since it blocks them, so every dialog opens above them, and comes back by a click. And what must answer at
// any moment, like the tick that ends a siren, is let through under every dialog, while all else waits for the dialog's
// end.
#pragma once

#include <vector>

#include <QObject>
#include <QPointer>
#include <QWindow>

class TDialogsOnTop final : public QObject {
public:
    explicit TDialogsOnTop(QWidget* mainWindow);  // one for a program

    static void LetThrough(QWidget& window);  // also its own dialogs and menus
    // For a window that is no dialog but is read to its foot, like a preview: it lies above while it is worked with.
    static void OnTopWhileActive(QWidget& window);

    bool eventFilter(QObject* object, QEvent* e) override;

private:
    void Opened(QWindow& dialog);
    void Closed(const QWindow* dialog);
    void PassKeyboard(const QWindow& activated);
    QWindow* Uppermost() const { return dialogs.empty() ? nullptr : dialogs.back().data(); }

    QWidget& mainWindow;
    std::vector<QPointer<QWindow>> dialogs;  // that are open; the last one blocks the others
};
