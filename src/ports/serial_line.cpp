#include "ports/serial_line.h"

#include <algorithm>
#include <asm/termbits.h>  // the kernel's own structure takes any baud rate; it cannot stand beside <termios.h>
#include <fcntl.h>
#include <linux/serial.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <unistd.h>
#include <utility>

#include <QFile>

#include "base/format.h"
#include "base/text.h"

namespace {

// One word of a control text with one of its values.
struct TLineWord {
    QStringView Text;
    tcflag_t ControlOff = 0, ControlOn = 0, InputOff = 0, InputOn = 0;
    int Raised = 0, Lowered = 0;
    int HandshakeOff = 0, HandshakeOn = 0;
};

constexpr tcflag_t parityBits = PARENB | PARODD | CMSPAR;

// Unread bytes at which DTR falls and rises again. The kernel's 4096 leave room for what comes until the next look.
constexpr int holdPeerAt = 768, freePeerAt = 256;

const TLineWord lineWords[] = {
    {u"parity=n", parityBits},
    {u"parity=e", parityBits, PARENB},
    {u"parity=o", parityBits, PARENB | PARODD},
    {u"parity=m", parityBits, PARENB | PARODD | CMSPAR},
    {u"parity=s", parityBits, PARENB | CMSPAR},
    {u"data=5", CSIZE, CS5},
    {u"data=6", CSIZE, CS6},
    {u"data=7", CSIZE, CS7},
    {u"data=8", CSIZE, CS8},
    {u"stop=1", CSTOPB},
    {u"stop=1.5", 0, CSTOPB},
    {u"stop=2", 0, CSTOPB},
    {.Text = u"xon=on", .InputOn = IXON | IXOFF},
    {.Text = u"xon=off", .InputOff = IXON | IXOFF},
    {u"octs=on", 0, CRTSCTS},
    {u"octs=off", CRTSCTS},
    {.Text = u"odsr=on", .HandshakeOn = TLineWires::hsDsrOut},
    {.Text = u"odsr=off", .HandshakeOff = TLineWires::hsDsrOut},
    {.Text = u"idsr=on", .HandshakeOn = TLineWires::hsDsrIn},
    {.Text = u"idsr=off", .HandshakeOff = TLineWires::hsDsrIn},
    {.Text = u"dtr=on", .Raised = TIOCM_DTR, .HandshakeOff = TLineWires::hsDtr},
    {.Text = u"dtr=hs", .Raised = TIOCM_DTR, .HandshakeOn = TLineWires::hsDtr},
    {.Text = u"dtr=off", .Lowered = TIOCM_DTR, .HandshakeOff = TLineWires::hsDtr},
    {.Text = u"rts=on", .Raised = TIOCM_RTS, .HandshakeOff = TLineWires::hsRtsWhileSending},
    {.Text = u"rts=off", .Lowered = TIOCM_RTS, .HandshakeOff = TLineWires::hsRtsWhileSending},
    {.Text = u"rts=hs", .ControlOn = CRTSCTS, .HandshakeOff = TLineWires::hsRtsWhileSending},
    {.Text = u"rts=tg", .HandshakeOn = TLineWires::hsRtsWhileSending},
    {u"to=on"},  // the line never waits, whatever these two say
    {u"to=off"},
};

// Speed 0 would hang up.
bool SetBaud(termios2& line, int baud) {
    if (baud <= 0) return false;
    line.c_cflag = (line.c_cflag & ~tcflag_t(CBAUD | CIBAUD)) | BOTHER;
    line.c_ispeed = line.c_ospeed = speed_t(baud);
    return true;
}

bool LineIsOnlyBusy() {
    return errno == EAGAIN || errno == EINTR;
}

}  // namespace

bool ApplyControlText(termios2& line, const QString& text, TLineWires& wires) {
    line.c_iflag = IGNBRK | INPCK | IGNPAR;
    line.c_oflag = line.c_lflag = 0;
    line.c_cflag = (line.c_cflag | CREAD | CLOCAL) & ~tcflag_t(CRTSCTS);
    // With a least count of 1 a quiet line answers EAGAIN, so a read of nothing means that the device is gone.
    line.c_cc[VMIN] = 1;
    line.c_cc[VTIME] = 0;
    for (const QString& word : SplitWords(text.toLower(), u" ,")) {
        if (word.startsWith(u"baud=")) {
            if (!SetBaud(line, word.section(u'=', 1).toInt())) return false;
            continue;
        }
        const auto known = std::ranges::find(lineWords, QStringView(word), &TLineWord::Text);
        if (known == std::end(lineWords)) return false;
        line.c_cflag = (line.c_cflag & ~known->ControlOff) | known->ControlOn;
        line.c_iflag = (line.c_iflag & ~known->InputOff) | known->InputOn;
        wires.Raised = (wires.Raised & ~known->Lowered) | known->Raised;
        wires.Lowered = (wires.Lowered & ~known->Raised) | known->Lowered;
        wires.Handshakes = (wires.Handshakes & ~known->HandshakeOff) | known->HandshakeOn;
    }
    return true;
}

