#include "blocks/modules/slot_boards.h"

#include <array>

#include "base/format.h"
#include "blocks/modules/channel_sets.h"
#include "engine/naming.h"

namespace {

constexpr int slotCount = 8, groupCount = 2, groupChannels = 16;

struct TSlotBoard {
    QStringView Name;
    TModuleType Type;
    int Channels;
    int Group = 0;
};

// Projects store the place in this table, counted from 1, so a new board goes to the end.
constexpr TSlotBoard slotBoards[] = {
    {u"<None>", ioDI, 0},   {u"<None>", ioDO, 0},  {u"8040", ioDI, 32},   {u"8041", ioDO, 32}, {u"8042", ioDI, 16},
    {u"8042", ioDO, 16, 1}, {u"8051", ioDI, 16},   {u"8052", ioDI, 8},    {u"8053", ioDI, 16}, {u"8054", ioDO, 8},
    {u"8055", ioDI, 8},     {u"8055", ioDO, 8, 1}, {u"8056", ioDO, 16},   {u"8057", ioDO, 16}, {u"8058", ioDI, 8},
    {u"8060", ioDO, 6},     {u"8063", ioDI, 4},    {u"8063", ioDO, 4, 1}, {u"8064", ioDO, 8},  {u"8065", ioDO, 8},
    {u"8066", ioDO, 8},     {u"8068", ioDO, 8},    {u"8069", ioDO, 8},
};

const TSlotBoard* SlotBoardOf(const TFBIO& module) {
    const bool known = module.UnitType >= 1 && module.UnitType <= std::size(slotBoards);
    return known ? &slotBoards[module.UnitType - 1] : nullptr;
}

bool IsDiscreteModule(const TFBIO& module) {
    return module.Type == ioDI || module.Type == ioDO;
}

QString NoSlotFinding(const TFBIO& module) {
    return Format(u"В %s не настроен номер слота (0-7)", DescribeFB(&module));
}

// Empty when the place was free.
QString TakeSlot(const TFBIO*& place, const TFBIO& module) {
    if (place)
        return Format(u"В %s указан неверный (дубликатный) номер слота (%d). Проверьте все УСО для этого слота",
                      DescribeFB(&module), module.UnitNo);
    place = &module;
    return {};
}

QString SlotPairFinding(const TFBIO* first, const TFBIO* second) {
    if (!second) return {};
    const QStringView board = SlotBoardOf(*second)->Name;
    if (!first)
        return Format(u"Для слота %d (%s) не найдено одно из УСО. Проверьте все УСО для этого слота", second->UnitNo,
                      board);
    if (SlotBoardOf(*first)->Name == board) return {};
    return Format(u"В %s указан неверный номер слота (%d) или тип платы (%s). Проверьте все УСО для этого слота",
                  DescribeFB(second), second->UnitNo, board);
}

QString CheckAnalogSlots(const TFBDisp& rack, TModuleType type, QStringView wrongType) {
    QString text;
    std::array<const TFBIO*, slotCount> taken{};
    for (const TFBIO* module : rack.ModulesToCheck()) {
        if (module->Type != type)
            AddLine(text, Format(wrongType, DescribeFB(module)));
        else if (module->UnitNo >= slotCount)
            AddLine(text, NoSlotFinding(*module));
        else
            AddLine(text, TakeSlot(taken[module->UnitNo], *module));
    }
    return text;
}

}  // namespace

// ── Discrete boards ─────────────────────────────────────────────────────────────────────────────────────────────────

TModuleChoices TFBDisp8000::UnitTypeList(const TFBIO* module) const {
    return TModuleChoices::Models(slotBoards, module);
}

TModuleChoices TFBDisp8000::Prop1Values(const TFBIO& module) const {
    const TSlotBoard* board = SlotBoardOf(module);
    if (!board) return {};
    if (board->Channels <= groupChannels) return {.Default = board->Group};
    return TModuleChoices::Numbered(u"Каналы"_s, {u"1-16"_s, Format(u"17-%d", board->Channels)});
}

int TFBDisp8000::MaxChannels(const TFBIO& module) const {
    const TSlotBoard* board = SlotBoardOf(module);
    if (!board || module.UnitNo >= slotCount || !IsDiscreteModule(module)) return 0;
    if (board->Channels <= groupChannels) return board->Channels;
    return module.Prop1 == 0 ? groupChannels : board->Channels - groupChannels;
}

