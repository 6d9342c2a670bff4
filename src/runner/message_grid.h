// The alarm list itself: every message in the colours of its level, those that stand in bold, acknowledged ones in
// italics. Unacknowledged ones can blink.
#pragma once

#include <chrono>

#include <QTimer>

#include "base/ticks.h"
#include "grid/view/tab_list_grid.h"
#include "runner/message_log.h"

class TMessGrid final : public TTabListGrid {
public:
    explicit TMessGrid(quint8 showMask);

    TMessageLog MessList;

    void ShowMessages();  // after the log has changed; the same message stays current
    void GotoMessage(int i);
    bool IsCurrentRead() const { return sinceCurrent.Elapsed() >= timeToRead; }  // it did not come by itself just now
    void Expected() { sinceCurrent.StartAt(timeToRead / 2); }  // by whoever has answered the one before
    void ShareWidth();
    void ReturnWidth();  // gives the columns the widths that the user gave them, to be stored
    void SetBlink(bool on);
    void SetBlinkInterval(std::chrono::milliseconds interval) { blinkTimer.setInterval(interval); }

protected:
    void resizeEvent(QResizeEvent* e) override;
    void showEvent(QShowEvent* e) override;

private:
    void Look(const TMessInfo& m, bool selected, TCellLook& look) const;
    void NoteCurrent();  // after it may have become another one by itself

    QTimer blinkTimer;
    bool blinkPhase = false;
    static constexpr int timeToRead = 50;  // ticks
    std::weak_ptr<TMessInfo> current;
    TTickTimer sinceCurrent;
    std::map<TColumnData*, int> lent;  // by how much a column is wider than the user has made it
};
