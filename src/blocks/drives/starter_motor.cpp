#include "blocks/drives/starter_motor.h"

#include "base/arithmetic.h"

namespace {

// Codes 2 and 3 begin with a Latin letter, as those of the plain motor.
const TValueNames starterAlarms{
    {u"Нет аварии"_s, u"Внутренняя авария мотора"_s, u"Cамопроизвольный пуск"_s, u"Cамопроизвольный останов"_s,
     u"Нет пуска"_s, u"Нет останова"_s, u"Самопроизвольный вход в режим"_s, u"Самопроизвольный ухода из режима"_s,
     u"Нет входа в режим"_s, u"Нет ухода из режима"_s},
    {}};

}  // namespace

TTypeDesc TStarterMotor::DescribeMotor(TFBKey key, std::vector<TFieldRow> fields, std::vector<TRefRow> refs) {
    fields.push_back(Again<TUlu>(u"AlarmNo").Names(starterAlarms));
    fields.push_back(F<&TMtr2::TAct>(u"TAct"_s, u"Контрольное время срабатывания пускателя"_s, dtTuning));
    fields.push_back(F<&TMtr2::TKB>(u"TKB"_s, u"Последнее срабатывания пускателя"_s, dtStatus));
    fields.push_back(F<&TMtr2::S0>(u"MotorON"_s, u"Мотор включён"_s, dtStatus).Names(OffOn));
    return {key, fbLink, std::move(fields), std::move(refs)};
}

TTypeDesc TMtr2::Describe() {
    return DescribeMotor(
        {fkUlu, 10}, {},
        {R<&TMtr2::S0In>(rkBoolIn, u"S0"_s, u"Датчик обратной связи (блок-контакт)"_s, acSimulated).Trusted(),
         R<&TMtr2::S1In>(rkBoolIn, u"S1"_s, u"УЛУ в режиме"_s, acSimulated).Trusted()});
}

TTypeDesc TMtr3::Describe() {
    return DescribeMotor(
        {fkUlu, 11}, {F<&TMtr3::OneFromTwo>(u"OneFromTwo"_s, u"Использовать один (любой) датчик"_s, dtEditor)},
        {R<&TMtr3::S0In>(rkBoolIn, u"S0"_s, u"Датчик обратной связи"_s, acSimulated).Trusted(),
         R<&TMtr3::S1In>(rkBoolIn, u"S1"_s, u"УЛУ в режиме 1"_s, acSimulated).Trusted(),
         R<&TMtr3::S2In>(rkBoolIn, u"S2"_s, u"УЛУ в режиме 2"_s, acSimulated).Trusted().Before<&TMtr3::IL0In>()});
}

void TStarterMotor::Start() {
    TUlu::Start();
    StarterOn = true;
    ContactPoint = TAct / 2;
}

void TStarterMotor::EstimateState() {
    const bool on = lastDirective == drClrOuts || lastDirective == drSet1;
    if (on != StarterOn) {
        StarterOn = on;
        ContactPoint =
            qint32(std::clamp<qint64>(qint64(PosTicks) + (on ? TAct / 2 : -(TAct / 2)), 1, std::max(CTm, 1)));
    }
    S0 = S0In ? bool(*S0In) : PosTicks >= ContactPoint;
    S1 = ReadMode();
}

// The real machine stands while it is simulated, so its second signal would never come.
void TMtr3::SwitchSimulation() {
    SwitchSimulationTo(SimulatedTrust() | Trust(RefNo<&TMtr3::S2In>(), tmNone));
}

void TMtr3::EstimateState() {
    TStarterMotor::EstimateState();
    S2 = S2In ? bool(*S2In) : PosTicks >= (StarterOn ? qint64(CTm) - TAct / 2 : TAct / 2);
}

void TStarterMotor::Supervise() {
    if (Dir != SSF && !GS) TKB = 0;
    TAnyMotor::Supervise();
}

void TStarterMotor::StarterTurned() {
    if (AlarmNo == (SSF ? maNoStop : maNoStart)) ClearAlarm();
    if (TKB == 0) TKB = Narrow<quint16>(Tmr.Elapsed());
}
