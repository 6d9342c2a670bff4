// The driver's declaration, its commands and its cycle. The round of requests is in driver_steps.cpp.
#include "blocks/dosers/driver.h"

#include <cmath>

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/text.h"
#include "engine/naming.h"
#include "engine/project.h"

namespace {

const TValueNames doserOrderNames{{{},
                                   u"Пуск "_s,
                                   u"Останов"_s,
                                   u"Ввод нового процентного соотношения"_s,
                                   u"Сброс отказа"_s,
                                   u"Сброс массы"_s,
                                   u"Переход на работу с пульта"_s,
                                   u"Переход на работу с ЭВМ"_s,
                                   u"Переинициализация"_s},
                                  {}};
const TValueNames newSharesNames{
    {u"Новое процентное соотношение установлено"_s, u"Смена процентного соотношения компонентов"_s}, {}};
const TValueNames slowEntryNames{{{}, u"Оператор слишком долго вводит процентное соотношение"_s}, {}};
const TValueNames ioFailureNames{{u"Нет ошибок ввода-вывода"_s, u"Ошибка ввода/вывода"_s}, {}};
const TValueNames interlockAlarmNames{{u"Блокировка снята"_s, u"Блокировка установлена"_s}, {}};
const TValueNames instrumentNames{{u"Восстановление прибора \"ВАНТОР\""_s, u"Отказ прибора \"ВАНТОР\""_s}, {}};
const TValueNames lineRunsNames{{u"Дозатор стоит"_s, u"Дозатор работает"_s}, {}};
const TValueNames beltRunsNames{{u"Лента стоит"_s, u"Лента работает"_s}, {}};
const TValueNames interlockNames{{u"Сброшены условия блокировки"_s, u"Установлены условия блокировки"_s}, {}};

template <auto M>
TRefRow FeederRef(int k) {
    return R<M>(rkFB, Format(u"Feeders%d", k), Format(u"Дозатор %d", k), acOptional).Target(TFeeder::StaticInfo().Key);
}

constexpr int DoserMenuBit(TDoserCommand command) {
    return 1 << (command - 1);
}

}  // namespace

