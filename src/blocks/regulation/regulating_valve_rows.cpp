// What a regulating valve is called and what people are told about it.
#include "base/arithmetic.h"
#include "base/format.h"
#include "blocks/regulation/regulating_valve.h"
#include "engine/device.h"
#include "engine/naming.h"

namespace {

const TValueNames directives{{u"Закр."_s, u"Откр."_s, u"Рег."_s}, {}};
const TValueNames lockModes{{u"Только защиты (режим \"Блокировка\")"_s, u"Блокировка по ЛУ и защитам"_s,
                             u"Блокировка по управлению с НУ и защитам"_s, u"Блокировка по ЛУ, НУ и защитам"_s},
                            {}};
const TValueNames lockReasons{{u"из-за защит (режим \"Блокировка\")"_s, u"из-за логического управления"_s,
                               u"из-за управления с НУ"_s, u"из-за ЛУ и/или управления с НУ"_s},
                              {}};
const TValueNames alarms{{u"Нет аварии"_s,
                          u"Внутренняя авария клапана"_s,
                          u"Отказ датчика положения (ДП посередине)"_s,
                          u"Нет открытия"_s,
                          u"Нет закрытия"_s,
                          u"Двойной отказ"_s,
                          u"Нет сброса КВ0"_s,
                          u"Нет сброса КВ100"_s,
                          u"Нет включения КВ0"_s,
                          u"Нет включения КВ100"_s,
                          u"Самопроизвольный сход с КВ0"_s,
                          u"Самопроизвольный сход с КВ100"_s,
                          u"Самопроизвольная установка КВ0"_s,
                          u"Самопроизвольная установка КВ100"_s,
                          u"Самопроизвольное закрытие"_s,
                          u"Самопроизвольное открытие"_s,
                          u"Сработал момент закрытия"_s,
                          u"Сработал момент открытия"_s,
                          u"Выброс датчика положения (импульсная помеха)"_s,
                          u"Самоход датчика положения (дрейф)"_s,
                          u"Сбой датчика положения (слишком быстрое движение)"_s,
                          u"Не идет открытие (слишком медленное движение)"_s,
                          u"Не идет закрытие (слишком медленное движение)"_s,
                          u"Обрыв цепи (ниже нижнего предела) датчика положения"_s,
                          u"Перегрузка цепи (выше верхнего предела) датчика положения"_s,
                          u"Авария - перепутаны КВ"_s,
                          u"Отказ датчика положения (ДП в зоне КВ0)"_s,
                          u"Отказ датчика положения (ДП в зоне КВ100)"_s},
                         {}};

}  // namespace

