#include "blocks/logic/discrete_point.h"

namespace {

enum : quint8 { aiNever, aiOff, aiOn };

const TValueNames alarmConditions{{u"Никогда"_s, u"XI = 0"_s, u"XI = 1"_s}, {}};

}  // namespace

TTypeDesc TDPoint::Describe() {
    return {{fkPoint, 1},
            fbLink,
            {F<&TDPoint::XT>(u"XT"_s, u"Текущее значение входного сигнала"_s, dtStatus),
             F<&TDPoint::XI>(u"XI"_s, u"Фильтрованное значение входного сигнала"_s, dtStatus),
             F<&TDPoint::Sim>(u"Sim"_s, u"Разрешение ручного ввода значения"_s, dtTuning),
             F<&TDPoint::XSim>(u"XSim"_s, u"Заданное оператором значение"_s, dtSetPoint),
             F<&TDPoint::AlarmIf>(u"AlarmIf"_s, u"Условие установки тревоги"_s, dtEditor).Names(alarmConditions),
             F<&TDPoint::Alarm>(u"Alarm"_s, u"Тревога"_s, dtAlarm),
             F<&TDPoint::Inverse>(u"Inverse"_s, u"Инверсия входного сигнала"_s, dtEditor),
             F<&TDPoint::FilterTime>(u"FilterTime"_s, u"Время фильтрации входного сигнала"_s, dtEditor),
             F<&TDPoint::Importance>(u"AlarmLevel"_s, u"Уровень важности тревоги"_s, dtEditorSU).Names(AlarmLevels)},
            {R<&TDPoint::DI>(rkBool, u"DI"_s, u"Дискретная переменная"_s, acOptional)}};
}

void TDPoint::Start() {
    XT = false;
    if (!DI) Sim = true;
}

void TDPoint::Serve() {
    if ((!DI && !Sim) || RunsElsewhere()) return;
    XT.Byte = (Sim ? XSim : *DI).Byte ^ Inverse.Byte;
    if (!Ok) {
        Ok = true;
        Take();
    } else if (bool(XT) == bool(XI)) {
        filter.Reset();
    } else if (FilterTime != 0 && filter.IsZero()) {
        filter.Start();
    } else if (FilterTime == 0 || filter.Elapsed() >= quint32(FilterTime)) {
        Take();
    }
}

void TDPoint::Take() {
    XI = XT;
    filter.Reset();
    Assert(AlarmIf <= aiOn, u"Неверное условие тревоги"_s);
    Alarm = AlarmIf != aiNever && bool(XI) == (AlarmIf == aiOn);
}

void TDPoint::ExecCommand(int) {
    Assert(Command >= 0 && Command <= 2, u"Неизвестная команда"_s);
    if (Command != 0) XSim = Command == 2;
}

// Without an input there is only the operator's value.
bool TDPoint::Accepts(int n, TFieldValue& value) {
    const bool endsSimulation = IsField<&TDPoint::Sim>(n) && !value.Raw;
    return !(endsSimulation && !DI) && TFBObj::Accepts(n, value);
}

quint8 TDPoint::FieldAlarmState(int) const {
    if (AlarmIf == aiNever || AlarmIf > aiOn) return 0;
    return bool(XI) == (AlarmIf == aiOn) ? Importance : 1;
}
