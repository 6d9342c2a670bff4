// Devices that are not here, played at the far end of a real line: DCON modules, the serial gateway, a controller. They
// share no protocol code with our end. Each does its work when the test calls Work between two cycles.
#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/socket.h"
#include "engine/image.h"
#include "ports/line_plant.h"

// One end of a terminal or a connection.
struct TDeviceEnd {
    TSocket Line;
    QByteArray Heard = {};

    // False when the other end has closed.
    bool Listen() {
        char piece[4096];
        ssize_t count = -1;
        while (Line && (count = read(Line.Fd(), piece, sizeof piece)) > 0) Heard.append(piece, count);
        return count != 0;
    }
    std::optional<QByteArray> NextCommand() {
        const qsizetype end = Heard.indexOf('\r');
        if (end < 0) return {};
        const QByteArray command = Heard.left(end);
        Heard.remove(0, end + 1);
        return command;
    }
    void Say(const QByteArray& bytes) {
        if (send(Line.Fd(), bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL) < 0 && errno == ENOTSOCK) {
            EXPECT_EQ(write(Line.Fd(), bytes.data(), size_t(bytes.size())), bytes.size());
        }
    }
    bool Accept(const TSocket& listener) {
        auto peer = AcceptTcp(listener);
        if (peer) *this = {std::move(peer->first)};
        return peer.has_value();
    }
    static TDeviceEnd Terminal(const QString& link) {
        TDeviceEnd end{TSocket(posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK))};
        EXPECT_EQ(unlockpt(end.Line.Fd()), 0);
        QFile::remove(link);
        EXPECT_TRUE(QFile::link(QString::fromLocal8Bit(ptsname(end.Line.Fd())), link));
        return end;
    }
};

// Three modules with checksums: 16 inputs on address 1, 16 outputs on 2, eight converters on 3. The outputs are wired
// to the inputs, as a contactor answers its coil.
struct TDconRack {
    quint16 Outputs = 0, Analog = 0;
    bool OutputsPlugged = true;
    bool OutputsTripped = true;  // as after power-on: no output command is taken until the status is reset

    void PullOutputs() { OutputsPlugged = false, OutputsTripped = true, Outputs = 0; }
    void Work(TDeviceEnd& end) {
        end.Listen();
        while (const auto command = end.NextCommand()) {
            const QByteArray text = command->chopped(std::min<qsizetype>(2, command->size()));
            EXPECT_EQ(Summed(text), *command);
            if (const QByteArray answer = Answer(text); !answer.isEmpty()) end.Say(Summed(answer) + '\r');
        }
    }

private:
    static QByteArray Digits(int value, int count) {
        return QByteArray::number(value, 16).toUpper().rightJustified(count, '0');
    }
    static QByteArray Summed(const QByteArray& text) {
        return text + Digits(std::accumulate(text.begin(), text.end(), 0) & 0xFF, 2);
    }
    QByteArray Answer(const QByteArray& command) {
        const QByteArray address = command.mid(1, 2);
        if (address == "**" || (address == "02" && !OutputsPlugged)) return {};
        if (command == "~021") OutputsTripped = false;
        if (command == '~' + address + '1') return '!' + address;
        if (command == "@01") return '>' + Digits(Outputs, 4);
        if (command == "$03A") return '>' + Digits(Analog, 4) + QByteArray(7 * 4, '0');
        if (!command.startsWith("@02") || command.size() != 7) return '?' + address;
        if (OutputsTripped) return "!";
        Outputs = command.right(4).toUShort(nullptr, 16);
        return ">";
    }
};

// Gives its first serial line over TCP once it has been told the speed and the format.
struct TStandInGateway {
    explicit TStandInGateway(TNetAddress host)
        : commands(ListenTcp({host.Ip, 10000})), data(ListenTcp({host.Ip, 10001})) {}
    TDeviceEnd Serial;
    QByteArrayList Told;
    int Speed = 0;

    void Work() {
        dialogue.Accept(commands);
        dialogue.Listen();
        while (const auto command = dialogue.NextCommand()) {
            Told << *command;
            if (command->startsWith("061")) Speed = command->mid(3).toInt();
            dialogue.Say("OK\r");
        }
        if (Told.size() >= 2) Serial.Accept(data);
    }

private:
    const TSocket commands, data;
    TDeviceEnd dialogue;
};

// Runs its own copy of the project, takes what the link sends down, and sends up the states and alarms that changed.
class TStandInController {
public:
    TStandInController(TNetAddress at, const QString& members) : listener(ListenTcp(at)) {
        Mirror.NodeRole = nrClient;
        LoadPlantText(Mirror, (u"controller K1\n  aggregate A"_s + members).split(u'\n'), u"mirror"_s);
        Mirror.NodeRole = nrRunner;
        Mirror.SimulateOnSU = true;
        cycle.emplace(Mirror);
        Checksum = Mirror.Dev(1)->QxcCrc32;
    }
    TProject Mirror;
    qint32 Checksum = 0;
    bool Silent = false;
    int FirstPasses = 0;

