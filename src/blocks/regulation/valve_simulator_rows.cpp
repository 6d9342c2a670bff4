#include "blocks/drives/discrete_output.h"
#include "blocks/regulation/valve_simulator.h"

namespace {

const TValueNames motions{{u"Стоять"_s, u"Открыть"_s, u"Закрыть"_s, u"Ошибка(оба)!"_s}, {}};
const TValueNames positionModes{{u"Норма"_s, u"Внешняя"_s}, {}};
const TValueNames outputModes{{u"Норма"_s, u"Off"_s, u"On"_s, u"Дребезг"_s}, {}};

struct TOutputText {
    QString Name, Caption;
};
const TOutputText outputs[TIvcI::outputCount] = {{u"S0"_s, u"Выход конечника Закрыто"_s},
                                                 {u"S1"_s, u"Выход конечника Открыто"_s},
                                                 {u"S2"_s, u"Выход датчика \"включено\""_s},
                                                 {u"WS0"_s, u"Выход путевого выключателя закрытия"_s},
                                                 {u"WS1"_s, u"Выход путевого выключателя открытия"_s},
                                                 {u"AMS"_s, u"Выход общего датчика момента"_s},
                                                 {u"TS"_s, u"Выход теплового реле"_s},
                                                 {u"OS"_s, u"Превышение продолжительности включений"_s},
                                                 {u"MS"_s, u"Превышение количества включений"_s},
                                                 {u"AMS0"_s, u"Выход датчика момента закрытия"_s},
                                                 {u"AMS1"_s, u"Выход датчика момента открытия"_s},
                                                 {u"LS"_s, u"Выход ключа МПУ"_s},
                                                 {u"RS"_s, u"Выход готовности УЛУ"_s},
                                                 {u"AL"_s, u"Выход внутреннего отказ устройства"_s}};

// Three rows for each output: its value, its mode and where it goes.
template <size_t I>
TIvcI::TSignal& Output(TFB& fb) {
    return static_cast<TIvcI&>(fb).Outputs[I];
}
template <size_t I>
TFieldRow ValueRow() {
    return FieldAt(outputs[I].Name, outputs[I].Caption, dtStatus, fdtBool,
                   [](TFB& fb) -> void* { return &Output<I>(fb).Value; });
}
template <size_t I>
TFieldRow ModeRow() {
    return FieldAt(outputs[I].Name + u"Mode"_s, u"Режим выхода "_s + outputs[I].Caption.section(u' ', 1), dtSetPoint,
                   fdtByte, [](TFB& fb) -> void* { return &Output<I>(fb).Mode; })
        .Names(outputModes);
}
template <size_t I>
TRefRow TargetRow() {
    TRefRow row = Ref(rkBoolOut, outputs[I].Name, outputs[I].Caption, acOptionalRW);
    row.Bind = [](TFB& fb, const TTarget& target) { Output<I>(fb).Target.Bind(target); };
    return row;
}
template <size_t... I>
void AddOutputs(TTypeDesc& desc, std::index_sequence<I...>) {
    const auto position = std::ranges::find(desc.Fields, u"CurTemp"_s, &TFieldRow::Name);
    const auto modes = desc.Fields.insert(position, {ValueRow<I>()...});
    desc.Fields.insert(std::ranges::find(modes, desc.Fields.end(), u"Stone"_s, &TFieldRow::Name), {ModeRow<I>()...});
    (desc.Refs.push_back(TargetRow<I>()), ...);
}

}  // namespace

