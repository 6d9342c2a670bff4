// Ports on real terminals, sockets, memory and files, with socat and libmodbus at the far end.
#include "ports/real_lines.h"

#include <asm/termbits.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/serial.h>
#include <modbus/modbus.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include <QDeadlineTimer>
#include <QFile>
#include <QProcess>

#include "base/disk_file.h"
#include "base/scoped.h"
#include "blocks/cement/laboratory/spectrometer.h"
#include "blocks/logic/speed_meter.h"
#include "ports/file_port.h"
#include "ports/ipx_port.h"
#include "ports/memory_port.h"
#include "ports/modbus_request.h"
#include "ports/null_modem.h"
#include "ports/port_settings.h"
#include "ports/port_simulator.h"
#include "ports/port_users.h"
#include "ports/serial_port.h"
#include "ports/tcp_port.h"
#include "ports/udp_port.h"
#include "support/hex.h"

namespace {

class TSocat {
public:
    TSocat(const QString& one, const QString& other) {
        process.start(u"socat"_s, {one, other});
        EXPECT_TRUE(process.waitForStarted());
    }
    ~TSocat() {
        process.terminate();
        process.waitForFinished();
    }

private:
    QProcess process;
};

const QString echoTest = u"\n    Test : PFBEchoTest\n      >Port = A.Port"_s;

// The clock stands while packets are under way, so a slow machine makes no error.
void ExpectEchoes(TLinePlant& plant, int ticksToSync = 500) {
    auto& port = plant.Block<TFBPort>(u"Port"_s);
    auto& test = plant.Block<TFBEchoTest>(u"Test"_s);
    ASSERT_TRUE(plant.Until([&] { return port.Connected == psConnected; }, 10));
    const quint32 before = test.Count;
    plant.Step(ticksToSync);
    EXPECT_TRUE(plant.Until([&] { return test.Count >= before + 30; }));
    EXPECT_EQ(test.Errors + test.ErrorsAll, 0u);
}

QByteArray Heard(TLinePlant& plant, TFBPort& port, int count) {
    QByteArray bytes;
    plant.Until([&] { return (bytes += port.Read(count - int(bytes.size()))).size() == count; });
    return bytes;
}

QByteArray Heard(TLinePlant& plant, const TSocket& socket, int count) {
    QByteArray bytes(count, 0);
    plant.Until([&] { return recv(socket.Fd(), bytes.data(), size_t(count), MSG_PEEK) == count; });
    recv(socket.Fd(), bytes.data(), size_t(count), 0);
    return bytes;
}

void Say(const TSocket& socket, QByteArrayView bytes) {
    EXPECT_EQ(send(socket.Fd(), bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL), bytes.size());
}

TSocket Accepted(TLinePlant& plant, const TSocket& listener, int ticks) {
    std::optional<std::pair<TSocket, TNetAddress>> peer;
    EXPECT_TRUE(plant.Until([&] { return (peer = AcceptTcp(listener)).has_value(); }, ticks));
    return peer ? std::move(peer->first) : TSocket();
}

}  // namespace

TEST_F(RealLines, SpeedMeterCountsTheEchoesOfItsPeriod) {
    const TSocat peer(Pty(terminal), u"PIPE"_s);
    TLinePlant plant(
        uR"(
    Port : PComPort
      .COMPort = 5
    Meter : 14/10
      >Port = A.Port
      .ObsPeriod = 100)"_s);
    auto& meter = plant.Block<TSpeedMeter>(u"Meter"_s);
    ASSERT_TRUE(plant.Until([&] { return meter.Speed == 20; }));
    EXPECT_EQ(meter.Errors, 0);
    ASSERT_TRUE(plant.Until([&] { return meter.SpeedRes != 0; }, 100));
    EXPECT_EQ(meter.SpeedRes, 21);
}

TEST_F(RealLines, SerialPortEchoesAndReturnsAfterItsAdapterWasPulled) {
    TLinePlant plant(u"\n    Port : PComPort\n      .COMPort = 5\n    Rival : PComPort\n      .COMPort = 5"_s +
                     echoTest);
    auto &port = plant.Block<TCOMPort>(u"Port"_s), &rival = plant.Block<TCOMPort>(u"Rival"_s);
    for (int round = 0; round < 2; ++round) {
        {
            const TSocat echo(Pty(terminal), u"PIPE"_s);
            ExpectEchoes(plant);
            EXPECT_FALSE(rival.EnsureConnected());
            port.Speed = 250000 + round;
            port.Open();
            EXPECT_EQ(port.Connected, psConnected);
        }
        EXPECT_TRUE(plant.Until([&] { return port.Connected == psTimeout; }));
    }
}