TSerialLine::TSerialLine() = default;

TSerialLine::~TSerialLine() {
    Close();
}

bool TSerialLine::Open(const QString& deviceName, const QString& controlText) {
    Close();
    trouble.clear();
    if (OpenDevice(deviceName, controlText)) return true;
    if (trouble.isEmpty()) trouble = qt_error_string(errno);
    return false;
}

bool TSerialLine::OpenDevice(const QString& deviceName, const QString& controlText) {
    TSocket opened(open(QFile::encodeName(deviceName).constData(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
    if (!opened) return false;
    // A lock and not TIOCEXCL: on a pseudo-terminal that mark would outlive a killed program.
    if (flock(opened.Fd(), LOCK_EX | LOCK_NB) < 0) {
        if (errno == EWOULDBLOCK) trouble = u"порт занят"_s;
        return false;
    }
    termios2 before{};
    if (ioctl(opened.Fd(), TCGETS2, &before) < 0) return false;
    termios2 line = before;
    TLineWires wires;
    if (!ApplyControlText(line, controlText, wires)) {
        trouble = Format(u"неверные параметры «%s»", controlText);
        return false;
    }
    if (ioctl(opened.Fd(), TCSETS2, &line) < 0) return false;
    device = std::move(opened);
    found = std::make_unique<termios2>(before);
    handshakes = wires.Handshakes;
    peerHeld = false;
    if (wires.Raised) SetWires(wires.Raised, true);
    if (wires.Lowered) SetWires(wires.Lowered, false);
    if ((handshakes & TLineWires::hsRtsWhileSending) && !LetDriverSwitchRts())
        trouble = u"драйвер не переключает RTS на время передачи (rts=tg)"_s;
    return true;
}

// Many converters switch their direction by themselves, so a refusal is no failure.
bool TSerialLine::LetDriverSwitchRts() {
    serial_rs485 mode{};
    if (!AskRs485Driver(TIOCGRS485, mode)) return false;
    auto before = std::make_unique<serial_rs485>(mode);
    mode.flags = (mode.flags & ~quint32(SER_RS485_RTS_AFTER_SEND)) | SER_RS485_ENABLED | SER_RS485_RTS_ON_SEND;
    if (!AskRs485Driver(TIOCSRS485, mode)) return false;
    foundRs485 = std::move(before);
    return true;
}

bool TSerialLine::AskRs485Driver(unsigned long request, serial_rs485& mode) {
    return ioctl(device.Fd(), request, &mode) == 0;
}

bool TSerialLine::IsDsrUp() const {
    int wires = 0;
    return ioctl(device.Fd(), TIOCMGET, &wires) < 0 || (wires & TIOCM_DSR);
}

void TSerialLine::SetWires(int wires, bool up) {
    ioctl(device.Fd(), up ? TIOCMBIS : TIOCMBIC, &wires);
}

void TSerialLine::PacePeer() {
    int unread = 0;
    if (!(handshakes & TLineWires::hsDtr) || ioctl(device.Fd(), FIONREAD, &unread) < 0) return;
    const bool hold = peerHeld ? unread > freePeerAt : unread >= holdPeerAt;
    if (std::exchange(peerHeld, hold) != hold) SetWires(TIOCM_DTR, !hold);
}

bool TSerialLine::SetSpeed(int baud) {
    termios2 line{};
    return ioctl(device.Fd(), TCGETS2, &line) == 0 && SetBaud(line, baud) && ioctl(device.Fd(), TCSETS2, &line) == 0;
}

void TSerialLine::Close() {
    if (!device) return;
    ioctl(device.Fd(), TCFLSH, TCIOFLUSH);  // or closing would wait for the unsent bytes
    ioctl(device.Fd(), TCSETS2, found.get());
    if (const auto mode = std::exchange(foundRs485, {})) AskRs485Driver(TIOCSRS485, *mode);
    device.Close();
}

std::optional<QByteArray> TSerialLine::Read(int max) {
    if (max <= 0) return QByteArray();
    QByteArray bytes(max, Qt::Uninitialized);
    const ssize_t count = read(device.Fd(), bytes.data(), size_t(max));
    if (count == 0 || (count < 0 && !LineIsOnlyBusy())) return {};
    bytes.truncate(std::max<ssize_t>(count, 0));
    if (WaitsForDsr(TLineWires::hsDsrIn)) {
        bytes.clear();
        ioctl(device.Fd(), TCFLSH, TCIFLUSH);
    }
    PacePeer();
    return bytes;
}

std::optional<int> TSerialLine::Write(QByteArrayView bytes) {
    PacePeer();
    // Held in the kernel instead, an order would reach its device whenever DSR came back.
    if (WaitsForDsr(TLineWires::hsDsrOut)) return 0;
    const ssize_t count = write(device.Fd(), bytes.data(), size_t(bytes.size()));
    if (count >= 0) return int(count);
    return LineIsOnlyBusy() ? std::optional(0) : std::nullopt;
}
