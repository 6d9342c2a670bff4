#include "blocks/aggregates/unit_aggregate.h"

#include <algorithm>

#include "base/format.h"
#include "engine/naming.h"

template <auto Master, auto Input>
void* TUluAgr::StateAt(TFB& fb) {
    auto& agr = static_cast<TUluAgr&>(fb);
    if (agr.MasterUlu) return &(agr.MasterUlu->*Master);
    const TBool* state = (agr.*Input).Get();
    agr.noState = false;
    return state ? const_cast<TBool*>(state) : &agr.noState;
}

void* TUluAgr::ModeAt(TFB& fb) {
    auto& agr = static_cast<TUluAgr&>(fb);
    if (agr.MasterUlu) return &agr.MasterUlu->Mode;
    agr.noMode = 0;
    return agr.groupModeIn ? const_cast<quint8*>(agr.groupModeIn.Get()) : &agr.noMode;
}

TTypeDesc TUluAgr::Describe() {
    return {
        {fkAggregate, 3},
        fbNoFlags,
        {FieldAt(u"ADir"_s, u"Директива программы в авторежиме"_s, dtCommandSU, fdtBool,
                 [](TFB& fb) -> void* {
                     auto& agr = static_cast<TUluAgr&>(fb);
                     return agr.MasterUlu ? &agr.MasterUlu->ADir : &agr.ownDirective;
                 })
             .Names(OffOn),
         FieldAt(u"Dir"_s, u"Текущая директива"_s, dtStatus, fdtBool, StateAt<&TUlu::Dir, &TUluAgr::DirIn>)
             .Names(OffOn),
         FieldAt(u"SSF"_s, u"Состояние"_s, dtStatus, fdtBool, StateAt<&TUlu::SSF, &TUluAgr::SSFIn>).Names(OffOn),
         FieldAt(u"GS"_s, u"Идет переключение"_s, dtStatus, fdtBool, StateAt<&TUlu::GS, &TUluAgr::GSIn>).Names(NoYes),
         FieldAt(u"Mode"_s, u"Текущий режим работы"_s, dtStatus, fdtByte, ModeAt).Names(UluModes)},
        {R<&TUluAgr::MasterUlu>(rkFB, u"MasterUlu"_s, u"Главное УЛУ"_s, acOptional).Target(grControlUnits),
         R<&TUluAgr::GroupMode>(rkFB, u"GroupMode"_s, u"IL OR - сумматор состояний ФБ"_s, acOptional)
             .Target(kyGroupMode),
         R<&TUluAgr::DirIn>(rkBool, u"Dir"_s, u"Текущая директива"_s, acOptional),
         R<&TUluAgr::SSFIn>(rkBool, u"SSF"_s, u"Состояние"_s, acOptional),
         R<&TUluAgr::GSIn>(rkBool, u"GS"_s, u"Идет переключение"_s, acOptional)},
        {},
        true};
}

void TUluAgr::InitRefs() {
    TAgr::InitRefs();
    groupModeIn.Bind(GroupMode ? GroupMode->Field(GroupMode->FieldNumberByName(u"Mode")) : TTarget());
}

void TUluAgr::Serve() {
    TAgr::Serve();
    if (!MasterUlu) return;
    Command = MasterUlu->Command;
    MenuMask = MasterUlu->MenuMask;
    SureMenuMask = MasterUlu->SureMenuMask;
}

void TUluAgr::ExecCommand(int n) {
    if (IsField<&TFBObj::Command>(n) && MasterUlu)
        MasterUlu->Set<&TFBObj::Command>(Command);  // which also sends it down, if it runs there
}

QString TUluAgr::CheckConfig() {
    const bool master(RefAt(RefNo<&TUluAgr::MasterUlu>()));
    const bool others = std::ranges::count_if(Refs, [](TFBAddr a) { return bool(a); }) > (master ? 1 : 0);
    if (master != others) return {};
    return Format(u"В %s должна быть назначена либо сcылка на УЛУ, либо все остальные ссылки.", DescribeFB(this));
}
