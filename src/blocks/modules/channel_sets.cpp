#include "blocks/modules/channel_sets.h"

#include "blocks/modules/dispatcher.h"
#include "engine/used_targets.h"

namespace {

constexpr quint16 discreteFormVersion = 2, analogFormVersion = 1;

TFieldRow DataArrivedRow() {
    return F<&TFBIO::DataArrived>(u"DataArrived"_s, u"Пришли новые данные"_s, dtWorkData);
}

TFieldRow ChannelWordRow(const QString& name, TDataType type) {
    return F<&TFBIOBool::Word>(name, u"Слово со значением всех каналов вместе"_s, type);
}

TFieldInfo AsSigned(TFieldInfo info) {
    info.Storage = fdtInt;
    return info;
}

TFieldInfo AsValueDirective(TFieldInfo info) {
    info.DataType = dtValueDirective;
    return info;
}

template <class Fn>
void ForEachMachine(const TFBIO& module, Fn&& fn) {
    module.Device()->ForEachFB([&](TFB& fb) {
        if (auto* machine = dynamic_cast<TMachine*>(&fb)) fn(*machine);
    });
}

void ExpectFormVersion(TByteReader& file, quint16 version) {
    const quint16 stored = file.U16();
    Assert(stored == version, u"Неизвестная версия данных УСО"_s);
}

}  // namespace

bool OutputsLeaveRemotely(const TFBIO& module) {
    return !module.SimulateOnSU() && module.Dispatcher && module.Dispatcher->HasFlag(fbLowerOnly) &&
           !module.HasFlag(fbLowerOnly);
}

bool OutputsEnabled(const TFBIO& module) {
    if (!module.Dispatcher) return false;
    const TDevice& controller = *module.Dispatcher->Device();
    return module.Remote ? controller.CanRemoteOutput : controller.CanLocalOutput;
}

// ── Discrete channels ───────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TFBIOBool::Describe() {
    return {{fkModule, 0},
            fbLink,
            {F<&TFBIOBool::Inverse>(u"Inverse"_s, u"Битовая маска для инверсии значений каналов"_s, dtAutoProject)}};
}

QString TFBIOBool::ChannelName(int i) const {
    const bool inverted = i >= 1 && i <= 16 && Inverse >> (i - 1) & 1;
    return inverted ? TFBIO::ChannelName(i) + u'i' : TFBIO::ChannelName(i);
}

void TFBIOBool::MarkChannelsSent() {
    TChannelBank::MarkChannelsSent();
    SentWord = Word & ChannelMask();
}

void TFBIOBool::PackWord() {
    Word = 0;
    for (int bit = 0; bit < WordChannels(); ++bit)
        if (Values[size_t(bit)]) Word |= quint16(1 << bit);
}

bool TFBIOBool::SettleWord() {
    const quint16 written = Word & ChannelMask();
    PackWord();
    if (Word == agreedWord && written != agreedWord) UnpackWord(Word = written);
    agreedWord = Word;
    return Word != SentWord || ValuesDiffer();
}

void TFBIOBool::Unpack(quint16 word, std::span<TBool> channels) const {
    for (int bit = 0; bit < WordChannels(); ++bit) channels[size_t(bit)] = (word >> bit & 1) != 0;
}

void TFBIOBool::LoadChannelForm(TByteReader& file) {
    ExpectFormVersion(file, discreteFormVersion);
    Inverse = file.U16();
}

void TFBIOBool::SaveChannelForm(TByteWriter& file) const {
    file.U16(discreteFormVersion);
    file.U16(Inverse);
}

TTypeDesc TFBIOBoolInp::Describe() {
    return {
        kyBoolInputs,
        fbLink,
        {ChannelWordRow(u"DI"_s, dtStatus),
         F<&TFBIOBoolInp::Filtered>(u"Filtered"_s, u"Программная фильтрация дребезга"_s, dtTuning), DataArrivedRow()}};
}

void TFBIOBoolInp::ChannelsReceived() {
    PackWord();
    MarkChannelsSent();
}

void TFBIOBoolInp::SetRawWord(quint16 raw) {
    DataArrived = true;
    RawWord = raw;
    const quint16 now = raw ^ Inverse, before = std::exchange(debounceWord, now);
    // Filtered, a bit takes a new value only when two reads in a row agree.
    Word = Filtered && Ok ? (now & before) | ((now ^ before) & Word) : now;
    UnpackWord(Word);
}

TFBIOBoolOut* TFBIOBoolInp::PairedOut() const {
    if (!Dispatcher) return nullptr;
    for (TFBIO* other : Dispatcher->Modules())
        if (other->Type == ioDO && other->UnitNo == UnitNo) return static_cast<TFBIOBoolOut*>(other);
    return nullptr;
}

TTypeDesc TFBIOBoolOut::Describe() {
    return {
        .Key = kyBoolOutputs, .Flags = fbLink, .Fields = {ChannelWordRow(u"DO"_s, dtCommand)}, .OutputModule = true};
}

const TFieldInfo* TFBIOBoolOut::OwnFieldInfo(int n) const {
    static const TFieldInfo remote = AsValueDirective(*StaticInfo().Field(FieldNo<&TFBIOBool::Word>()));
    return Remote && n == remote.Number ? &remote : TFB::OwnFieldInfo(n);
}

void TFBIOBoolOut::Start() {
    TOutputGate::Start();
    PackWord();
    controllerStarts.reset();
}

// What had run behind the controller has fallen off, and the blocks are served before it gets its outputs.
void TFBIOBoolOut::Serve() {
    if (!Remote || !ControllerHadNoPower()) return TOutputGate::Serve();
    Held.WasAway(Order());
    TellMachines();
}