TEST_F(RealLines, SerialPortTellsOnceWhyItDoesNotOpen) {
    TLinePlant plant(u"\n    Port : PComPort\n      .COMPort = 5\n    Echo : PFBEcho\n      >Port = A.Port"_s);
    QStringList log;
    const TLogScope logging([&log](const QString& line, quint8) { log << line; });
    for (const bool again : {false, true}) {
        for (int i = 0; i < 5; ++i) plant.Step();
        ASSERT_EQ(log.size(), 1 + again);
        EXPECT_TRUE(log.last().endsWith(terminal + u": "_s + qt_error_string(ENOENT))) << log.last().toStdString();
        const TSocat cable(Pty(terminal), Pty(folder.filePath(u"far"_s)));
        EXPECT_TRUE(plant.Until([&] { return plant.Block<TFBPort>(u"Port"_s).Connected == psConnected; }));
    }
}

TEST_F(RealLines, SerialPortThatNobodyReadsTakesLessAndNeverWaits) {
    const TSocat deaf(Pty(terminal), Pty(folder.filePath(u"far"_s)));
    TLinePlant plant(u"\n    Port : PCom1Port\n      .COMPort = 5"_s);
    auto& port = plant.Block<TCOMPort>(u"Port"_s);
    ASSERT_TRUE(plant.Until([&] { return port.EnsureConnected(); }));
    EXPECT_TRUE(plant.Until([&] { return port.Write(QByteArray(4000, 'x')) == 0; }));
    EXPECT_EQ(port.Connected, psConnected);
    port.Speed = 0;
    port.Open();
    EXPECT_EQ(port.Connected, psTimeout);

    port.Speed = 9600;
    plant.Project.SimulateOnSU = false;  // now the line is the controller's
    EXPECT_FALSE(port.EnsureConnected());
    EXPECT_EQ(port.Connected, psClosed);
}

TEST(SerialLine, TakesItsSettingsFromTheControlText) {
    TCOMPort port;
    port.Speed = 14400, port.Format = u"7E2"_s, port.InitStr = u",xon=on dtr=off"_s;
    EXPECT_EQ(port.ControlText(), u"Baud=14400 Parity=E Data=7 Stop=2,xon=on dtr=off"_s);
    termios2 line{};
    TLineWires wires;
    ASSERT_TRUE(ApplyControlText(line, port.ControlText(), wires));
    EXPECT_EQ(line.c_cflag, tcflag_t(BOTHER | CS7 | PARENB | CSTOPB | CREAD | CLOCAL));
    EXPECT_EQ(line.c_ospeed, 14400u);
    EXPECT_TRUE(line.c_iflag & IXON);
    EXPECT_EQ(wires.Lowered, TIOCM_DTR);
    for (const QString& wrong : {u"Baud=0"_s, u"Data=9"_s, u"Parity=X"_s, u"fast=on"_s})
        EXPECT_FALSE(ApplyControlText(line, wrong, wires));
    port.Format = u"8N"_s;
    EXPECT_THROW(port.ControlText(), ERangeError);
}

