// For a window whose place is stored in a frame file. The desk and the window manager push and cut such a window, and
// none of that may change the file: only what the engineer does after the window has stood is told.
#pragma once

#include <functional>
#include <optional>

#include <QTimer>
#include <QWidget>

class TWindowStand : public QObject {
public:
    // follow gets the bounds to store whenever the window has come to rest, also when they are the old ones.
    TWindowStand(QWidget& window, std::function<void(const QRect&)> follow);

    void Placed(const QRect& storedBounds);  // the window has just been moved and sized to stand for these
    void Commit();                           // a window that was moved a moment before the save is saved there
    bool HasStood() const { return corner.has_value(); }

protected:
    bool eventFilter(QObject* watched, QEvent* e) override;

private:
    void Follow();

    QWidget& window;
    const std::function<void(const QRect&)> follow;
    QRect stored;
    QPoint asked;                  // for the outer corner
    QSize size;                    // inside the border
    std::optional<QPoint> corner;  // inside the border, once the window manager has had its say
    QTimer quiet;                  // runs from the window's last move, resize or change of state
};