int TFBDisp8000::NumberChannels(TFBIO& module) const {
    const int channels = MaxChannels(module);
    if (channels > 0 && SlotBoardOf(module)->Channels > groupChannels)
        module.FstChanNum = module.Prop1 == 0 ? 0 : groupChannels;
    return channels;
}

bool TFBDisp8000::Feature2(const TFBIO* module) const {
    return !module || (module->Type == ioDI && module->Prop1 == 0);
}

QString TFBDisp8000::CheckConfig() {
    QString text;
    std::array<std::array<const TFBIO*, groupCount>, slotCount> taken{};
    for (const TFBIO* module : ModulesToCheck()) {
        const QString name = DescribeFB(module);
        if (!IsDiscreteModule(*module))
            AddLine(text,
                    Format(u"%s неверного типа. Диспетчер 80xx DIO обсуживает только логический ввод-вывод", name));
        else if (module->UnitNo >= slotCount)
            AddLine(text, NoSlotFinding(*module));
        else if (MaxChannels(*module) == 0)
            AddLine(text, Format(u"В %s не настроен тип платы", name));
        else if (module->Prop1 >= groupCount)
            AddLine(text, Format(u"В %s указан неверный номер группы каналов.", name));
        else
            AddLine(text, TakeSlot(taken[module->UnitNo][module->Prop1], *module));
    }
    for (const auto& [first, second] : taken) AddLine(text, SlotPairFinding(first, second));
    return text;
}

// ── Analog boards ───────────────────────────────────────────────────────────────────────────────────────────────────

TModuleChoices TFBDisp8024::Prop1Values(const TFBIO&) const {
    return TModuleChoices::Numbered(u"Выход"_s, {u"Напряжение"_s, u"Ток"_s});
}

int TFBDisp8024::MaxChannels(const TFBIO& module) const {
    return module.UnitNo < slotCount && module.Type == ioAO ? 4 : 0;
}

QString TFBDisp8024::CheckConfig() {
    return CheckAnalogSlots(*this, ioAO, u"%s неверного типа. Диспетчер 8024 обсуживает только УСО ЦАП");
}

TModuleChoices TFBDisp8017::UnitTypeList(const TFBIO*) const {
    return TModuleChoices::Numbered({}, {u"8017H"_s, u"8017HS"_s});
}

TModuleChoices TFBDisp8017::Prop1Values(const TFBIO&) const {
    return TModuleChoices::Numbered(
        u"Диапазон"_s, {u"+/-10.0  V"_s, u"+/- 5.0  V"_s, u"+/- 2.5  V"_s, u"+/- 1.25 V"_s, u"+/- 20.0 mA"_s});
}

void TFBDisp8017::ModuleStarted(TFBIO& module) {
    if (auto* analog = dynamic_cast<TFBIOFlt*>(&module)) analog->SetRange({false, -8192, 8191});
}

int TFBDisp8017::MaxChannels(const TFBIO& module) const {
    constexpr std::array channelsOfModel{8, 16};
    const bool fits = module.UnitNo < slotCount && module.Type == ioAI && module.UnitType < channelsOfModel.size();
    return fits ? channelsOfModel[module.UnitType] : 0;
}

QString TFBDisp8017::CheckConfig() {
    return CheckAnalogSlots(*this, ioAI, u"%s неверного типа. Диспетчер 8017 обсуживает только УСО АЦП");
}

// ── The front panel ─────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TFBShowLed::Describe() {
    using T = TFBShowLed;
    return {{fkService, 26},
            fbNoFlags,
            {F<&T::Auto>(u"Auto"_s, u"Автоматическая индикация"_s, dtSetPoint),
             F<&T::Led1>(u"Led1"_s, u"Ламочка 1"_s, dtSetPoint), F<&T::Led2>(u"Led2"_s, u"Ламочка 2"_s, dtSetPoint),
             F<&T::Led3>(u"Led3"_s, u"Ламочка 3"_s, dtSetPoint), F<&T::Seg1>(u"Seg1"_s, u"Сегмент 1"_s, dtSetPoint),
             F<&T::Seg2>(u"Seg2"_s, u"Сегмент 2"_s, dtSetPoint), F<&T::Seg3>(u"Seg3"_s, u"Сегмент 3"_s, dtSetPoint),
             F<&T::Seg4>(u"Seg4"_s, u"Сегмент 4"_s, dtSetPoint), F<&T::Seg5>(u"Seg5"_s, u"Сегмент 5"_s, dtSetPoint)}};
}
