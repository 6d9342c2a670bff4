#include "ports/serial_line.h"

#include <asm/termbits.h>  // the kernel's own structure takes any baud rate; it cannot stand beside <termios.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <QFile>

#include "base/text.h"

namespace {

// One word of a control text with one of its values.
struct TLineWord {
    QStringView Text;
    tcflag_t ControlOff = 0, ControlOn = 0, InputOff = 0, InputOn = 0;
    int Raised = 0, Lowered = 0;
};

constexpr tcflag_t parityBits = PARENB | PARODD | CMSPAR;

// Linux has no handshake by DSR and DTR: those two are taken, and the line runs without it.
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
    {u"odsr=on"},
    {u"odsr=off"},
    {.Text = u"dtr=on", .Raised = TIOCM_DTR},
    {.Text = u"dtr=hs", .Raised = TIOCM_DTR},
    {.Text = u"dtr=off", .Lowered = TIOCM_DTR},
    {.Text = u"rts=on", .Raised = TIOCM_RTS},
    {.Text = u"rts=off", .Lowered = TIOCM_RTS},
    {u"rts=hs", 0, CRTSCTS},
    {u"rts=tg"},  // the driver of an RS-485 port toggles by itself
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

bool ApplyControlText(termios2& line, const QString& text, int& raisedSignals, int& loweredSignals) {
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
        raisedSignals = (raisedSignals & ~known->Lowered) | known->Raised;
        loweredSignals = (loweredSignals & ~known->Raised) | known->Lowered;
    }
    return true;
}

TSerialLine::TSerialLine() = default;

TSerialLine::~TSerialLine() {
    Close();
}

bool TSerialLine::Open(const QString& deviceName, const QString& controlText) {
    Close();
    TSocket opened(open(QFile::encodeName(deviceName).constData(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC));
    // A lock and not TIOCEXCL: on a pseudo-terminal that mark would outlive a killed program.
    if (!opened || flock(opened.Fd(), LOCK_EX | LOCK_NB) < 0) return false;
    termios2 before{};
    if (ioctl(opened.Fd(), TCGETS2, &before) < 0) return false;
    termios2 line = before;
    int raised = 0, lowered = 0;
    if (!ApplyControlText(line, controlText, raised, lowered) || ioctl(opened.Fd(), TCSETS2, &line) < 0) return false;
    // Many adapters have no such wires, so a refusal is no failure.
    if (raised) ioctl(opened.Fd(), TIOCMBIS, &raised);
    if (lowered) ioctl(opened.Fd(), TIOCMBIC, &lowered);
    device = std::move(opened);
    found = std::make_unique<termios2>(before);
    return true;
}

bool TSerialLine::SetSpeed(int baud) {
    termios2 line{};
    return ioctl(device.Fd(), TCGETS2, &line) == 0 && SetBaud(line, baud) && ioctl(device.Fd(), TCSETS2, &line) == 0;
}

void TSerialLine::Close() {
    if (!device) return;
    ioctl(device.Fd(), TCFLSH, TCIOFLUSH);  // or closing would wait for the unsent bytes
    ioctl(device.Fd(), TCSETS2, found.get());
    device.Close();
}

std::optional<QByteArray> TSerialLine::Read(int max) {
    if (max <= 0) return QByteArray();
    QByteArray bytes(max, Qt::Uninitialized);
    const ssize_t count = read(device.Fd(), bytes.data(), size_t(max));
    if (count < 0 && LineIsOnlyBusy()) return QByteArray();
    if (count <= 0) return {};
    bytes.truncate(count);
    return bytes;
}

std::optional<int> TSerialLine::Write(QByteArrayView bytes) {
    const ssize_t count = write(device.Fd(), bytes.data(), size_t(bytes.size()));
    if (count >= 0) return int(count);
    return LineIsOnlyBusy() ? std::optional(0) : std::nullopt;
}