TTypeDesc TIvcI::Describe() {
    TTypeDesc desc{
        {fkUlu, 18},
        fbLink,
        {F<&TIvcI::TM>(u"TM"_s, u"Время хода ИМ от 0% до 100% в тиках таймера"_s, dtTuning),
         F<&TIvcI::TMB>(u"TMB"_s, u"Время быстрого перевода в безопасное положение"_s, dtTuning),
         F<&TIvcI::FB0>(u"FB0"_s, u"Положении 0% (закрыто) в кодах АЦП"_s, dtTuning),
         F<&TIvcI::FB100>(u"FB100"_s, u"Положении 100% (открыто) в кодах АЦП"_s, dtTuning),
         F<&TIvcI::WSC>(u"WSC"_s, u"Положение WS0 в кодах АЦП"_s, dtTuning),
         F<&TIvcI::WSO>(u"WSO"_s, u"Положении WS1 в кодах АЦП"_s, dtTuning),
         F<&TIvcI::SafePos>(u"SafePos"_s, u"Безопасное положение в кодах АЦП"_s, dtTuning),
         F<&TIvcI::SW>(u"SW"_s, u"Выбег ИМ в кодах АЦП"_s, dtTuning),
         F<&TIvcI::Gap>(u"Gap"_s, u"Люфт ИМ в тиках таймера"_s, dtTuning),
         F<&TIvcI::Dev>(u"Dev"_s, u"Максимальное случайное отклонение в кодах АЦП"_s, dtTuning),
         F<&TIvcI::MaxTemp>(u"MaxTemp"_s, u"Максимально допустимая \"температура\""_s, dtTuning),
         F<&TIvcI::MaxOver>(u"MaxOver"_s, u"Максимально допустимая \"перегрузка\" в тиках таймера"_s, dtTuning),
         F<&TIvcI::MaxOnTime>(u"MaxOnTime"_s, u"Максимальная паспортная продолжительность включений в %"_s, dtTuning),
         F<&TIvcI::MinPeriod>(u"MinPeriod"_s, u"Минимальный средний период между включениям в тиках таймера"_s,
                              dtTuning),
         F<&TIvcI::FBScan>(u"FBScan"_s, u"Период между передачей FB в тиках таймера"_s, dtTuning),
         F<&TIvcI::KBScan>(u"KBScan"_s, u"Период между передачей КВ в тиках таймера"_s, dtTuning),
         F<&TIvcI::InpScan>(u"InpScan"_s, u"Период между анализом входов в тиках таймера"_s, dtTuning),
         F<&TIvcI::KBOff>(u"KBOff"_s, u"Зона (гистерезис) КВ в кодах АЦП"_s, dtTuning),
         F<&TIvcI::AMSOff>(u"AMSOff"_s, u"Отступ датчиков моментов в тиках таймера"_s, dtTuning),
         F<&TIvcI::OutTyp>(u"OutTyp"_s, u"Тип управления"_s, dtEditor).Names(*Again<TDoFB>(u"OutTyp").Values),
         F<&TIvcI::Close>(u"Close"_s, u"Вход команды Закрыть"_s, dtValueDirective),
         F<&TIvcI::Open>(u"Open"_s, u"Вход команды Открыть"_s, dtValueDirective),
         F<&TIvcI::Quick>(u"Quick"_s, u"Вход команды быстрого перехода в базовое состояние"_s, dtValueDirective),
         F<&TIvcI::Cmd>(u"Cmd"_s, u"Команда (стоять, открывать, закрывать)"_s, dtValueDirective).Names(motions),
         F<&TIvcI::State>(u"State"_s, u"Состояние (стоит, открывается, закрывается)"_s, dtStatus).Names(motions),
         F<&TIvcI::SimPos>(u"SimPos"_s, u"Положение регулятора в тиках таймера"_s, dtComputed),
         F<&TIvcI::SimFB>(u"SimFB"_s, u"Положение регулятора без учёта шума в кодах АЦП"_s, dtStatus),
         F<&TIvcI::FB>(u"FB"_s, u"Положение регулятора в кодах АЦП"_s, dtStatus),
         F<&TIvcI::CurTemp>(u"CurTemp"_s, u"Текущая \"температура\""_s, dtStatus),
         F<&TIvcI::CurOver>(u"CurOver"_s, u"Текущая общая \"перегрузка\" в тиках таймера"_s, dtStatus),
         F<&TIvcI::CurOnTime>(u"CurOnTime"_s, u"Текущая продолжительность включений в %"_s, dtStatus),
         F<&TIvcI::CurPeriod>(u"CurPeriod"_s, u"Текущий период между включенияи в тиках таймера"_s, dtStatus),
         F<&TIvcI::FBMode>(u"FBMode"_s, u"Режим положения регулятора"_s, dtSetPoint).Names(positionModes),
         F<&TIvcI::Stone>(u"Stone"_s, u"Положение камня в кодах АЦП или 0"_s, dtSetPoint),
         F<&TIvcI::StoneKind>(u"StoneKind"_s, u"Торможение на камне, раз"_s, dtSetPoint),
         F<&TIvcI::FBProc>(u"FBProc"_s, u"Положение регулятора в процентах"_s, dtStatusSU),
         F<&TIvcI::FBMin>(u"FBMin"_s, u"Положение FB0 в физ. ед."_s, dtTuningSU),
         F<&TIvcI::FBMax>(u"FBMax"_s, u"Положение FB100 в физ. ед."_s, dtTuningSU)},
        {R<&TIvcI::closeIn>(rkBoolIn, u"Close"_s, u"Вход Закрывать"_s, acTrusted).Trusted(),
         R<&TIvcI::openIn>(rkBoolIn, u"Open"_s, u"Вход Открывать"_s, acTrusted).Trusted(),
         R<&TIvcI::quickIn>(rkBoolIn, u"Quick"_s, u"Вход быстрого перехода в базовое состояние"_s, acTrusted).Trusted(),
         R<&TIvcI::sensor>(rkFloatOut, u"FB"_s, u"Аналоговый датчик"_s, acOptionalRW)}};
    AddOutputs(desc, std::make_index_sequence<outputCount>());
    return desc;
}