TTypeDesc TIVC::Describe() {
    static const TValueNames states{
        {u"Закрыто"_s, u"Открывается"_s, u"Открыто"_s, u"Закрывается"_s, u"Регулирование"_s, u"Рег.пауза"_s},
        UluStates.Idents};
    std::vector<TCommandRow> commands = TUlu::StaticInfo().Commands;
    commands[ucStart - 1].Caption = u"Открыть"_s;
    commands[ucStop - 1].Caption = u"Закрыть"_s;
    commands.push_back({u"Стоп"_s, u"Stop"_s});
    commands.push_back({u"Разрешить регулирование с СУ"_s, u"EnaHighReg"_s});
    return {
        .Key = kyRegulatingValve,
        .Flags = fbLink,
        .Fields = {FieldAt(u"ADir"_s, u"Директива программы в авторежиме"_s, dtWorkData, fdtByte,
                           [](TFB& fb) -> void* { return &static_cast<TIVC&>(fb).ADir; })
                       .InPlaceOf<&TIVC::ADir>()
                       .Names(directives),
                   Again<TUlu>(u"BaseSt").Names(ClosedOpen),
                   Again<TUlu>(u"SSF").Names(ClosedOpen),
                   Again<TUlu>(u"Dir").Names(ClosedOpen),
                   Again<TUlu>(u"ILP").Names(ClosedOpen),
                   Again<TUlu>(u"AlarmNo").Names(alarms),
                   Again<TUlu>(u"State").Names(states),
                   F<&TIVC::CTm>(u"TM"_s, u"Время хода ИМ от 0% до 100% в тиках таймера"_s, dtTuning),
                   F<&TIVC::TLS>(u"TLS"_s, u"Показания таймера отработки в тиках таймера"_s, dtStatus)
                       .InPlaceOf<&TIVC::Tmr>(),
                   F<&TIVC::TMB>(u"TMB"_s, u"Контрольное время перевода в безопасное положение"_s, dtTuning),
                   F<&TIVC::LowSP>(u"LowSP"_s, u"SP для НУ в процентах или -1"_s, dtWorkData),
                   F<&TIVC::SPFB>(u"SPFB"_s, u"Уставка в кодах АЦП"_s, dtValueDirective),
                   F<&TIVC::FB>(u"FB"_s, u"Положение регулятора в кодах АЦП"_s, dtStatus),
                   F<&TIVC::TargetFB>(u"TargetFB"_s, u"Цель перемещения в кодах АЦП"_s, dtStatus),
                   F<&TIVC::RegLocked>(u"RegLocked"_s, u"Регулирование заблокировано"_s, dtSavedStatus),
                   F<&TIVC::FB0>(u"FB0"_s, u"Код АЦП в положении КВ0 (закрыто)"_s, dtTuning),
                   F<&TIVC::FB100>(u"FB100"_s, u"Код АЦП в положении КВ100 (открыто)"_s, dtTuning),
                   F<&TIVC::SW>(u"SW"_s, u"Выбег ИМ в кодах АЦП"_s, dtTuning),
                   F<&TIVC::Gap>(u"Gap"_s, u"Люфт ИМ в тиках таймера"_s, dtTuning),
                   F<&TIVC::wDB>(u"wDB"_s, u"Зона нечувствительности изменения уставки в кодах АЦП"_s, dtAutoTuning),
                   F<&TIVC::wTOff>(u"wTOff"_s,
                                   u"Время контроля схода с конечника без учета Gap и реверса в тиках таймера"_s,
                                   dtAutoTuning),
                   F<&TIVC::wDFB>(u"wDFB"_s, u"Предел расхождения сравниваемых оценок ДП в кодах АЦП"_s, dtAutoTuning),
                   F<&TIVC::wDOff>(u"wDOff"_s, u"Зона схода с конечника в кодах АЦП"_s, dtAutoTuning),
                   F<&TIVC::wDOn>(u"wDOn"_s, u"Зона установки конечника в кодах АЦП"_s, dtAutoTuning),
                   F<&TIVC::wNoReg>(u"wNoReg"_s, u"Зона отсутствия регулирования в кодах АЦП"_s, dtAutoTuning),
                   F<&TIVC::wLim>(u"wLim"_s, u"Зона неверного ДП в кодах АЦП"_s, dtAutoTuning),
                   F<&TIVC::wTSW>(u"wTSW"_s, u"Время контроля выбега"_s, dtAutoTuning),
                   F<&TIVC::AutoBaseSt>(u"AutoBaseSt"_s, u"Автоматический перевод в базовое состояние"_s, dtTuning),
                   F<&TIVC::LockMode>(u"LockMode"_s, u"Режим блокировки регулирования"_s, dtTuning).Names(lockModes),
                   F<&TIVC::DB>(u"DB"_s, u"Абсолютная зона нечувствительности изменения уставки в %"_s, dtTuningSU),
                   F<&TIVC::Prec>(u"Prec"_s, u"Точность датчика в %"_s, dtTuningSU),
                   F<&TIVC::FBMin>(u"FBMin"_s, u"Положение FB0 в физ. ед."_s, dtTuningSU),
                   F<&TIVC::FBMax>(u"FBMax"_s, u"Положение FB100 в физ. ед."_s, dtTuningSU),
                   F<&TIVC::AutoCorrect>(u"AutoCorrect"_s, u"Автоматическая коррекция настроек"_s, dtTuningSU),
                   F<&TIVC::SP>(u"SP"_s, u"Уставка в процентах"_s, dtCommandSU),
                   F<&TIVC::FBProc>(u"FBProc"_s, u"Положение регулятора в процентах"_s, dtStatusSU),
                   F<&TIVC::kToff>(u"kToff"_s, u"Коэффициент времени контроля схода с конечника"_s, dtTuningSU),
                   F<&TIVC::kDFb>(u"kDFb"_s, u"Коэффициент придела расхождения сравниваемых оценок"_s, dtTuningSU),
                   F<&TIVC::kDoff>(u"kDoff"_s, u"Коэффициент зоны схода с конечника"_s, dtTuningSU),
                   F<&TIVC::kDon>(u"kDon"_s, u"Коэффициент зоны установки с конечника"_s, dtTuningSU),
                   F<&TIVC::kNoReg>(u"kNoReg"_s, u"Коэффициент зоны отсутствия регулирования"_s, dtTuningSU),
                   F<&TIVC::kLim>(u"kLim"_s, u"Коэффициент зоны неверного ДП"_s, dtTuningSU)},
        .Refs =
            {R<&TIVC::S0In>(rkBoolIn, u"S0"_s, u"Состояние КВ0"_s, acSimulated).Trusted(),
             R<&TIVC::S1In>(rkBoolIn, u"S100"_s, u"Состояние КВ100"_s, acSimulated).Trusted(),
             R<&TIVC::Sensor>(rkFloatIn, u"FB"_s, u"Аналоговый датчик"_s, acSimulated).Trusted().Before<&TIVC::IL0In>(),
             R<&TIVC::AMS0In>(rkBoolIn, u"AMS0"_s, u"Момент закрытия"_s, acTrusted).Trusted().Before<&TIVC::IL0In>(),
             R<&TIVC::AMS1In>(rkBoolIn, u"AMS1"_s, u"Момент открытия"_s, acTrusted).Trusted().Before<&TIVC::IL0In>(),
             R<&TIVC::DO2>(rkBoolOut, u"DO2"_s, u"Дискретный выход быстрого перевода в базовое состояние"_s,
                           acOptionalRW),
             R<&TIVC::Limits>(rkFB, u"LimVect"_s, u"Вектор границ диагностики"_s, acOptionalSU).Target(kyValveLimits)},
        .Commands = std::move(commands),
        .WholeUndo = true};
}