TEST(SerialLine, ShakesHandsByDsrAndDtr) {
    // A pseudo-terminal carries the bytes, but has no wires.
    struct TWiredLine : TSerialLine {
        bool IsDsrUp() const override { return Dsr; }
        void SetWires(int wires, bool up) override { Dtr = wires & TIOCM_DTR ? up : Dtr; }
        bool AskRs485Driver(unsigned long request, serial_rs485& mode) override {
            (request == TIOCGRS485 ? mode.flags : Rs485) = request == TIOCGRS485 ? Rs485 : mode.flags;
            return true;
        }
        bool Dsr = false, Dtr = false;
        quint32 Rs485 = SER_RS485_RTS_AFTER_SEND;
    } line;
    const TSocket peer(posix_openpt(O_RDWR | O_NOCTTY));
    ASSERT_EQ(unlockpt(peer.Fd()), 0);
    const char* name = ptsname(peer.Fd());
    const TSocket queue(open(name, O_RDONLY | O_NOCTTY));
    const auto arrive = [&](int count) {
        ASSERT_EQ(write(peer.Fd(), QByteArray(count, 'x').data(), size_t(count)), count);
        const QDeadlineTimer limit(60'000);
        for (int unread = 0; unread < count && !limit.hasExpired(); std::this_thread::yield())
            ioctl(queue.Fd(), FIONREAD, &unread);
    };
    ASSERT_TRUE(line.Open(QString::fromLatin1(name), u"Baud=9600 odsr=on idsr=on dtr=hs rts=tg"_s));
    EXPECT_TRUE(line.Dtr);
    EXPECT_EQ(line.Rs485, quint32(SER_RS485_ENABLED | SER_RS485_RTS_ON_SEND));
    EXPECT_EQ(line.Write("order"), 0);
    arrive(5);
    EXPECT_EQ(line.Read(2), QByteArray());
    line.Dsr = true;
    EXPECT_EQ(line.Read(9), QByteArray());
    EXPECT_EQ(line.Write("order"), 5);

    arrive(1000);
    for (const auto& [taken, dtr] : {std::pair{100, false}, {400, false}, {400, true}}) {
        EXPECT_EQ(line.Read(taken).value().size(), taken);
        EXPECT_EQ(line.Dtr, dtr);
    }
    line.Close();
    EXPECT_EQ(line.Rs485, quint32(SER_RS485_RTS_AFTER_SEND));
    TSerialLine bare;
    ASSERT_TRUE(bare.Open(QString::fromLatin1(name), u"Baud=9600 odsr=on rts=tg"_s));
    EXPECT_TRUE(bare.Trouble().contains(u"rts=tg"));
    EXPECT_EQ(bare.Write("order"), 5);
}

// The plant's own server needs them again as soon as it restarts.
TEST_F(RealLines, ATrialOpensNoPort) {
    for (const QString& type : {u"PComPort"_s, u"PTesselPort"_s, u"PTCPPort"_s, u"PUDPPort"_s}) {
        TLinePlant plant(u"\n    Port : "_s + type);
        plant.Project.IsTrial = true;
        auto& port = plant.Block<TFBPort>(u"Port"_s);
        port.EnsureConnected();
        EXPECT_EQ(port.Connected, psClosed) << type.toStdString();
    }
}

TEST_F(RealLines, TcpClientEchoesAndNoticesThatItsPeerHasEnded) {
    TLinePlant plant(
        Format(u"\n    Port : PTCPPort\n      .IPAddr = \"%s %s\"\n      .ConPause = 10", Host(1), Host(2)) + echoTest);
    {
        const TSocat echo(Format(u"TCP4-LISTEN:21090,bind=%s,range=%s/32,reuseaddr", Host(1), Host(2)), u"PIPE"_s);
        ExpectEchoes(plant);
    }
    EXPECT_TRUE(plant.Until([&] { return plant.Block<TFBPort>(u"Port"_s).Connected == psClosed; }));
}

TEST_F(RealLines, TcpClientFindsANameAndKeepsThePauseBetweenAttempts) {
    const TSocket listener = ListenTcp({LoopbackIp});
    TLinePlant plant(
        Format(u"\n    Port : PTCPPort\n      .IPAddr = \"localhost\"\n      .COMPort = %d", LocalPort(listener)));
    auto& port = plant.Block<TFBPort>(u"Port"_s);
    ASSERT_TRUE(plant.Until([&] { return port.EnsureConnected(); }));
    Accepted(plant, listener, 0).Close();
    ASSERT_TRUE(plant.Until([&] { return port.Read(1).isEmpty() && port.Connected == psClosed; }));
    for (const auto& [ticks, state] : {std::pair{999, psClosed}, {1, psConnecting}}) {
        plant.Step(ticks);
        port.EnsureConnected();
        EXPECT_EQ(port.Connected, state);
    }

    // The next peer takes nothing, as one does whose cable was pulled.
    ASSERT_TRUE(plant.Until([&] { return port.EnsureConnected(); }));
    const TSocket stuck = Accepted(plant, listener, 0);
    EXPECT_TRUE(plant.Until([&] { return port.Write(QByteArray(65536, 'x')) == 0 && port.Connected == psClosed; }));
}

TEST_F(RealLines, SpectrometerStandsAFloodAndDropsTheReportOfALostLink) {
    const TSocket listener = ListenTcp({LoopbackIp});
    TLinePlant plant(
        Format(uR"(
    Port : PTCPPort
      .IPAddr = "127.0.0.1"
      .COMPort = %d
      .ConPause = 10
    Log : PCrossPort
    Copy : PCrossPort
    Oxides : PFBUniVector
      @elements Float "CaO,SiO2"
    X : PFBLabX
      >LabX = A.Port
      >Log = A.Log
      >Copy = A.Copy
      >Data = A.Oxides)",
               LocalPort(listener)));
    auto& lab = plant.Block<TFBLabX>(u"X"_s);
    const TFarEnd& log = plant.Block<TCrossPort>(u"Log"_s).FarEnd.emplace();
    const TFarEnd& copy = plant.Block<TCrossPort>(u"Copy"_s).FarEnd.emplace();
    const QByteArray rule = "*****************\r\n";
    const auto head = [&](const QByteArray& sample) {
        return "ANALYSIS REPORT\r\nCalibration title: Raw\r\nSample: " + sample + "\r\n" + rule;
    };

    TSocket instrument = Accepted(plant, listener, 10);
    Say(instrument, QByteArray(10000, 'x') + "\r\n" + head("First") + "Ca = 40 % CaO\r\nSi = 1");
    ASSERT_TRUE(plant.Until([&] { return lab.Data->At<float>(1) == 40; }));
    EXPECT_EQ(std::ranges::count(log.Sent, QByteArray("ERROR!!! Record truncated!!!!\r\n")), 1);
    for (const QByteArray& ofOneCycle : copy.Sent) EXPECT_LE(ofOneCycle.size(), 4096);

    instrument.Close();
    ASSERT_TRUE(plant.Until([&] { return lab.Status == TFBLabX::awaitsAnything; }));
    EXPECT_EQ(lab.Data->At<float>(1), -1);
    instrument = Accepted(plant, listener, 10);
    Say(instrument, head("Second") + "Si = 14 % SiO2\r\n" + rule);
    ASSERT_TRUE(plant.Until([&] { return bool(lab.OnAnalysArrived); }));
    EXPECT_EQ(lab.Result.Sample, u"Second");
    EXPECT_EQ(lab.Data->At<float>(2), 14);
}

