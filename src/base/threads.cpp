#include "base/threads.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QThread>
#include <QTimer>

namespace {

bool InWindowThread() {
    return QCoreApplication::instance() && QThread::currentThread() == QCoreApplication::instance()->thread();
}

}  // namespace

void WaitForThreadEnd(QThread& thread) {
    if (InWindowThread()) {
        QEventLoop loop;
        QObject::connect(&thread, &QThread::finished, &loop, &QEventLoop::quit);
        if (thread.isRunning()) loop.exec(QEventLoop::ExcludeUserInputEvents);
    }
    thread.wait();
}

void SleepWithMessages(int ms) {
    if (!InWindowThread()) {
        QThread::msleep(ulong(ms));
        return;
    }
    QEventLoop loop;
    QTimer::singleShot(ms, Qt::PreciseTimer, &loop, &QEventLoop::quit);
    loop.exec(QEventLoop::ExcludeUserInputEvents);
}
