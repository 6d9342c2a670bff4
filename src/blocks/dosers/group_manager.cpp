#include "blocks/dosers/group_manager.h"

#include "base/arithmetic.h"
#include "base/log.h"
#include "engine/project.h"

namespace {

constexpr TStateFrame simulatedFrame{1, 1, {.Status = 0, .Mass = 53500, .CompPercent = 94, .LoadPercent = 63}};

template <int Block>
TFieldRow BlockCommandRow() {
    return FieldAt(Format(u"Command%d", Block), Format(u"Команда дозатору %d", Block), dtCommandSU, fdtLong,
                   [](TFB& fb) -> void* { return &static_cast<TLLDriver&>(fb).Commands[Block - 1]; });
}

}  // namespace

TTypeDesc TLLDriver::Describe() {
    return {{fkService, 11},
            fbNoFlags,
            {BlockCommandRow<1>(), BlockCommandRow<2>(), BlockCommandRow<3>(), BlockCommandRow<4>(),
             BlockCommandRow<5>(), BlockCommandRow<6>(), BlockCommandRow<7>(), BlockCommandRow<8>(),
             F<&TLLDriver::AENumber>(u"AENumber"_s, u"Номер дозблока"_s, dtComputed),
             F<&TLLDriver::FeederNumber>(u"FeederNumber"_s, u"Номер дозатора в дозблоке"_s, dtComputed),
             F<&TLLDriver::fStatus>(u"fStatus"_s, u"Состояние+Алармы"_s, dtStatus),
             // The field shows the low half of the mass.
             FieldAt(u"fMass"_s, u"Наработанная масса"_s, dtComputed, fdtInt,
                     [](TFB& fb) -> void* { return &static_cast<TLLDriver&>(fb).fMass; }),
             F<&TLLDriver::fCompPercent>(u"fCompPercent"_s, u"Процент ввода компонента"_s, dtComputed),
             F<&TLLDriver::fLoadPercent>(u"fLoadPercent"_s, u"Процент нагрузки на ленту"_s, dtComputed),
             F<&TLLDriver::Sim>(u"Sim"_s, u"Тип имитации"_s, dtTuning),
             F<&TLLDriver::WatchDogTime>(u"WatchDogTime"_s, u"Время между передачей сигнала <ServerOk>"_s, dtTuning),
             F<&TLLDriver::FeedersStr>(u"FeedersStr"_s, u"Количество дозаторов на каждом дозблоке"_s, dtTuning),
             F<&TLLDriver::BitMask>(u"BitMask"_s, u"Битовая маска количества дозблоков"_s, dtTuning),
             F<&TLLDriver::Alarms>(u"Alarms"_s, u"Аварии"_s, dtAlarm).Alarm(5)},
            {PortRef<&TLLDriver::Port>(u"COM-порт"_s)}};
}

const TLLDriver::TReport& TLLDriver::GetState(int block, int feeder) const {
    if (block < 1 || block > MaxDoserBlocks || feeder < 1 || feeder > MaxFeeders) ThrowOutOfRange();
    return table[size_t(block - 1)][size_t(feeder - 1)];
}

bool TLLDriver::IsConnected() const {
    return IsSimulated() || (Port && Port->Connected == psConnected);
}

bool TLLDriver::IsCutOff() const {
    return !IsSimulated() && (!Port || portFailed);
}

// A concentrator goes round as many as 24 feeders at a pace of its own, so the limit is generous.
bool TLLDriver::IsOverdue(int block, int feeder) const {
    constexpr quint32 longestSilence = 6000;
    const TTickTimer& age = GetState(block, feeder).Age;
    return !IsSimulated() && (age.Running() ? age : sinceStart).Elapsed() > longestSilence;
}

void TLLDriver::Serve() {
    if (!Ok) CountFeeders();
    if (IsSimulated()) {
        SendCommands();
        Take(simulatedFrame);
    } else if (Port && KeepAlive()) {
        Receive();
        SendCommands();
    }
}

void TLLDriver::CountFeeders() {
    if (FeedersStr.size() < MaxDoserBlocks) ThrowOutOfRange();
    counts.clear();
    for (const QChar c : FeedersStr.first(MaxDoserBlocks)) counts += char(c >= u'0' && c <= u'9' ? c.digitValue() : 0);
    resend = true;
    sinceStart.Start();
    Ok = true;
}

// Tells the configuration to each new connection, and again as a heartbeat. False: this cycle is spent. A start that
// waits for the connection would come when nobody expects it any more.
bool TLLDriver::KeepAlive() {
    if (Port->Connected != psConnected) {
        resend = true;
        received.clear();
        for (qint32& word : Commands)
            if (quint8(word) == dcStart) word = 0;
    }
    // Noted here, because EnsureConnected may try again at once and then no longer shows the time-out.
    portFailed |= Port->Connected == psTimeout;
    if (!Port->EnsureConnected()) return false;
    portFailed = false;
    if (!resend) {
        if (!heartbeat.Running()) {
            heartbeat.Start();
            return true;
        }
        if (heartbeat.Elapsed() < WatchDogTime) return true;
        heartbeat.Stop();
    }
    resend = !Send(QByteArray("\xFF") + char(BitMask) + counts);
    return false;
}

// Behind a part of a frame the concentrator would misread the next one, so the connection begins anew.
bool TLLDriver::Send(const QByteArray& frame) {
    if (Port->Write(frame) == frame.size()) return true;
    Port->Close();
    return false;
}

void TLLDriver::SendCommands() {
    for (int block = 1; block <= MaxDoserBlocks; ++block) {
        qint32& word = Commands[size_t(block - 1)];
        const bool hasLine = !IsSimulated() || (Port && Port->Connected == psConnected);
        if (quint8(word) != dcNone && hasLine) {
            const std::optional<QByteArray> frame = DoserCommandFrame(block, word);
            if (frame && !Send(*frame)) return;
            if (!frame)
                LogMessageFmt(llWarning, u"%s: команда %d дозатору %d не может быть передана",
                              Project()->GetFullFBName(this), word, block);
        }
        word = 0;
    }
}

// One frame a cycle. Behind a wrong one, the next begins at the first byte from which a right one can be read.
void TLLDriver::Receive() {
    for (int reads = 0; reads < MaxReadsInCycle; ++reads) {
        const QByteArray piece = Port->Read(StateFrameSize - int(received.size()));
        if (piece.isEmpty()) return;
        received += piece;
        if (received.size() < StateFrameSize) continue;

        const std::optional<TStateFrame> frame = ParseStateFrame(received);
        if (frame || (IsFrameWithoutData(received) && (!outOfStep || NamesFeeder(received)))) {
            if (frame) Take(*frame);
            received.clear();
            outOfStep = false;
            return;
        }
        if (!std::exchange(outOfStep, true))
            ShowError(Format(u"%s: неверный кадр состояния дозатора (%s)", Project()->GetFullFBName(this),
                             QString::fromLatin1(received.toHex(' '))));
        received.remove(0, 1);
    }
}

void TLLDriver::Take(const TStateFrame& frame) {
    AENumber = frame.Block;
    FeederNumber = frame.Feeder;
    fStatus = frame.State.Status;
    fMass = frame.State.Mass;
    fCompPercent = frame.State.CompPercent;
    fLoadPercent = frame.State.LoadPercent;
    TReport& report = table[frame.Block - 1u][frame.Feeder - 1u];
    report.State = frame.State;
    report.Age.Start();
}