TEST_F(RealLines, SpectrometerOnASerialLineOutlivesAPulledAdapter) {
    TLinePlant plant(
        uR"(
    Port : PComPort
      .COMPort = 5
    Oxides : PFBUniVector
      @elements Float "CaO,SiO2"
    X : PFBLabX
      >LabX = A.Port
      >Data = A.Oxides)"_s);
    auto& lab = plant.Block<TFBLabX>(u"X"_s);
    const QString rule = u"*****************\r\n"_s;
    for (const QString& sample : {u"ВБ-1"_s, u"ГБ-2"_s}) {
        {
            const TSocat cable(Pty(terminal), Pty(folder.filePath(u"far"_s)));
            QFile instrument(folder.filePath(u"far"_s));
            ASSERT_TRUE(plant.Until([&] { return lab.LabX->Connected == psConnected && instrument.exists(); }, 10));
            ASSERT_TRUE(instrument.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
            const QString head = u"ANALYSIS REPORT\r\nCalibration title: Raw\r\nSample: "_s + sample + u"\r\n"_s + rule;
            instrument.write(To1251(head + u"Si = 14.5 % SiO2\r\n"_s + rule));
            ASSERT_TRUE(plant.Until([&] { return bool(lab.OnAnalysArrived); }));
            EXPECT_EQ(lab.Result.Sample, sample);
            EXPECT_EQ(lab.Data->At<float>(2), 14.5);
            instrument.write(To1251(head + u"Ca = 40 % CaO\r\nSi = 1"_s));
            ASSERT_TRUE(plant.Until([&] { return lab.Data->At<float>(1) == 40; }));
        }
        ASSERT_TRUE(plant.Until([&] { return lab.Status == TFBLabX::awaitsAnything; }));
        EXPECT_EQ(lab.Data->At<float>(1), -1);
    }
}

TEST_F(RealLines, TcpServerServesThePeersThatRemain) {
    TLinePlant plant(Format(u"\n    Port : PTCPServerPort\n      .IPAddr = \"%s\"", Host(1)));
    auto& port = plant.Block<TFBPort>(u"Port"_s);
    EXPECT_FALSE(port.EnsureConnected());
    ASSERT_EQ(port.Connected, psConnecting);
    TWaker never;
    std::vector<TSocket> peers;
    for (int i = 0; i < 3; ++i) {
        peers.push_back(ConnectTcp(At(1, 21090), Never, never));
        Say(peers.back(), "hi");
        EXPECT_EQ(Heard(plant, port, 2), "hi");
    }
    EXPECT_EQ(port.Write("all"), 3);
    for (const TSocket& peer : peers) EXPECT_EQ(Heard(plant, peer, 3), "all");

    // One leaves, one stops reading: far more than its buffers hold still reaches the third.
    peers[0].Close();
    const QByteArray piece(16384, 'x');
    for (int i = 0; i < 1000; ++i) {
        ASSERT_EQ(port.Write(piece), piece.size());
        ASSERT_EQ(Heard(plant, peers[2], int(piece.size())), piece);
    }
    peers[2].Close();
    EXPECT_TRUE(plant.Until([&] { return port.Connected == psConnecting; }));
}

TEST_F(RealLines, TcpServerHasRoomForTheNewestOfManyPeers) {
    TLinePlant plant(Format(u"\n    Port : PTCPServerPort\n      .IPAddr = \"%s\"", Host(1)));
    auto& port = plant.Block<TFBPort>(u"Port"_s);
    port.EnsureConnected();
    TWaker never;
    std::vector<TSocket> peers;
    for (int i = 0; i < 70; ++i) {
        peers.push_back(ConnectTcp(At(1, 21090), Never, never));
        plant.Step();
    }
    const auto served = [&] {
        const QByteArray tick = "x";
        int count = 0;
        port.Write(tick);
        for (const TSocket& peer : peers) {
            char byte;
            ssize_t got = -1;
            plant.Until([&] { return (got = recv(peer.Fd(), &byte, 1, 0)) >= 0; });
            count += int(got);
        }
        return count;
    };
    EXPECT_EQ(served(), 64);
    peers.erase(peers.begin(), peers.begin() + 6);
    EXPECT_EQ(served(), 64);  // those that had been silent longest have gone
}

TEST_F(RealLines, GatewayIsConfiguredBeforeItsLineIsUsed) {
    const TSocket commands = ListenTcp(At(1, 10000)), line = ListenTcp(At(1, 10012));
    TLinePlant plant(Format(
        u"\n    Port : PTCP7188Port\n      .IPAddr = \"%s\"\n      .COMPort = 12\n      .Speed = 9600", Host(1)));
    auto& port = plant.Block<TFBPort>(u"Port"_s);
    for (const bool agrees : {false, true}) {
        plant.Step(1000);
        port.EnsureConnected();
        const TSocket dialogue = Accepted(plant, commands, 0);
        EXPECT_EQ(Heard(plant, dialogue, 9), "06129600\r");
        Say(dialogue, "OK\r");
        plant.Step(5);
        EXPECT_EQ(Heard(plant, dialogue, 8), "07128N1\r");
        Say(dialogue, agrees ? "OK\r" : "ERROR\r");
        plant.Step(5);
        EXPECT_TRUE(plant.Until([&] { return port.Connected == (agrees ? psConnected : psTimeout); }));
        char byte;
        EXPECT_TRUE(plant.Until([&] { return recv(dialogue.Fd(), &byte, 1, 0) == 0; }));
    }
    port.Write("$012\r");
    EXPECT_EQ(Heard(plant, Accepted(plant, line, 0), 5), "$012\r");
}

TEST_F(RealLines, GatewayOutlivesMutatedAnswers) {
    const TSocket commands = ListenTcp(At(1, 10000)), line = ListenTcp(At(1, 10012));
    TLinePlant plant(Format(u"\n    Port : PTCP7188Port\n      .IPAddr = \"%s\"\n      .COMPort = 12", Host(1)));
    auto& port = plant.Block<TFBPort>(u"Port"_s);
    const auto converse = [&](const std::function<QByteArray()>& answer) {
        port.Close();
        plant.Step(1000);
        port.EnsureConnected();
        const TSocket dialogue = Accepted(plant, commands, 0);
        char command[64];
        EXPECT_TRUE(plant.Until([&] {
            // The clock moves only while the port awaits an answer that has been given.
            const bool asked = recv(dialogue.Fd(), command, sizeof command, 0) > 0;
            const QByteArray bytes = asked ? answer() : QByteArray();
            if (asked) Say(dialogue, bytes);
            if (asked) plant.Step(bytes.size() < 2 ? 200 : 5);
            return port.Connected != psConnecting;
        }));
        while (AcceptTcp(line)) continue;
    };
    QRandomGenerator random(14);
    for (int round = 0; round < 100 && !HasFailure(); ++round)
        converse([&] {
            QByteArray bytes = "OK\r";
            if (random.bounded(3) == 0) bytes[random.bounded(3)] = char(random.generate());
            if (random.bounded(4) == 0) bytes.truncate(random.bounded(3));
            if (random.bounded(4) == 0) bytes.append(random.bounded(3000), char(random.generate()));
            return bytes;
        });
    converse([] { return "OK\r"; });
    EXPECT_EQ(port.Connected, psConnected);
    EXPECT_EQ(plant.Messages, QStringList());
}

TEST_F(RealLines, UdpPortEchoes) {
    const TSocat echo(Format(u"UDP4-LISTEN:21090,bind=%s", Host(20)), u"PIPE"_s);
    TLinePlant plant(Format(u"\n    Port : PUDPPort\n      .IPAddr = \"%s %s\"", Host(20), Host(10)) + echoTest);
    auto& port = plant.Block<TFBPort>(u"Port"_s);
    ASSERT_TRUE(port.EnsureConnected());
    // Nothing tells that socat listens but an answer; the last word shows that no earlier one is still under way.
    const auto waitFor = [](const std::function<bool()>& holds) {
        for (int i = 0; i < 3000 && !holds(); ++i) std::this_thread::sleep_for(TMsec(10));
    };
    waitFor([&] { return port.Write("?") && !port.Read(99).isEmpty(); });
    port.Write("!");
    waitFor([&] { return port.Read(9999).endsWith('!'); });
    ExpectEchoes(plant, 0);
}

TEST_F(RealLines, ChannelsOverUdpMeetHoweverLateOneOfThemBegins) {
    const QString end =
        uR"(
    Udp%d : PUDPPort
      .IPAddr = "%s %s"
    Chan%d : PSavePort
      >Port = A.Udp%d)"_s;
    TLinePlant plant(Format(end, 1, Host(20), Host(10), 1, 1) + Format(end, 2, Host(10), Host(20), 2, 2));
    auto &first = plant.Block<TFBPort>(u"Chan1"_s), &second = plant.Block<TFBPort>(u"Chan2"_s);
    // Each end is opened again in every cycle, as its user does.
    const auto use = [&](int ticks, std::initializer_list<TFBPort*> ends) {
        for (int t = 0; t < ticks; t += 10) {
            plant.Step(10);
            for (TFBPort* port : ends) port->EnsureConnected();
        }
        return first.Connected == psConnected && second.Connected == psConnected;
    };
    use(500, {&first});
    EXPECT_TRUE(use(100, {&first, &second}));
    first.Close();
    use(500, {&second});
    EXPECT_TRUE(use(100, {&first, &second}));
}