QString TIVC::ValueName(int n, const TFieldValue& value) const {
    if (!IsField<&TIVC::TLS>(n)) return TUlu::ValueName(n, value);
    switch (value.Raw) {
        case tlStands: return u"Стоим"_s;
        case tlCoasts: return u"Выбег"_s;
        case tlBacklash: return u"Люфт"_s;
        default: return {};
    }
}

QString TIVC::ValueIdent(int n, const TFieldValue& value) const {
    return IsField<&TIVC::TLS>(n) ? ValueName(n, value) : TUlu::ValueIdent(n, value);
}

QString TIVC::AlarmText() const {
    QString text = TUlu::AlarmText();
    if (RegLocked) AddLine(text, u"Регулирование на СУ заблокировано "_s + lockReasons.Text(LockMode));
    if (DO2 && KnowsInput(RefNo<&TIVC::DO2>()) && !*DO2 && !HasFlag(fbLowerOnly) && Device() &&
        Device()->SimulateOnSU())
        AddLine(text, u"Быстрый возврат по пружине"_s);
    return text;
}

QString TIVC::CheckConfig() {
    QString text = TUlu::CheckConfig();
    const QString name = DescribeFB(this);
    const auto add = [&](QStringView pattern, const auto&... args) { AddLine(text, Format(pattern, name, args...)); };
    constexpr int leastSpan = 4000, noCode = 65535, lastCode = 65534;
    const int span = Span();

    if (span < leastSpan) add(u"В %s FB100(%d) должно быть больше FB0 (%d) минимум на %d", FB100, FB0, leastSpan);
    if (OutTyp != otReversing)
        add(u"В %s поле OutTyp обязательно должно быть установлено в <%s>", OutTypText(otReversing));
    if (wDB <= SW)
        add(u"В %s зона нечувствительности (поля DB и wDB, %d) должна быть больше выбега (поле SW, %d)", wDB, SW);
    if (FB0 == noCode)
        add(u"В %s положение KB0 (поле FB0, %d) не должно быть равно специальному значению %d. ", FB0, noCode);
    if (FB100 == noCode)
        add(u"В %s положение KB100 (поле FB100, %d) не должно быть равно специальному значению %d. ", FB100, noCode);
    if (FB0 <= wLim)
        add(u"ПРЕДУПРЕЖДЕНИЕ! В %s положение KB0 (поле FB0, %d) должно быть больше зоны неверного ДП (поле wLim, %d). "
            u"При такой настройке НЕВОЗМОЖНО диагностировать обрыв цепи ДП, а измерение положения FB0 будет неточным",
            FB0, wLim);
    if (lastCode - wLim <= FB100)
        add(u"ПРЕДУПРЕЖДЕНИЕ! В %s положение KB100 (поле FB100, %d) должно быть меньше %d (%d минус зона неверного ДП "
            u"(поле wLim, %d)). При такой настройке НЕВОЗМОЖНО диагностировать перегрузку цепи ДП, а измерение "
            u"положения FB100 будет неточным",
            FB100, lastCode - wLim, lastCode, wLim);
    if (FB0 <= wDOn)
        add(u"ПРЕДУПРЕЖДЕНИЕ! В %s положение KB0 (поле FB0, %d) должно быть больше зоны установки конечника (поле "
            u"wDon, %d). При такой настройке НЕВОЗМОЖНО диагностировать отказ КВ0, а измерение положения FB0 будет "
            u"неточным",
            FB0, wDOn);
    if (lastCode - wDOn <= FB100)
        add(u"ПРЕДУПРЕЖДЕНИЕ! В %s положение KB100 (поле FB100, %d) должно быть меньше %d (%d минус зона установки "
            u"конечника (поле wDon, %d)). При такой настройке НЕВОЗМОЖНО диагностировать отказ КВ100, а измерение "
            u"положения FB100 будет неточным",
            FB100, lastCode - wDOn, lastCode, wDOn);
    if (FB0 <= SW) add(u"В %s положение KB0 (поле FB0, %d) должно быть больше выбега (поле SW, %d).", FB0, SW);
    if (lastCode - SW <= FB100)
        add(u"В %s положение KB100 (поле FB100, %d) должно быть меньше %d (%d минус выбег (поле SW, %d)).", FB100,
            lastCode - SW, lastCode, SW);
    if (span <= 3 * wNoReg)
        add(u"В %s расстояние между конечниками(поля FB0 и FB100) должно быть больше трёх зон отсутствия регулирования "
            u"(поле wNoReg, %d)",
            wNoReg);
    if (wNoReg < wDOff)
        add(u"В %s зон отсутствия регулирования (поле wNoReg, %d) должно быть больше (или равно) зоне схода с "
            u"конечника (поле wDOff, %d)",
            wNoReg, wDOff);
    if (span != 0) {
        const qint64 leaving = Round<qint64>(double(wDOff) / span * CTm) + Gap;
        const int coasting = CoastTime();
        if (wTOff <= leaving)
            add(u"В %s зоны контроля конечника (поле wTOff, %d) должна быть больше %d", wTOff, leaving);
        if (wTSW < coasting)
            add(u"В %s время контроля выбега (поле wTSW, %d) должно быть больше %d тиков", wTSW, coasting - 1);
        const qint64 longest = qint64((65535 - double(Gap) / span) / (3 * double(DB) / 100 + 1));
        if (longest <= CTm)
            add(u"В %s время хода (поле TM, %d) должна быть меньше %d (при DB=%3.1f%%)", CTm, longest, double(DB));
    }
    if (AutoBaseSt && !RefAt(RefNo<&TIVC::DO2>()))
        add(u"В %s поле AutoBaseSt должно быть FALSE или назначена ссылка DO2");
    if (RefAt(RefNo<&TIVC::DO2>())) {
        if (TMB >= CTm / 5)
            add(u"В %s поле TMB (%3.2f) должно быть МЕНЬШЕ пятой части CTm (%3.2f)", TMB / 100.0, CTm / 5 / 100.0);
        else
            AddLine(text, CheckSpringTime(TMB));
    }
    if (FBMax <= FBMin)
        add(u"В %s Положение FB0 в физ. ед. (поле FBMin, %3.2f) должна быть меньше, чем положение FB100 в физ. ед. "
            u"(поле FBMin, %3.2f)",
            double(FBMin), double(FBMax));
    return text;
}
