#include "blocks/modules/module.h"

#include <QRegularExpression>

#include "base/arithmetic.h"
#include "base/format.h"
#include "blocks/modules/dispatcher.h"
#include "engine/image.h"
#include "engine/naming.h"
#include "engine/original.h"

namespace {

constexpr quint8 namesFollow = 254, noNamesFollow = 255;
constexpr int failuresInASeries = 3;

template <class T>
void CountUp(T& counter) {
    if (counter < std::numeric_limits<T>::max()) ++counter;
}

}  // namespace

TTypeDesc TFBIO::Describe() {
    using T = TFBIO;
    return {{fkModule, 0},
            fbLink,
            {F<&T::UnitType>(u"UnitType"_s, u"Тип УСО"_s, dtAutoProject),
             F<&T::UnitNo>(u"UnitNo"_s, u"Номер УСО"_s, dtTuning),
             F<&T::Prop1>(u"Prop1"_s, u"Первое свойство УСО"_s, dtAutoProject),
             F<&T::Prop2>(u"Prop2"_s, u"Второе свойство УСО"_s, dtAutoProject),
             F<&T::Speed>(u"Speed"_s, u"Скорость порта"_s, dtAutoProject),
             F<&T::Channels>(u"Channels"_s, u"Количество каналов"_s, dtComputedBoth),
             F<&T::MinNoServe>(u"MinNoServe"_s, u"Пауза между опросами"_s, dtTuning),
             F<&T::MaxNoServe>(u"MaxNoServe"_s, u"Максимальное время между опросами"_s, dtTuning),
             F<&T::MaxTimeout>(u"MaxTimeout"_s, u"Время ожидания ответа УСО"_s, dtTuning),
             F<&T::WathcDogTime>(u"WathcDogTime"_s, u"Время между оповещениями WatchDog"_s, dtTuning),
             F<&T::MaxWatchDog>(u"MaxWatchDog"_s, u"Время срабатывания WatchDog на УСО"_s, dtTuning),
             F<&T::Al_NoServ>(u"Al_NoServ"_s, u"Нет опроса УСО"_s, dtAlarm).Alarm(5),
             F<&T::Al_TimeOut>(u"Al_TimeOut"_s, u"Таймаут от УСО"_s, dtAlarm).Alarm(4),
             F<&T::Al_WatchDog>(u"Al_WatchDog"_s, u"Мог сработать WatchDog в УСО"_s, dtAlarm).Alarm(4),
             F<&T::Al_Error>(u"Al_Error"_s, u"Ошибка в команде УСО"_s, dtAlarm).Alarm(4),
             F<&T::Al_Checksum>(u"Al_Checksum"_s, u"Ошибка контрольной суммы"_s, dtAlarm).Alarm(4),
             F<&T::Al_NoData>(u"Al_NoData"_s, u"Нет данных (по разным причинам)"_s, dtAlarm).Alarm(4),
             F<&T::AL_SlowServ>(u"AL_SlowServ"_s, u"Редкий опрос"_s, dtAlarm).Alarm(4),
             F<&T::SeqErrors>(u"SeqErrors"_s, u"Количество последовательных отказов"_s, dtAlarm).Alarm(2),
             F<&T::NNoServ>(u"NNoServ"_s, u"Количество запаздываний опроса"_s, dtAlarm).Alarm(2),
             F<&T::NTimeOut>(u"NTimeOut"_s, u"Количество таймаутов"_s, dtAlarm).Alarm(2),
             F<&T::NWatchDog>(u"NWatchDog"_s, u"Количество возможных срабатываний WatchDоg"_s, dtAlarm).Alarm(2),
             F<&T::NError>(u"NError"_s, u"Количество ошибок ввода-вывода"_s, dtAlarm).Alarm(2),
             F<&T::NChecksum>(u"NChecksum"_s, u"Количество ошибок контрольной суммы"_s, dtAlarm).Alarm(2),
             F<&T::FstChanNum>(u"FstChanNum"_s, u"Сдвиг номеров каналов"_s, dtAutoProjectSU),
             F<&T::ChanNames>(u"ChanNames"_s, u"Имена каналов (через запятую)"_s, dtEditorSU)},
            {Ref(rkFB, u"Disp"_s, u"Диспетчер ввода-вывода"_s, acRequired).Target(fkDispatcher)}};
}

// ── Life ────────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBIO::InitRefs() {
    static const int reference = StaticInfo().RefNamed(u"Disp");
    if (IsWorkingCopy()) return;  // it must never be polled, and asks its original's dispatcher for lists and names
    auto* named = dynamic_cast<TFBDisp*>(RefTarget(reference).FB);
    if (Dispatcher && Dispatcher != named) Dispatcher->RemoveModule(*this);
    if (named) named->AddModule(*this);
}

