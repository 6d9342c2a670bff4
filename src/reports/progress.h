// Long work on a report runs in the window thread, in slices. Between them events are served, so that alarms are listed
// and sounded, and after a moment a window tells how far the work is and offers to cancel it. It is not modal: the work
// may take minutes, in which the plant must be worked.
#pragma once

#include <memory>

#include <QElapsedTimer>

class TReportProgressWindow;

enum TReportPhase : quint8 { rpQuery, rpFilling, rpPaging, rpPrinting, rpWriting };

class TReportProgress {
public:
    // With an owner, the work is cancelled as soon as that is gone.
    explicit TReportProgress(bool isShown = true, const std::shared_ptr<bool>& owner = {});
    ~TReportProgress();
    TReportProgress(const TReportProgress&) = delete;

    static bool IsRunning();   // any work on any report
    static bool MustWait();    // the same, and tells the operator to wait: two at once would hold each other up
    static void CancelWork();  // which then ends at its next step, not before this returns

    // These throw EAbort when the operator has cancelled, the owner is gone or the program ends.
    void Step(TReportPhase phase, qint64 done, qint64 total = 0);  // cheap inside a slice; total 0: not known
    void Wait(TReportPhase phase);                                 // serves events now
    void Check() const;

    template <class F, class... A>
    void Call(const F& handler, A&&... arguments) const {  // one of the owner's, which may be missing
        Check();
        if (handler) handler(std::forward<A>(arguments)...);
    }

private:
    void ServeEvents(TReportPhase phase, qint64 done, qint64 total);
    void ShowState(TReportPhase phase, qint64 done, qint64 total);

    static TReportProgress* running;

    TReportProgress* const outer;  // that was running already
    const bool isShown, hasOwner;
    const std::weak_ptr<bool> owner;
    QElapsedTimer sinceStart, slice;
    std::unique_ptr<TReportProgressWindow> window;
    bool isCancelled = false;
};