TEST_F(RealLines, BroadcastIsHeardByTheOtherPortAlone) {
    const TSocket reserved = OpenUdp({LoopbackIp});
    const QString text = u"\n    %s : PUDPPort\n      .IPAddr = \"127.255.255.255 %s\"\n      .COMPort = %d"_s;
    TLinePlant plant(Format(text, u"One", Host(10), LocalPort(reserved)) +
                     Format(text, u"Two", Host(20), LocalPort(reserved)));
    auto &one = plant.Block<TFBPort>(u"One"_s), &two = plant.Block<TFBPort>(u"Two"_s);
    ASSERT_TRUE(one.EnsureConnected() && two.EnsureConnected());
    one.Write("1");
    two.Write("2");
    EXPECT_EQ(Heard(plant, one, 1), "2");
    EXPECT_EQ(Heard(plant, two, 1), "1");
    EXPECT_EQ(one.Read(9) + two.Read(9), "");
}

TEST(Addresses, AreChosenAndParsed) {
    const auto chosen = [](const QString& texts, bool useLargest) {
        std::vector<quint32> ips;
        for (const QString& text : texts.split(u' ')) ips.push_back(TNetAddress::Parse(text, 0)->Ip);
        return FindAutoAddress(ips, useLargest);
    };
    EXPECT_EQ(chosen(u"192.168.1.20 10.0.0.5 192.168.1.10"_s, true), u"192.168.1.255 192.168.1.20"_s);
    EXPECT_EQ(chosen(u"192.168.1.20 10.0.0.5 192.168.1.10"_s, false), u"192.168.1.255 192.168.1.10"_s);
    EXPECT_EQ(chosen(u"192.168.0.1 10.0.0.1"_s, false), u"10.255.255.255 10.0.0.1"_s);
    EXPECT_EQ(chosen(u"10.0.0.1 172.16.3.4"_s, false), u"172.16.255.255 172.16.3.4"_s);
    EXPECT_EQ(chosen(u"127.0.0.1 172.32.0.1"_s, false), QString());

    EXPECT_EQ(ParseIPXAddrPair(u"0:5/8001,A:6"_s, false, 7), (TIPXAddressPair{{0, 5, 0x8001}, {10, 6, 7}}));
    EXPECT_EQ(ParseIPXAddrPair(u"3:/$9"_s, false, 7), (TIPXAddressPair{{3, 0, 9}, {3, 0xFFFF'FFFF'FFFF, 9}}));
    EXPECT_THROW(ParseIPXAddr(u"0:5G"_s, 7), EAssert);
}

