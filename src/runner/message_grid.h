// The alarm list itself: every message in the colours of its level, those that stand in bold, acknowledged ones in
// italics. Unacknowledged ones can blink.
#pragma once

#include <chrono>

#include <QTimer>

#include "grid/view/tab_list_grid.h"
#include "runner/message_log.h"

class TMessGrid final : public TTabListGrid {
public:
    explicit TMessGrid(quint8 showMask);

    TMessageLog MessList;

    void ShowMessages();  // after the log has changed; the same message stays current
    void GotoMessage(int i);
    void ShareWidth();
    void ReturnWidth();  // gives the columns the widths that the user gave them, to be stored
    void SetBlink(bool on);
    void SetBlinkInterval(std::chrono::milliseconds interval) { blinkTimer.setInterval(interval); }

protected:
    void resizeEvent(QResizeEvent* e) override;
    void showEvent(QShowEvent* e) override;

private:
    void Look(const TMessInfo& m, bool selected, TCellLook& look) const;

    QTimer blinkTimer;
    bool blinkPhase = false;
    std::map<TColumnData*, int> lent;  // by how much a column is wider than the user has made it
};
