// How a server begins and ends.
#include <csignal>

#include "base/file_lock.h"
#include "support/served_plant.h"

namespace {

TEST(Serve, WhoeverTakesThePortOverTakesThePlantAndOutlivesItsTerminal) {
    const QTemporaryDir folder;
    const int port = FreePlantPort();
    // The former server writes its last files, which takes longer than one waits for a lock.
    std::optional<TSocket> search = OpenUdp({INADDR_ANY, quint16(port + 1)});
    std::optional<TFileLock> files(folder.filePath(u"Motor.lock"_s));
    QFile text(folder.filePath(u"Motor.plant"_s));
    ASSERT_TRUE(text.open(QIODevice::WriteOnly) && text.write("controller K1 upper\n") > 0);
    text.close();

    QProcess server;
    server.setProcessChannelMode(QProcess::MergedChannels);
    server.setChildProcessModifier([] { std::signal(SIGHUP, SIG_IGN); });  // as nohup does
    server.start(ProgramPath(u"plant"_s), {u"serve"_s, text.fileName(), u"--port"_s, QString::number(port)});
    EXPECT_FALSE(server.waitForReadyRead(4000)) << server.readAll().toStdString();
    files.reset();
    search.reset();
    QString said;
    EXPECT_TRUE(Until([&] { return (said += QString::fromUtf8(server.readAll())).contains(u"is served"); }));
    EXPECT_FALSE(said.contains(u"уже ведёт другой сервер")) << said.toStdString();

    ::kill(pid_t(server.processId()), SIGHUP);
    EXPECT_FALSE(server.waitForFinished(500));
    server.terminate();
    EXPECT_TRUE(server.waitForFinished(20'000));
    EXPECT_EQ(server.exitCode(), 0);
}

}  // namespace