TEST_F(RealLines, BusRequestReadsAndWritesTheRegistersOfASlave) {
    const QString far = folder.filePath(u"far"_s);
    const TSocat cable(Pty(terminal), Pty(far));
    TLinePlant plant(
        uR"(
    Port : PComPort
      .COMPort = 5
    Ask : PFBUniVector
      @elements Word 3
    Got : PFBUniVector
      @elements Byte 30
    Set : PFBData
      @field Adr Int Уставка
      @field N Byte Уставка
      .Adr = 1
      .N = 3
    Bus : PNolBus
      >Port = A.Port
      >Send = A.Ask
      >Got = A.Got
      >Adr = A.Set.Adr
      >N = A.Set.N
      .Forming = True)"_s);
    auto& port = plant.Block<TFBPort>(u"Port"_s);
    auto& bus = plant.Block<TNolBus>(u"Bus"_s);
    ASSERT_TRUE(plant.Until([&] { return bus.Ok && QFile::exists(far) && port.EnsureConnected(); }));

    const std::shared_ptr<modbus_t> slave(modbus_new_rtu(far.toUtf8().constData(), 115200, 'N', 8, 1), modbus_free);
    const std::shared_ptr<modbus_mapping_t> map(modbus_mapping_new(0, 0, 32, 0), modbus_mapping_free);
    for (int i = 0; i < 32; ++i) map->tab_registers[i] = quint16(100 + i);
    modbus_set_slave(slave.get(), 1);
    modbus_set_indication_timeout(slave.get(), 30, 0);
    ASSERT_EQ(modbus_connect(slave.get()), 0);
    const auto ask = [&](std::array<quint16, 3> words) {
        for (int n = 1; n <= 3; ++n) bus.SendVec->At<quint16>(n) = words[size_t(n - 1)];
        bus.Set<&TFBObj::Command>(TNolBus::bcSend);
        quint8 request[MODBUS_RTU_MAX_ADU_LENGTH];
        const int length = modbus_receive(slave.get(), request);
        if (length > 0) modbus_reply(slave.get(), request, length, map.get());
        plant.Until([&] { return bus.Message != TNolBus::bmSent; });
        EXPECT_EQ(bus.Message, TNolBus::bmReceived);
        return QByteArray(static_cast<const char*>(bus.GotVec->Element(1)), bus.N);
    };
    EXPECT_EQ(ask({6, 1, 0xBEEF}), Hex("01 06 00 01 BE EF"));
    EXPECT_EQ(map->tab_registers[1], 0xBEEF);
    EXPECT_EQ(ask({3, 0, 3}), Hex("01 03 06 00 64 BE EF 00 66"));
    EXPECT_EQ(ask({3, 64, 1}), Hex("01 83 02"));
    modbus_close(slave.get());
}

