#include "blocks/cement/basins/mechanism.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "blocks/cement/basins/basin_complex.h"
#include "engine/project.h"

TTypeDesc TMechSt::Describe() {
    return {
        {fkPoint, 4},
        fbNoFlags,
        {F<&TMechSt::Sim>(u"Sim"_s, u"Имитация алармов"_s, dtTuning),
         F<&TMechSt::XT>(u"XT"_s, u"Состояние"_s, dtStatus),
         F<&TMechSt::VMill>(u"VMill"_s, u"Производительность (мкуб/час)"_s, dtTuning),
         F<&TMechSt::SelfBit>(u"SelfBit"_s, u"Бит самоидентификации"_s, dtTuning),
         F<&TMechSt::Typ>(u"Typ"_s, u"Тип:0-неопредлен, 1-мельница, 2-насос"_s, dtEditor),
         F<&TMechSt::UseTime>(u"UseTime"_s, u"Количество секунд, которое мотор проработал за период вычисления ТЭП"_s,
                              dtTEP)},
        {R<&TMechSt::MechOn>(rkBoolIn, u"MechOn"_s, u"Датчик работы"_s, acRequired),
         R<&TMechSt::BC>(rkFB, u"BC"_s, u"Агрегат-менеджер(комплекс бассейнов)"_s, acOptional).Target(kyBasComplex)}};
}

void TMechSt::InitRefs() {
    TFBObj::InitRefs();
    const int complex = RefNo<&TMechSt::BC>();
    if (!BC && RefTarget(complex).FB) Refs[size_t(complex - 1)] = {};
}

void TMechSt::Serve() {
    if (!std::exchange(Ok, true)) {
        XT = false;
        return;
    }
    if (SecondFlag() && XT) UseTime += 1;
    Assert(Typ <= pump);
    if (Typ != undefined && !Simulated() && MechOn) XT = bool(*MechOn);

    const TShare share = XT && BC ? TShare{BC->GlobalId(), Typ, SelfBit, VMill} : TShare();
    if (share == given) return;
    Book(std::exchange(given, {}), false);
    Book(share, true);
    given = share;
}

void TMechSt::Book(const TShare& share, bool running) const {
    auto* complex = dynamic_cast<TBasComplex*>(Project()->FBByGlobalId(share.ComplexId));
    if (!complex) return;
    const auto marked = [&](qint32 mask) { return running ? mask | share.Bit : mask & ~share.Bit; };
    if (share.Kind == mill) {
        complex->VMills = Narrow<float>(complex->VMills + (running ? share.Output : -share.Output));
        complex->Mills = marked(complex->Mills);
    } else if (share.Kind == pump) {
        complex->Pumps = marked(complex->Pumps);
        complex->Raise(vmNoRoom);
    }
}

void TMechSt::ExecCommand(int n) {
    enum { switchOff = 1, switchOn };
    if (IsField<&TFBObj::Command>(n) && Simulated() && (Command == switchOff || Command == switchOn))
        XT = Command == switchOn;
}

void TMechSt::ResetTEPField(int n) {
    if (IsField<&TMechSt::UseTime>(n)) UseTime = 0;
}

QString TMechSt::CommandList(TCommandListKind kind) const {
    return kind == cmdCaptions ? u"Выключить в режиме имитации ;Включить в режиме имитации ;"_s : QString();
}

QString TMechSt::ValueName(int n, const TFieldValue& value) const {
    return n > FixedFields() ? TFBObj::ValueName(n, value) : QString();
}

QString TMechSt::CheckConfig() {
    const QString fullName = Project() ? Project()->GetFullFBName(this) : Name();
    if (Typ == undefined) return Format(u"ФБ %s Неопределенный тип механизма( %d )", fullName, int(Typ));
    return Typ > pump ? JoinLines(fullName, u"Типа механизма может принимать значения ( 0 1 2)"_s) : QString();
}
