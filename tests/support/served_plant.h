// A plant that a process of its own serves, on ports that nobody has, and how a test waits for what comes of it.
#pragma once

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include "exchange/data_cache.h"
#include "support/free_port.h"
#include "support/paths.h"

class TServedPlant {
public:
    explicit TServedPlant(const QByteArray& text, const QString& fileName = u"Motor.plant"_s,
                          const QStringList& options = {}) {
        QFile file(Folder.filePath(fileName));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(text) > 0);
        file.close();
        Server.start(ProgramPath(u"plant"_s),
                     QStringList{u"serve"_s, file.fileName(), u"--port"_s, QString::number(port)} + options);
        EXPECT_TRUE(Server.waitForReadyRead(20'000));
    }
    ~TServedPlant() {
        Server.kill();
        Server.waitForFinished();
    }
    TClientOptions Client() const { return {.Project = u"motor"_s, .BasePort = port, .SearchAddress = u"127.0.0.1"_s}; }

    QTemporaryDir Folder;
    QProcess Server;

private:
    const int port = FreePlantPort();
};

template <class Fn>
bool Until(Fn&& done) {
    QElapsedTimer time;
    time.start();
    while (time.elapsed() < 20'000) {
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
        if (done()) return true;
    }
    return false;
}