void TFBIO::Start() {
    if (Dispatcher) Dispatcher->ModuleStarted(*this);
    ApplyChannelNames();
    MarkChannelsSent();
    ClearCounters();
}

void TFBIO::Done() {
    if (Dispatcher) Dispatcher->RemoveModule(*this);
    TFB::Done();
}

// ── Channels ────────────────────────────────────────────────────────────────────────────────────────────────────────

int TFBIO::FieldNoToChanNo(int n) {
    return Narrow<quint8>(256 - n);
}

// Or nobody here polls it.
bool TFBIO::KnowsItsState() const {
    return Ok || !HeardTimer.Running() || (Dispatcher && Dispatcher->RunsElsewhere());
}

void TFBIO::SetChannels(int count) {
    if (count < 0 || count > ChannelCapacity()) ThrowOutOfRange();
    if (count != Channels) ClearChannels();
    Channels = quint8(count);
}

void TFBIO::SetChildCount(int layout) {
    SetChannels(layout & 0xFF);
    FstChanNum = quint8(layout >> 8);
}

QStringView TFBIO::NamePrefix() const {
    static constexpr QStringView prefixes[] = {u"DI", u"DO", u"AI", u"AO", u"RI", u"RO"};
    return Type >= ioDI && Type <= ioRO ? prefixes[Type - ioDI] : QStringView();
}

void TFBIO::ApplyChannelNames() {
    static const QRegularExpression separator(u",|\r\n?|\n"_s);
    channelNames = QString(ChanNames).replace(u' ', u'_').split(separator);
    if (channelNames.last().isEmpty()) channelNames.removeLast();
}

QString TFBIO::ChannelName(int i) const {
    if (const QString given = channelNames.value(i - 1); !given.isEmpty()) return given;
    const TFBDisp* dispatcher = OriginalOf(*this).Dispatcher;
    return dispatcher ? dispatcher->ChannelName(*this, i) : TFBDisp::NumberedChannelName(*this, i);
}

TTarget TFBIO::ChannelField(int n) {
    if (!IsChannelField(n)) return {};
    return {this, nullptr, ChannelValueAddr(FieldNoToChanNo(n)), ChannelStorageKind()};
}

QString TFBIO::ChannelFieldName(int n) const {
    return IsChannelField(n) ? ChannelName(FieldNoToChanNo(n)) : QString();
}

// ── Fields ──────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TFBIO::Accepts(int n, TFieldValue& value) {
    if (IsField<&TFBIO::Channels>(n)) SetChannels(int(value.Raw));  // while the old count can still be compared
    return TFB::Accepts(n, value);
}

void TFBIO::FieldWritten(int n) {
    TFB::FieldWritten(n);
    if (IsField<&TFBIO::ChanNames>(n)) ApplyChannelNames();
}

QString TFBIO::ValueName(int n, const TFieldValue& value) const {
    if (!IsField<&TFBIO::UnitType, &TFBIO::Prop1, &TFBIO::Prop2>(n)) return TFB::ValueName(n, value);
    const TFBDisp* dispatcher = OriginalOf(*this).Dispatcher;
    if (!dispatcher) return {};
    const TModuleChoices choices = IsField<&TFBIO::UnitType>(n) ? dispatcher->UnitTypeList(this)
                                   : IsField<&TFBIO::Prop1>(n)  ? dispatcher->Prop1Values(*this)
                                                                : dispatcher->Prop2Values(*this);
    return choices.TextOf(int(value.Whole()));
}

QString TFBIO::CheckConfig() {
    ApplyChannelNames();
    const qsizetype names = channelNames.size();
    if (names == 0 || names == Channels) return {};
    if (names < Channels)
        return Format(u"ПРЕДУПРЕЖДЕНИЕ: в %s заданы имена не для всех %d каналов, а только для %d", DescribeFB(this),
                      Channels, names);
    return Format(u"В %s задано %d имён, хотя есть только %d каналов", DescribeFB(this), names, Channels);
}

void TFBIO::BeforeLoadFields(TByteReader& file, quint32 flags) {
    if (!(flags & sfNames) || file.AtEnd()) return;
    const quint8 mark = file.U8();
    if (mark < namesFollow) return file.Seek(file.Pos() - 1);  // an older file has no such block
    ChanNames = mark == namesFollow ? file.LongStr() : QString();
    ApplyChannelNames();
    LoadChannelForm(file);
}

void TFBIO::BeforeSaveFields(TByteWriter& file, quint32 flags) {
    if (!(flags & sfNames)) return;
    file.U8(ChanNames.isEmpty() ? noNamesFollow : namesFollow);
    if (!ChanNames.isEmpty()) file.LongStr(ChanNames);
    SaveChannelForm(file);
}