TTypeDesc TDriver::Describe() {
    return {
        {fkUlu, 6},
        fbUpperOnly,
        {F<&TDriver::Sim>(u"Sim"_s, u"Переменная для имитации"_s, dtTuning),
         F<&TDriver::Nfdrs>(u"Nfdrs"_s, u"Количество дозаторов"_s, dtComputed),
         F<&TDriver::FB>(u"FB"_s, u"Текущая производительность"_s, dtStatus),
         F<&TDriver::FBIntegr>(u"FBIntegr"_s, u"Интегральная производительность "_s, dtTEP),
         F<&TDriver::SP>(u"SP"_s, u"Внешняя уставка"_s, dtStatus),
         F<&TDriver::Tgr>(u"Tgr"_s, u"Время смены уставок"_s, dtTuning),
         F<&TDriver::ADir>(u"ADir"_s, u"Команда авторежима вкл/выкл"_s, dtCommandSU),
         F<&TDriver::FQR>(u"FQR"_s, u"Команда- сброс отказа"_s, dtComputed),
         F<&TDriver::FSP>(u"FSP"_s, u"Команда- новое значение уставки процента"_s, dtCommandSU).Names(newSharesNames),
         F<&TDriver::TMdl>(u"TMdl"_s, u"Время между опросом состояния"_s, dtTuning),
         F<&TDriver::AL_SLEEP>(u"AL_SLEEP"_s, u"Аларм-слишком долго меняются уставки"_s, dtAlarm).Names(slowEntryNames),
         F<&TDriver::AL_IOFAIL>(u"AL_IOFAIL"_s, u"Аларм-ошибка ввода-вывода"_s, dtAlarm).Names(ioFailureNames),
         F<&TDriver::AL_IL>(u"AL_IL"_s, u"Аларм- останов по блокировке"_s, dtAlarm).Names(interlockAlarmNames),
         F<&TDriver::AL_STOP>(u"AL_STOP"_s, u"Аларм- аварийный останов"_s, dtAlarm),
         F<&TDriver::AL_ESC>(u"AL_ESC"_s, u"Аларм- отказ прибора <<Вантор>>"_s, dtAlarm).Names(instrumentNames),
         F<&TDriver::S1>(u"S1"_s, u"Состояние: останов/работа"_s, dtStatus).Names(lineRunsNames),
         F<&TDriver::S2>(u"S2"_s, u"Состояние ленты останов/работа"_s, dtStatus).Names(beltRunsNames),
         F<&TDriver::L0>(u"L0"_s, u"Блокировка в 0"_s, dtStatus).Names(interlockNames),
         F<&TDriver::FRM>(u"FRM"_s, u"Сброс набранной массы"_s, dtComputed),
         F<&TDriver::HourMass>(u"HourMass"_s, u"Масса, набранная за 1 час"_s, dtTEP),
         F<&TDriver::EU>(u"EU"_s, u"Единицы измерения"_s, dtSetPoint),
         F<&TDriver::UseTime>(u"UseTime"_s, u"Количество секунд, которое дозблок проработал за период вычисления ТЭП"_s,
                              dtTEP),
         F<&TDriver::AEDISCR>(u"AEDISCR"_s, u"Коэффициент умножения набранной массы дозатора"_s, dtTuning),
         F<&TDriver::ManualMode>(u"ManualMode"_s, u"Выбран ручной режим управления"_s, dtStatus),
         F<&TDriver::Mass_old>(u"Mass_old"_s, u"FBIntegr старое"_s, dtComputed),
         F<&TDriver::SaveToFlash>(u"SaveToFlash"_s, u"Записывать или нет во Flash"_s, dtTuningSU)},
        {R<&TDriver::IL0>(rkBool, u"IL0"_s, u"Блокировка"_s, acOptional),
         R<&TDriver::AISP>(rkFloat, u"AISP"_s, u"Переменная-задатчик"_s, acRequired), FeederRef<&TDriver::Feeders1>(1),
         FeederRef<&TDriver::Feeders2>(2), FeederRef<&TDriver::Feeders3>(3),
         R<&TDriver::Port>(rkFB, u"Port"_s, u"COM-порт"_s, acOptional).Target(fkPort),
         R<&TDriver::LLManager>(rkFB, u"LLManager"_s, u"ФБ-Менеджер"_s, acOptional).Target(TLLDriver::StaticInfo().Key),
         Ref(rkLong, u"TrCmd"_s, u"Канал передачи команд"_s, acOptional)},
        {{u"Пуск"_s},
         {u"Останов"_s},
         {u"Новое процентное соотношение"_s},
         {u"Сброс отказа"_s},
         {u"Сброс массы"_s},
         {u"Работа с пульта"_s},
         {u"Работа от ЭВМ"_s},
         {u"Переинициализация"_s}}};
}

QString TDriver::CommandList(TCommandListKind kind) const {
    if (kind == cmdTable) return TFBObj::CommandList(cmdCaptions).section(u';', 0, dcResetMass - 1);
    return TFBObj::CommandList(kind);
}

QString TDriver::ValueName(int n, const TFieldValue& value) const {
    if (IsField<&TFBObj::Command>(n)) return doserOrderNames.Text(value.Whole());
    const TFieldRow* row = TypeInfo().Field(n);
    if (row && row->Values) return row->Values->Text(value.Raw != 0);
    return TFBObj::ValueName(n, value);
}

QString TDriver::CheckConfig() {
    QString text;
    if (RefAt(RefNo<&TDriver::Port>()).Index == 0 && RefAt(RefNo<&TDriver::LLManager>()).Index == 0)
        text = (Project() ? Project()->GetFullFBName(this) : Name()) + u" Не указан порт ввода-вывода"_s;
    if (AEDISCR == 0) AddLine(text, Format(u"В %s не задан AEDISCR: массы останутся нулевыми", DescribeFB(this)));
    if (Nfdrs == MaxFeeders && Tgr == 0)
        AddLine(text, Format(u"В %s не задано время Tgr: ввод долей сразу сбрасывается", DescribeFB(this)));
    return text;
}