// The captions of the inputs depend on OutTyp, that of FB on FBMode.
const TFieldInfo* TIvcI::OwnFieldInfo(int n) const {
    static const auto other = [](int field, TDataType type, const QString& caption) {
        TFieldInfo info = *StaticInfo().Field(field);
        info.DataType = type;
        info.Caption = caption;
        return info;
    };
    static const TFieldInfo single = other(FieldNo<&TIvcI::Close>(), dtValueDirective, u"Вход (единственный)"_s),
                            unused = other(FieldNo<&TIvcI::Open>(), dtValueDirective, u"Неиспользуемый вход"_s),
                            external =
                                other(FieldNo<&TIvcI::FB>(), dtWorkData, u"Внешнее положение регулятора в кодах АЦП"_s);
    if (IsField<&TIvcI::Close>(n) && !HasTwoInputs()) return &single;
    if (IsField<&TIvcI::Open>(n) && !HasTwoInputs()) return &unused;
    if (IsField<&TIvcI::FB>(n) && External()) return &external;
    return TFB::OwnFieldInfo(n);
}

const TRefInfo* TIvcI::RefInfo(int n) const {
    static const auto other = [](int ref, const QString& caption) {
        TRefInfo info = *StaticInfo().Ref(ref);
        info.Caption = caption;
        return info;
    };
    static const TRefInfo single = other(RefNo<&TIvcI::closeIn>(), u"Вход (единственный)"_s),
                          unused = other(RefNo<&TIvcI::openIn>(), u"Неиспользуемый Вход"_s);
    static const TRefInfo external{rkInt, u"FB"_s, u"Внешнее положение регулятора"_s};
    if (n == RefNo<&TIvcI::closeIn>() && !HasTwoInputs()) return &single;
    if (n == RefNo<&TIvcI::openIn>() && !HasTwoInputs()) return &unused;
    if (n == RefNo<&TIvcI::sensor>() && External()) return &external;
    return TFB::RefInfo(n);
}