void TFBIO::Define(const QString& what, const QString& text) {
    if (what != u"model") return TFB::Define(what, text);
    if (!Dispatcher) throw EError(Format(u"У %s нет диспетчера, который знает модели", DescribeFB(this)));
    const TModuleChoices models = Dispatcher->UnitTypeList(this);
    const auto model = std::ranges::find(models.Items, text, &TModuleChoice::Text);
    if (model == models.Items.end()) {
        QStringList known;
        for (const TModuleChoice& each : models.Items) known << each.Text;
        throw EError(
            Format(u"Диспетчер не знает модели %s для %s, есть: %s", text, DescribeFB(this), known.join(u", ")));
    }
    UnitType = quint8(model->Value);
    Prop1 = quint16(Dispatcher->Prop1Values(*this).Default);
    Prop2 = quint16(Dispatcher->Prop2Values(*this).Default);
}

// ── The exchange ────────────────────────────────────────────────────────────────────────────────────────────────────

// An alarm with what counts it: how often it has come to this module and to all, and how many modules have it now.
struct TFBIO::TAlarm {
    TBool TFBIO::*Flag;
    quint8 TFBDisp::*Modules;
    quint16 TFBIO::*Count = nullptr;
    quint16 TFBDisp::*Total = nullptr;
};

const TFBIO::TAlarm TFBIO::lateAlarm{&TFBIO::Al_NoServ, &TFBDisp::NoServs, &TFBIO::NNoServ, &TFBDisp::NNoServ},
    TFBIO::timeoutAlarm{&TFBIO::Al_TimeOut, &TFBDisp::TimeOuts, &TFBIO::NTimeOut, &TFBDisp::NTimeOut},
    TFBIO::watchdogAlarm{&TFBIO::Al_WatchDog, &TFBDisp::WatchDogs, &TFBIO::NWatchDog, &TFBDisp::NWatchDog},
    TFBIO::errorAlarm{&TFBIO::Al_Error, &TFBDisp::Errors, &TFBIO::NError, &TFBDisp::NError},
    TFBIO::checksumAlarm{&TFBIO::Al_Checksum, &TFBDisp::Checksums, &TFBIO::NChecksum, &TFBDisp::NChecksum},
    TFBIO::slowAlarm{&TFBIO::AL_SlowServ, &TFBDisp::SlowServs};

void TFBIO::SetAlarm(const TAlarm& alarm, bool on) {
    const bool changes = on != std::exchange(this->*alarm.Flag, on);
    if (on && alarm.Count) CountUp(this->*alarm.Count);
    if (!Dispatcher) return;
    if (on && alarm.Total) CountUp(Dispatcher->*alarm.Total);
    quint8& modules = Dispatcher->*alarm.Modules;
    if (changes && on) CountUp(modules);
    if (changes && !on && modules > 0) --modules;
}

void TFBIO::UpdateSlowServ(bool failed) {
    if (failed)
        CountUp(SeqErrors);
    else if (!AL_SlowServ)
        SeqErrors = 0;
    SetAlarm(slowAlarm, failed ? SeqErrors >= failuresInASeries : Al_TimeOut || Al_Checksum || Al_Error);
}

void TFBIO::SetFailure(const TAlarm& alarm, bool on) {
    UpdateSlowServ(on);
    SetAlarm(alarm, on);
}

void TFBIO::SetError(bool on) {
    SetFailure(errorAlarm, on);
}
void TFBIO::SetChecksumError(bool on) {
    SetFailure(checksumAlarm, on);
}
void TFBIO::SetTimeout(bool on) {
    SetFailure(timeoutAlarm, on);
}
void TFBIO::SetNoServ() {
    SetAlarm(lateAlarm, true);
}
void TFBIO::ClearNoServ() {
    SetAlarm(lateAlarm, false);
}
void TFBIO::SetWatchDog() {
    SetAlarm(watchdogAlarm, true);
}

void TFBIO::ClearWatchDogAndError() {
    SetAlarm(watchdogAlarm, false);
    SetAlarm(errorAlarm, false);
}

void TFBIO::WithdrawAlarms() {
    for (const TAlarm& alarm : {lateAlarm, timeoutAlarm, watchdogAlarm, errorAlarm, checksumAlarm, slowAlarm})
        SetAlarm(alarm, false);
}

void TFBIO::ClearCounters() {
    Al_NoServ = Al_TimeOut = Al_WatchDog = Al_Error = Al_Checksum = AL_SlowServ = Al_NoData = false;
    SeqErrors = NNoServ = NTimeOut = NWatchDog = NError = NChecksum = 0;
}

void TFBIO::SetPollState(TPollState state) {
    if (Dispatcher) Dispatcher->ModuleStateChanged(*this, state);
    PollState = state;
    StateTimer.Start();
}
