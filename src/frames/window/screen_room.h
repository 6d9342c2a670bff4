// How windows share the screen: the main window above them, and at its lower edge the list of alarms, which may lie
// over a frame, but not over the lines by which somebody looks for the alarm's cause.
#pragma once

#include <array>
#include <map>

#include <QObject>
#include <QRect>
#include <QTimer>

class QWidget;

// From now on a frame that is maximised fills only the screen below this window, which holds the only sign of a lost
// link. Maximised once more, the frame returns to its old place.
void KeepInSight(const QWidget* mainWindow);
void LeaveMainWindowInSight(QWidget& maximised);

void FillScreenBelow(QWidget& window, const QWidget* mainWindow);

// When the main window or a screen has changed or gone, what filled the screen below the main window does so again, and
// no other window stays where nobody can see it.
class TRoomKeeper final : public QObject {
public:
    explicit TRoomKeeper(QWidget& mainWindow);

protected:
    void timerEvent(QTimerEvent*) override;

private:
    using TRoom = std::array<QRect, 3>;  // of the main window, free on its screen, and of all screens
    struct TPlace {
        bool Fills = false;  // the screen below the main window
        QRect Own, Given;    // where somebody has put it, and where it had to go meanwhile
    };

    QWidget& mainWindow;
    TRoom lastSeen, seenBefore;
    std::map<const QWidget*, TPlace> places;
};

// Ends the window that owns it above the list, as long as that is shown at the lower edge and stays on top. What is cut
// off comes back afterwards.
class TEndAboveList final : public QObject {
public:
    explicit TEndAboveList(QWidget& window);
    static void SetList(QWidget* list);

    bool eventFilter(QObject* object, QEvent* e) override;

private:
    void Fit();
    void SetCut(int height);

    QWidget& window;
    QTimer settled;
    int cut = 0;
    bool isFitting = false;
    QRect fitted;  // where the window lay after the cut; elsewhere, somebody has moved it
};