void TDriver::ResetTEPField(int n) {
    if (IsField<&TDriver::HourMass>(n)) Mass_old = FBIntegr, HourMass = 0;
    if (IsField<&TDriver::UseTime>(n)) UseTime = 0;
}

// ── Life ────────────────────────────────────────────────────────────────────────────────────────────────────────────

void TDriver::InitRefs() {
    TFBObj::InitRefs();
    Nfdrs = quint8(MaxFeeders - std::ranges::count(Feeders(), nullptr));
    FollowPeer();
}

void TDriver::Done() {
    worker.reset();
    TFBObj::Done();
}

// A form's copy of the driver never talks to the plant.
void TDriver::FollowPeer() {
    static const int commandRef = StaticInfo().RefNamed(u"TrCmd");
    TPeer now{.Simulated = IsSimulated(), .Feeders = Feeders()};
    if (!now.Simulated && !IsWorkingCopy()) {
        now.Manager = LLManager;
        now.Block = LLManager ? int(RefAt(commandRef).Field) : 0;
        now.Port = LLManager ? nullptr : Port;
    }
    if (now == peer) return;
    peer = now;
    Reinitialise();
    order = orNone;
    otherCounters = true;
    words.clear();
    sinceTold.Reset();
}

void TDriver::Reinitialise() {
    sinceSimulated = {};
    DropRequest();
    DoubtState();
}

void TDriver::DropRequest() {
    if (worker) worker->Cancel();
    if (request && (request->Code == drStart || request->Code == drStop)) Tell(request->Code == drStart);
    request.reset();
    PollNext();
}

// ── Commands ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TDriver::ExecCommand(int n) {
    if (IsField<&TDriver::ADir>(n) && !ADir) TakeCommand(false);
    if (IsField<&TDriver::FSP>(n)) OrderShares(FSP);
    if (!IsField<&TFBObj::Command>(n)) return;
    FollowPeer();
    const qint32 word = std::exchange(Command, 0);
    switch (quint8(word)) {
        case dcNone: return;
        case dcStart: return TakeCommand(true);
        case dcStop: return TakeCommand(false);
        case dcNewShares: return OrderShares(true);
        case dcResetFault:
            FQR = true;
            alarmsCleared = false;
            break;
        case dcResetMass: FRM = true; break;
        case dcManual:
            SetKept<&TDriver::ManualMode>(true);  // a restart must not start the line beside whoever works it
            Reinitialise();
            // He hands it back as it is. But a stop that has not been seen to work stays due.
            if (ADir || !AnyFeeder(fsFeederRuns)) order = orNone;
            break;
        case dcComputer: SetKept<&TDriver::ManualMode>(false); break;
        case dcReinitialise:
            Reinitialise();
            if (Port && !IsWorkingCopy() && Port->Connected == psConnected) Port->Close();
            AL_IOFAIL = false;
            return;
        case dcSetPoint: lastSP = NAN; return;  // the set point is due again
    }
    if (peer.Manager) PassToManager(word);
}

void TDriver::OrderShares(bool ordered) {
    FSP = sharesOrdered = ordered;
    shares = {};
    shareDue = {};
    sharesRefused = false;
}

// The shares are taken in the cycle after their order, since a program may give both in any sequence. What is entered
// later waits for an order of its own, however long these take to get through. Either all of them fit, or none is sent.
void TDriver::TakeOrderedShares() {
    if (!std::exchange(sharesOrdered, false)) return;
    AL_SLEEP = false;
    if (entryTimer.Running()) EndEntries();
    TakeShares();
}

void TDriver::TakeShares() {
    for (int k = 1; k <= MaxFeeders; ++k) {
        if (!Feeder(k)) continue;
        const float share = Feeder(k)->EdVal;
        shares[size_t(k - 1)] = share;
        shareDue[size_t(k - 1)] = true;
        sharesRefused |= peer.Manager ? !ShareWord(k, share) : !PercentDigits(share);
    }
}

bool TDriver::SharesAddUp() const {
    double sum = 0;
    for (const TFeeder* feeder : Feeders())
        if (feeder) sum += feeder->EdVal;
    return std::fabs(100 - sum) < 0.0001;
}