    void Work() {
        if (end.Accept(listener)) sentUp.clear();
        end.Listen();
        while (end.Heard.size() >= 2 && end.Heard.size() >= TByteReader(end.Heard).U16()) {
            const QByteArray record = end.Heard.left(TByteReader(end.Heard).U16());
            end.Heard.remove(0, record.size());
            Take(record);
        }
        cycle->Step();
        if (Silent || !end.Line) return;
        TAgr& agr = *Mirror.Dev(1)->Agr(1);
        for (int member = 1; member <= agr.ChildCount(); ++member)
            if (!agr.Member(member)->HasFlag(fbUpperOnly)) SendStates(*agr.Member(member));
        if (sinceKeepAlive.Running() && sinceKeepAlive.Elapsed() < 50) return;
        sinceKeepAlive.Start();
        TByteWriter keepAlive;
        keepAlive.U16(8), keepAlive.U16(0xFD), keepAlive.I32(Checksum);
        end.Say(keepAlive.Data());
    }

private:
    static constexpr quint32 sixByteReals = 0x10;

    void Take(const QByteArray& record) {
        TByteReader in(record);
        const int length = in.U16(), address = in.U16();
        if (length == 8 && address >= 0xFB && address <= 0xFF) {
            FirstPasses += address == 0xFF;
            return;
        }
        TDevice& device = *Mirror.Dev(1);
        TFB* fb = address == 0 ? &device : device.FBByAddr({address >> 10, address & 0x3FF});
        ASSERT_TRUE(fb) << address;
        const int content = in.U8();
        const std::vector<int> commands = TakeFields(in, *fb, content);
        if (content & 0x08) fb->RefModes = in.U32();
        if (content & 0x10) {
            ASSERT_EQ(in.U8(), fb->RefCount());
            for (TFBAddr& reference : fb->Refs) reference = TFBAddr::FromRaw(in.U32());
        }
        if (content & 0x18) fb->InitRefs();
        EXPECT_TRUE(in.AtEnd() || (content & 0x20)) << address;
        for (const int n : commands) fb->ExecCommand(n);
    }

    // Gives the commands among the fields.
    std::vector<int> TakeFields(TByteReader& in, TFB& fb, int content) {
        std::vector<int> commands;
        int booleans = 0, bits = 0;
        for (int n = 1; n <= fb.OwnFieldCount; ++n) {
            const auto goes = [&](int flag, int property) {
                return (content & flag) && HasProperty(fb.FieldDataType(n), property);
            };
            if (!goes(0x01, dpSetPointChannel) && !goes(0x02, dpCommandChannel) && !goes(0x40, dpValueChannel))
                continue;
            if (fb.FieldStorageKind(n) == fdtBool) {
                if (booleans % 8 == 0) bits = in.U8();
                *static_cast<TBool*>(fb.FieldAddr(n)) = bits & 0x80 >> booleans++ % 8;
            } else {
                ReadFieldValue(in, fb.FieldStorageKind(n), fb.FieldAddr(n), sixByteReals, &Mirror);
            }
            if (goes(0x02, dpCommandChannel) && !fb.IsFieldZero(n)) commands.push_back(n);
        }
        return commands;
    }

    void SendStates(TFB& fb) {
        QByteArray values;
        qsizetype booleans = 0, bitsAt = 0;
        for (int n = 1; n <= fb.OwnFieldCount; ++n) {
            if (!HasProperty(fb.FieldDataType(n), dpStatusChannel) && !HasProperty(fb.FieldDataType(n), dpAlarmChannel))
                continue;
            if (fb.FieldStorageKind(n) == fdtBool) {
                if (booleans % 8 == 0) bitsAt = values.size(), values += '\0';
                values[bitsAt] = char(values[bitsAt] | (fb.IsFieldZero(n) ? 0 : 0x80 >> booleans % 8));
                ++booleans;
            } else {
                TByteWriter value;
                WriteFieldValue(value, fb.FieldStorageKind(n), fb.FieldAddr(n), sixByteReals);
                values += value.Data();
            }
        }
        if (std::exchange(sentUp[fb.Index], values) == values) return;
        TByteWriter head;
        head.U16(quint16(5 + values.size())), head.U16(quint16(fb.AgrNo << 10 | fb.Index)), head.U8(0x03);
        end.Say(head.Data() + values);
    }

    const TSocket listener;
    TDeviceEnd end;
    std::optional<TPlantCycle> cycle;
    std::map<int, QByteArray> sentUp;
    TTickTimer sinceKeepAlive;
};
