// The number of alarms that stand, always to be seen in the corner of the screen. It blinks while one of them waits for
// an answer; a double click opens the list.
#pragma once

#include <functional>

#include <QLabel>
#include <QTimer>

class TMessCount final : public QLabel {
public:
    // The counter begins this far from the right edge of the screen, which leaves the strip's title buttons free.
    static constexpr int CornerWidth = 200;

    TMessCount();

    void SetCount(int n);
    void SetBlinking(bool on);
    void SetBlinkInterval(std::chrono::milliseconds interval) { blinkTimer.setInterval(interval); }
    std::function<void()> OnDblClick;

protected:
    void changeEvent(QEvent* e) override;
    void mousePressEvent(QMouseEvent* e) override;
    void mouseMoveEvent(QMouseEvent* e) override;
    void mouseDoubleClickEvent(QMouseEvent* e) override;

private:
    void ShowPhase();

    int count = 0;
    QTimer blinkTimer;
    bool blinkPhase = false;
    QPoint grip;  // where the mouse holds the window
};