// ── The cycle ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TDriver::Serve() {
    if (!AISP) return;
    if (std::isfinite(*AISP)) SP = *AISP;
    FollowPeer();
    if (!peer.Simulated && !peer.Manager && !peer.Port) return;
    if (!Ok) BeginServing();
    OfferCommands();
    if (ProjectState().ShiftEnd) massResetReq = true;
    if (!ManualMode) WatchInterlock();
    TakeOrders();
    HandOverWords();
    if (ManualMode) {
        DropRequest();
        AL_IOFAIL = false;
        if (peer.Port && peer.Port->Connected != psClosed) peer.Port->Close();
        return;
    }
    WatchEntries();
    TakeOrderedShares();
    if (peer.Port && !PortIsReady()) return;

    if (SecondFlag() && S1) UseTime += 1;
    if (FBIntegr < 0.001) Mass_old = std::min(Mass_old, FBIntegr);
    Guarded(u"TDriver.HourMass", this, [this] { HourMass = Narrow<float>(double(FBIntegr) - Mass_old); });
    RunStep();

    if (peer.Manager) WatchReports();
    if (setPointRefused || sharesRefused) AL_IOFAIL = true;
    FSP = FSP && (AnyShareIsDue() || !words.empty());
}

void TDriver::BeginServing() {
    Ok = true;
    Command = 0;
    AL_IOFAIL = AL_STOP = false;
    massResetReq = false;
    Mass_old = Narrow<float>(double(FBIntegr) - HourMass);  // as the feeders do
    Reinitialise();
    order = orNone;
    entryTimer.Stop();
}

void TDriver::OfferCommands() {
    int mask = DoserMenuBit(dcResetFault) | DoserMenuBit(dcReinitialise) | DoserMenuBit(S1 ? dcStop : dcStart) |
               DoserMenuBit(ManualMode ? dcComputer : dcManual);
    if (SecurityLevel() >= smTuning) mask |= DoserMenuBit(dcResetMass);
    if (Nfdrs >= MaxFeeders && SharesAddUp()) mask |= DoserMenuBit(dcNewShares);
    MenuMask = quint16(mask);
}

// A dialogue does not go on over a new connection.
bool TDriver::PortIsReady() {
    if (peer.Port->Connected != psConnected) {
        if (request || peer.Port->Connected == psTimeout) Failed();
        DoubtState();
        DropRequest();
    }
    if (peer.Port->EnsureConnected()) return true;
    if (peer.Port->Connected != psConnecting) Failed();
    return false;
}

// It may last a single cycle, and stops the line whatever that seems to do. But what has not been heard yet stops none
// that may be running. What has just been heard counts from the next cycle on, when the programs know of it, too.
void TDriver::WatchInterlock() {
    if (!IL0) return;
    const bool heard = std::exchange(hears, hears || HasHeard(*this));
    const bool stands = KnowsItsState() && !S1, before = L0;
    L0 = AL_IL = *IL0 && (heard || stands);
    if (L0) ADir = false;
    if (L0 && !before) Order(false);
}

// Three shares are entered one by one and then ordered; of two, one gives the other.
void TDriver::WatchEntries() {
    for (const TFeeder* feeder : Feeders()) {
        if (!feeder || !feeder->Edited) continue;
        if (Nfdrs == 2) ShareBetweenTwo(*feeder);
        if (Nfdrs == MaxFeeders && !entryTimer.Running()) {
            AL_SLEEP = false;
            entryTimer.Start();
        }
    }
    if (entryTimer.Running() && !sharesOrdered && qint64(entryTimer.Elapsed()) >= Tgr) {
        AL_SLEEP = true;
        EndEntries();
    }
}

void TDriver::ShareBetweenTwo(const TFeeder& edited) {
    const float rest = 100 - edited.EdVal;
    for (TFeeder* feeder : Feeders())
        if (feeder && feeder != &edited) feeder->Set<&TFeeder::EdVal>(rest);
    EndEntries();
    OrderShares(true);
}

void TDriver::EndEntries() {
    entryTimer.Stop();
    for (TFeeder* feeder : Feeders())
        if (feeder) feeder->Edited = false;
}
