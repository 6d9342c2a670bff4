// The window of the alarm list. Once a second it takes the new messages from the connection, starts their sounds and
// tells the counter; the operator acknowledges here.
#pragma once

#include <functional>
#include <optional>

#include <QWidget>

#include "runner/message_counter.h"
#include "runner/message_grid.h"

class TMessViewer final : public QWidget {
public:
    using TTakeMessage = std::function<std::optional<TMessInfo>()>;  // the oldest new one

    TMessViewer(TMessCount& counter, TTakeMessage takeMessage);
    ~TMessViewer() override;

    TMessGrid* const Grid;
    QTimer RefreshTimer;

    void PopupViewer();
    void Refresh();
    // After a new connection: ends the active messages of sources that the project lacks, which nothing else would end.
    void EndOrphans(const std::function<bool(const TMessInfo&)>& hasSource, TDateTime time);
    void AcknowledgeCurrent();    // but no message that nobody has had time to read
    void AcknowledgeNoActuals();  // acknowledges all messages that have ended
    void EditSettings();

protected:
    void hideEvent(QHideEvent* e) override;
    void moveEvent(QMoveEvent* e) override;

private:
    bool ProcessNewMessages(TMessageLog::TMessPtr& newest);  // True when there were any; the last that joined the list
    bool Cleanup();                                          // True when some are gone
    void PlaySound(const TMessageLog::TMessPtr& message);
    void Acknowledge(int i);
    void ComeForward();
    void ComeByItself();
    void ApplySettings();
    void Settle();
    void LoadPlace();

    TMessCount& counter;
    QWidget *tick, *tickAll;  // the buttons that answer
    const TTakeMessage takeMessage;
    QTimer settled;                // ends when the window has stood still for a moment
    QTimer awaitsMonitor;          // since an alarm came while no monitor was on
    std::optional<QRect> fixedAt;  // where the window first stood still after it was shown
};