TEST_F(RealLines, MailboxKeepsTheOrderOfWritingAndForgetsAKilledProgram) {
    TLinePlant plant(u"\n    One : PTesselPort\n    Two : PTesselPort\n      .Format = \"WR\""_s);
    auto &writer = plant.Block<TFBPort>(u"One"_s), &reader = plant.Block<TFBPort>(u"Two"_s);
    if (const pid_t child = fork())
        waitpid(child, nullptr, 0);
    else
        _exit(writer.EnsureConnected() && writer.Write("stale"));
    const auto readAll = [&] {
        QByteArray all;
        for (int i = 0; i < 6; ++i) all += reader.Read(9);
        return all;
    };
    ASSERT_TRUE(reader.EnsureConnected());
    EXPECT_EQ(readAll(), "");
    ASSERT_TRUE(writer.EnsureConnected());
    for (const char* text : {"1", "2", "3", "4", "5"}) EXPECT_EQ(writer.Write(text), 1);
    EXPECT_EQ(writer.Write("6"), 0);
    EXPECT_EQ(reader.Read(9), "1");
    EXPECT_EQ(writer.Write("6"), 1);
    EXPECT_EQ(reader.Read(9), "2");
    reader.Close();
    ASSERT_TRUE(reader.EnsureConnected());
    EXPECT_EQ(readAll(), "3456");
    EXPECT_EQ(writer.Write(QByteArray(2000, 'x')), 1500);
    EXPECT_EQ(readAll(), "xxxxxxxxx");

    writer.Close();
    reader.Close();
    EXPECT_EQ(QDir(u"/dev/shm"_s).entryList({Format(u"*-test%d-*", getpid())}), QStringList());
}