bool TFBIOBoolOut::ControllerHadNoPower() {
    const TDevice& controller = *Device();
    if (!controller.CanRemoteOutput) return false;
    const auto known = std::exchange(controllerStarts, controller.LowResetCount);
    return known && known != controllerStarts && controller.LowResetByPower;
}

void TFBIOBoolOut::ReadBack(quint16 raw, bool first) {
    HeardTimer.Start();
    SentWord = (raw ^ Inverse) & ChannelMask();
    Unpack(SentWord, SentValues);
    if (first) Held.Taken(SentOrder());
    Held.Told(SentOrder());
    if (Held.HasLost() && PollState != plReset) SetPollState(plBack);
    if (!first) return;
    if (!Device()->CanLocalOutput) {
        UnpackWord(Word = SentWord);
        SettleWord();  // what a block changes from now on is an order
        if (Word && Project()->IsNewBuild) DropUnused();
    }
    ForEachMachine(*this, [areOn = Outputs(SentWord)](TMachine& machine) { machine.TakeOverOutputs(areOn); });
}

// The drive that was on an output may have moved to another with the new build, or be gone.
void TFBIOBoolOut::DropUnused() {
    const QSet<const void*> used = UsedTargets(*Project());
    if (used.contains(static_cast<TFB*>(this)) || used.contains(&Word)) return;
    for (int i = 0; i < WordChannels(); ++i)
        if (!used.contains(&Values[size_t(i)])) Values[size_t(i)] = false;
}

TMachine::TOutputs TFBIOBoolOut::Outputs(quint16 channels) const {
    return [this, channels](const TOut<TBool>& output) {
        for (int i = 0; i < WordChannels(); ++i)
            if (output.Get() == &Values[size_t(i)]) return (channels >> i & 1) != 0;
        return false;
    };
}

void TFBIOBoolOut::TellMachines() {
    const auto its = Outputs(0xFFFF), orderedOn = Outputs(Held.TakeLost() & Order());
    ForEachMachine(*this, [&](TMachine& machine) { machine.ModuleLost(its, orderedOn); });
}

bool TFBIOBoolOut::HasLatePush() {
    const quint16 late = Held.Late(Order());
    bool has = false;
    if (late) ForEachMachine(*this, [&](TMachine& machine) { has = has || machine.IsPushedBy(Outputs(late)); });
    return has;
}

void TFBIOBoolOut::ReconsiderPushes() {
    const quint16 late = Held.Late(Order());
    if (late) ForEachMachine(*this, [&](TMachine& machine) { machine.OutputsLate(Outputs(late)); });
}

// ── 16-bit codes ────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TFBIOFlt::Describe() {
    return {{fkModule, 0},
            fbLink,
            {F<&TFBIOFlt::IsWord>(u"IsWord"_s, u"Канал типа Word, а не Integer"_s, dtAutoProject),
             F<&TFBIOFlt::MinValue>(u"MinValue"_s, u"Минимум диапазона значения канала"_s, dtAutoProject),
             F<&TFBIOFlt::MaxValue>(u"MaxValue"_s, u"Максимум диапазона значения канала"_s, dtAutoProject)}};
}

const TFieldInfo* TFBIOFlt::OwnFieldInfo(int n) const {
    static const TFieldInfo signedEnds[] = {AsSigned(*StaticInfo().Field(FieldNo<&TFBIOFlt::MinValue>())),
                                            AsSigned(*StaticInfo().Field(FieldNo<&TFBIOFlt::MaxValue>()))};
    for (const TFieldInfo& end : signedEnds)
        if (!IsWord && n == end.Number) return &end;
    return TFB::OwnFieldInfo(n);
}

void TFBIOFlt::Start() {
    const bool stored = IsWord;
    TFBIO::Start();
    // Whoever is bound to a channel has noted whether it is signed, and the dispatcher may know better than the file.
    if (stored != IsWord && InProject()) Project()->InitAllRefs();
}

void TFBIOFlt::SetRange(const TCodeRange& range) {
    IsWord = range.IsWord;
    MinValue = quint16(range.Min);
    MaxValue = quint16(range.Max);
}

void TFBIOFlt::LoadChannelForm(TByteReader& file) {
    ExpectFormVersion(file, analogFormVersion);
    IsWord.Byte = file.U8();
}

void TFBIOFlt::SaveChannelForm(TByteWriter& file) const {
    file.U16(analogFormVersion);
    file.U8(IsWord.Byte);
}

TTypeDesc TFBIOFltInp::Describe() {
    return {kyCodeInputs, fbLink, {DataArrivedRow()}};
}

// What no module has told yet reads like a broken wire. A signed 0 would be the middle of the range, a likely value.
void TFBIOFltInp::Start() {
    TFBIOFlt::Start();
    if (SimPrj()) return;  // no module will ever answer, and broken wires would stop the simulated plant
    std::replace(Values.begin(), Values.begin() + ChannelCount(), quint16(0), MinValue);
    MarkChannelsSent();
}

TTypeDesc TFBIOFltOut::Describe() {
    return {.Key = kyCodeOutputs, .Flags = fbLink, .OutputModule = true};
}

// ── Floats ──────────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TFBIORealInp::Describe() {
    return {kyRealInputs, fbLink, {DataArrivedRow()}};
}

TTypeDesc TFBIORealOut::Describe() {
    return {.Key = kyRealOutputs, .Flags = fbLink, .OutputModule = true};
}
