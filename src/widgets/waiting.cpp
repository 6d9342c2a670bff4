#include "widgets/waiting.h"

#include <QDeadlineTimer>
#include <QEventLoop>
#include <QTimer>

#include "widgets/look.h"

using namespace std::chrono_literals;

// The thread may outlive every object of this one, so it is watched and tells nobody.
TWaitEnd WaitInEvents(const std::function<bool()>& isReady, std::chrono::milliseconds limit) {
    const QDeadlineTimer end(limit);
    QEventLoop waiting;
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, &waiting, [&] {
        if (isReady() || end.hasExpired()) waiting.quit();
    });
    watch.start(2ms);
    const TShownCursor cursor(Qt::WaitCursor);
    waiting.exec(QEventLoop::ExcludeUserInputEvents);
    return isReady() ? weReady : end.hasExpired() ? weTimeIsUp : weProgramEnds;
}