TEST_F(RealLines, FilePortPlaysItsFilesInOrderAndOnlyOnce) {
    for (const auto& [name, text] : {std::pair{u"B.DAT"_s, "second"}, {u"a.dat"_s, "first"}, {u"c.txt"_s, "no"}})
        WriteWholeFile(folder.filePath(name), text);
    TLinePlant plant(
        Format(
            u"\n    Port : PFilePort\n      .InputFiles = \"%s\"\n      .OutputFile = \"%s\"\n      .FilePause = 100",
            folder.filePath(u"*.Dat"_s), folder.filePath(u"out"_s)) +
        u"\n    Echo : PFBEcho\n      >Port = A.Port"_s);
    const auto after = [&](int ticks) {
        for (const int step : {ticks, 0, 0}) plant.Step(step);
        return ReadWholeFile(folder.filePath(u"out"_s));
    };
    EXPECT_EQ(after(0), "first");
    EXPECT_EQ(after(100), "first");
    EXPECT_EQ(after(1), "firstsecond");
    plant.Block<TFBPort>(u"Port"_s).Close();
    EXPECT_EQ(after(500), "firstsecond");
}

// What stands in them may have taken months.
TEST_F(RealLines, ATrialLeavesTheFilesOfThePlantAsTheyAre) {
    const QString sent = folder.filePath(u"sent"_s), log = folder.filePath(u"log"_s);
    for (const QString& name : {sent, log}) WriteWholeFile(name, "the plant's");
    TLinePlant plant(
        Format(u"\n    Port : PFilePort\n      .OutputFile = \"%s\"\n    Watch : PFBTabMon\n"
               u"      .LogFileName = \"%s\"\n      >1 = A.Port.Connected",
               sent, log));
    plant.Project.IsTrial = true;
    auto& port = plant.Block<TFBPort>(u"Port"_s);
    EXPECT_TRUE(port.EnsureConnected() && port.Write("order") == 5) << "whoever writes to it runs on";
    for (int cycle = 0; cycle < 3; ++cycle) plant.Step();
    for (const QString& name : {sent, log}) EXPECT_EQ(ReadWholeFile(name), "the plant's") << name.toStdString();
}

TEST_F(RealLines, SimulatorAnswersByItsScriptAlsoAfterAWrongRequest) {
    WriteWholeFile(folder.filePath(u"script"_s), "{>01 02>03 04}{>1A-FF}\r\n{>05 06}");
    TLinePlant plant(
        Format(u"\n    Line : PCrossPort\n    Sim : PPortSimulator\n      >Port = A.Line\n      .FileName = \"%s\"",
               folder.filePath(u"script"_s)));
    TFarEnd& peer = plant.Block<TCrossPort>(u"Line"_s).FarEnd.emplace();
    peer.Incoming = {Hex("01 03  64  05  1A  01 07  01 03")};
    for (int i = 0; i < 12; ++i) plant.Step();
    EXPECT_EQ(QByteArrayList(peer.Sent.begin(), peer.Sent.end()).join(), Hex("02 04 FF 02 02 04"));
    ASSERT_EQ(plant.Messages.size(), 2);
    EXPECT_TRUE(plant.Messages[0].contains(u"Неизвестная команда"));
    EXPECT_TRUE(plant.Messages[1].contains(u"Несоответствие ожидаемых и полученных данных"));

    auto& simulator = plant.Block<TPortSimulator>(u"Sim"_s);
    simulator.FileName = u"/dev/zero"_s;  // has no end
    simulator.Ok = false;
    plant.Step();
    EXPECT_TRUE(plant.Messages.last().contains(u"/dev/zero не является файлом"));
}
