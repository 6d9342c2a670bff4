#include "ports/serial_port.h"

#include "base/arithmetic.h"
#include "base/log.h"
#include "engine/level.h"
#include "engine/naming.h"
#include "engine/project.h"
#include "ports/port_settings.h"

TTypeDesc TCOMPort::Describe() {
    return {{fkPort, 1}, fbNoFlags, {F<&TCOMPort::InitStr>(u"InitStr"_s, u"Init-строка"_s, dtEditor)}};
}

bool TCOMPort::SettingsChanged() const {
    return TFBPort::SettingsChanged() || InitStr != appliedInitStr;
}

void TCOMPort::StoreAppliedSettings() {
    TFBPort::StoreAppliedSettings();
    appliedInitStr = InitStr;
}

QString TCOMPort::ControlText() const {
    if (Format.size() < 3) ThrowOutOfRange();
    const QString text =
        ::Format(u"Baud=%d Parity=%s Data=%s Stop=%s", Speed, Format.mid(1, 1), Format.left(1), Format.mid(2, 1));
    return InitStr.isEmpty() || InitStr.startsWith(u',') ? text + InitStr : text + u' ' + InitStr;
}

// A failed port is opened again in every cycle, which is too often to read the settings.
const QString& TCOMPort::DeviceName() {
    constexpr quint32 nameLasts = 1000;
    if (namedNumber != COMPort || nameAge.Elapsed() >= nameLasts) {
        deviceName = PortSettings().GetStr(::Format(u"COM%d", COMPort), ::Format(u"/dev/ttyS%d", COMPort - 1));
        namedNumber = COMPort;
        nameAge.Start();
    }
    return deviceName;
}

// A second server of a plant would take the line as soon as the plant's own server restarts.
void TCOMPort::Open() {
    if ((InProject() && Project()->IsTrial) || !SettingsChanged()) return;
    const bool inPlace = OnlySpeedChanged();
    StoreAppliedSettings();
    if (inPlace && line.SetSpeed(Speed)) return;
    Close();
    Connected = psTimeout;
    if (inPlace) return;
    const bool opened = line.Open(DeviceName(), ControlText());
    TellTrouble();
    if (!opened) return;
    Ok = true;
    Connected = psConnected;
}

// A failed port is opened again in every cycle, so only what is new goes into the log.
void TCOMPort::TellTrouble() {
    const QString& trouble = line.Trouble();
    if (std::exchange(toldTrouble, trouble) == trouble || trouble.isEmpty()) return;
    LogMessageFmt(llWarning, u"%s, %s: %s", DescribeFB(this), deviceName, trouble);
}

void TCOMPort::Close() {
    line.Close();
    Connected = psClosed;
}

int TCOMPort::Write(QByteArrayView bytes) {
    if (Connected != psConnected) return 0;
    const std::optional<int> taken = line.Write(bytes);
    if (!taken) Close();
    return taken.value_or(0);
}

QByteArray TCOMPort::Read(int max) {
    if (Connected != psConnected) return {};
    const std::optional<QByteArray> bytes = line.Read(max);
    if (!bytes) Close();
    return bytes.value_or(QByteArray());
}

void TNumberedCOMPortBase::Open() {
    if (SimulateOnSU() || FBOnlyOnUpperLevel(this)) TCOMPort::Open();
}
