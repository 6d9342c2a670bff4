// Orders to control units, as the program of their plant gives them.
#include "blocks/drives/control_unit.h"
#include "blocks/logic/group_mode.h"
#include "blocks/st_library/library.h"

namespace {

// The directive of the program; the unit follows it in automatic mode.
template <bool On>
void Direct(TStCall& call) {
    BlockArg<TDoFB>(call, 1).ADir = On;
}

template <qint32 Command>
void Order(TStCall& call) {
    BlockArg(call, 1).Set<&TFBObj::Command>(Command);
}
constexpr qint32 permitRegulation = 10;  // of a regulating valve

}  // namespace

TStRows UnitProcedures() {
    const QString module = u"QXSTUlu"_s, name = u"GroupMode"_s;
    const TStParam driven{rkFB, name, u"ФБ УЛУ или пульсогенератор"_s, pmRef, fkTypeGroup, grUnitsAndPulses},
        unit{rkFB, name, u"ФБ УЛУ"_s, pmRef, fkTypeGroup, grControlUnits},
        valve{rkFB, name, u"Регулируемый клапан"_s, pmRef, kyRegulatingValve.Kind, kyRegulatingValve.Type};
    return {
        TStRow(12, u"Start"_s, module, u"Запустить мотор"_s, rkNone, {driven}, Direct<true>),
        TStRow(13, u"Stop"_s, module, u"Остановить мотор"_s, rkNone, {driven}, Direct<false>),
        TStRow(12, u"Open"_s, module, u"Открыть клапан"_s, rkNone, {driven}, Direct<true>),
        TStRow(13, u"Close"_s, module, u"Закрыть клапан"_s, rkNone, {driven}, Direct<false>),
        TStRow(12, u"TurnOn"_s, module, u"Запустить насос"_s, rkNone, {driven}, Direct<true>),
        TStRow(13, u"TurnOff"_s, module, u"Остановить насос"_s, rkNone, {driven}, Direct<false>),
        TStRow(14, u"UluLsTrustOff"_s, module, u"Отключить имитацию местного режима"_s, rkNone, {unit},
               [](TStCall& call) {
                   auto& unit = BlockArg<TUlu>(call, 1);
                   if (const int key = unit.LocalKeyRef()) unit.SetRefTrustMode(key, tmTrue);
               }),
        TStRow(51, u"CmdOpen"_s, module, u"Команда - открыть (запустить) УЛУ"_s, rkNone, {unit}, Order<ucStart>),
        TStRow(52, u"CmdClose"_s, module, u"Команда - закрыть (остановить) УЛУ"_s, rkNone, {unit}, Order<ucStop>),
        TStRow(53, u"CmdPermitReq"_s, module, u"Команда - разрешить регулирование"_s, rkNone, {valve},
               Order<permitRegulation>),
        TStRow(15, u"OnMarsh"_s, u"QXSTILOR"_s, u"Запустить по On-карте"_s, rkNone,
               {{rkFB, name, u"ФБ GroupMode"_s, pmRef, kyGroupMode.Kind, kyGroupMode.Type}},
               [](TStCall& call) {
                   if (call.FB(1)) BlockArg<TGroupMode>(call, 1).StartNext();
               }),
    };
}
