#include "blocks/logic/group_mode.h"

#include "base/format.h"
#include "blocks/drives/control_unit.h"
#include "engine/device.h"
#include "engine/naming.h"

TTypeDesc TGroupMode::Describe() {
    return {
        kyGroupMode,
        fbLink,
        {F<&TGroupMode::State>(u"ILstate"_s, u"Блокировка"_s, dtStatus),
         F<&TGroupMode::BitStates>(u"ILbitStates"_s, u"Маска состояний блокировки"_s, dtStatus),
         F<&TGroupMode::NRstate>(u"NRstate"_s, u"Неисправен"_s, dtStatus),
         F<&TGroupMode::NRbitStates>(u"NRbitStates"_s, u"Маска состояний \"Неисправен\""_s, dtStatus),
         F<&TGroupMode::LocState>(u"LocState"_s, u"Местный режим"_s, dtStatus),
         F<&TGroupMode::LocBitStates>(u"LocBitStates"_s, u"Маска состояний \"Местный режим\""_s, dtStatus),
         F<&TGroupMode::AlmState>(u"AlmState"_s, u"Авария"_s, dtStatus),
         F<&TGroupMode::AlmBitStates>(u"AlmBitStates"_s, u"Маска состояний \"Авария\""_s, dtStatus),
         F<&TGroupMode::Mode>(u"Mode"_s, u"Суммарный режим работы"_s, dtStatus).Names(UluModes),
         F<&TGroupMode::AutoState>(u"AutoState"_s, u"Авторежим или включено"_s, dtStatus),
         F<&TGroupMode::AutoBitStates>(u"AutoBitStates"_s, u"Маска состояний \"Авторежим или включено\""_s, dtStatus),
         F<&TGroupMode::OnState>(u"OnState"_s, u"Группа включена"_s, dtStatus),
         F<&TGroupMode::OnBitStates>(u"OnBitStates"_s, u"Маска состояний \"Группа включена\""_s, dtStatus)}};
}

const TRefInfo* TGroupMode::RefInfo(int n) const {
    static const TRefInfo unit{rkFB, {}, u"УЛУ"_s, fkTypeGroup, grUnitsAndGroups, acRequired};
    return n >= 1 && n <= RefCount() ? &unit : nullptr;
}

void TGroupMode::InitRefs() {
    units.clear();
    for (int n = 1; n <= RefCount(); ++n) {
        Assert(RefAt(n).Field == 0, u"Ссылка на поле вместо ФБ в "_s + DescribeFB(this));
        TFB* fb = RefTarget(n).FB;
        units.push_back({fb != nullptr, dynamic_cast<TUlu*>(fb), dynamic_cast<TGroupMode*>(fb)});
    }
}

bool TGroupMode::IsInPlace(const TUlu& unit, size_t i) const {
    return unit.Mode != umNotReady && unit.Mode != umStart && !unit.GS && unit.SSF.Byte == conditions[i].Inverse;
}

void TGroupMode::StartNext() {
    for (size_t i = 0; i < units.size(); ++i) {
        TUlu* unit = units[i].Unit;
        if (!unit || IsInPlace(*unit, i)) continue;
        if (unit->Mode == umAuto) unit->ADir = true;
        return;  // the next one waits until this one stands where it should
    }
}

void TGroupMode::Serve() {
    struct TSum {
        bool Any = false, All = true;
        quint32 Bits = 0;
        void Add(bool holds, quint32 bit) {
            Any |= holds, All &= holds;
            if (holds) Bits |= bit;
        }
    };
    TSum notReady, local, start, alarm, interlock, manual, automatic, on;
    for (size_t i = 0; i < units.size(); ++i) {
        const quint32 bit = BitOf(i);
        if (!units[i].IsBound) continue;
        if (const TGroupMode* group = units[i].Group) {
            notReady.Add(group->NRstate, bit);
            local.Add(group->LocState, bit);
            start.Add(group->Mode == umStart, bit);
            alarm.Add(group->AlmState, bit);
            interlock.Add(group->State, bit);
            manual.Add(group->Mode == umManual, bit);
            automatic.Add(group->AutoState, bit);
            on.Add(group->OnState, bit);
            continue;
        }
        const TUlu* unit = units[i].Unit;
        Assert(unit && unit->Mode <= umAuto, u"Не УЛУ в группе "_s + DescribeFB(this));
        const bool isOn = IsInPlace(*unit, i);
        notReady.Add(unit->Mode == umNotReady, bit);
        local.Add(unit->Mode == umLocal, bit);
        start.Add(unit->Mode == umStart, bit);
        alarm.Add(unit->Mode == umAlarm, bit);
        interlock.Add(unit->Mode == umForced || unit->Mode == umInterlock, bit);
        manual.Add(unit->Mode == umManual, bit);
        automatic.Add(isOn || unit->Mode == umAuto, bit);
        on.Add(isOn, bit);
    }
    Mode = notReady.Any    ? umNotReady
           : local.Any     ? umLocal
           : start.Any     ? umStart
           : alarm.Any     ? umAlarm
           : interlock.Any ? umInterlock
           : manual.Any    ? umManual
                           : umAuto;
    State = interlock.Any, BitStates = interlock.Bits;
    NRstate = notReady.Any, NRbitStates = notReady.Bits;
    LocState = local.Any, LocBitStates = local.Bits;
    AlmState = alarm.Any, AlmBitStates = alarm.Bits;
    AutoState = automatic.Any && automatic.All, AutoBitStates = automatic.Bits;
    OnState = on.Any && on.All, OnBitStates = on.Bits;
}

QString TGroupMode::CheckConfig() {
    QString text = TLogicCond::CheckConfig();
    for (int n = 1; n <= RefCount(); ++n)
        if (const TFB* fb = RefTarget(n).FB; fb && fb->GlobalId() == GlobalId())
            AddLine(text, Format(u"В %s ссылка на самого себя, что НЕДОПУСТИМО!", DescribeFB(this)));
    return text;
}

QString TGroupMode::ValueName(int n, const TFieldValue& value) const {
    if (IsField<&TGroupMode::BitStates, &TGroupMode::NRbitStates, &TGroupMode::LocBitStates, &TGroupMode::AlmBitStates,
                &TGroupMode::AutoBitStates, &TGroupMode::OnBitStates>(n))
        return BitNames(value.Raw);
    return TFB::ValueName(n, value);
}
