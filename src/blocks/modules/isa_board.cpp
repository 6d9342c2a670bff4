#include "blocks/modules/isa_board.h"

#include <algorithm>

#include "base/format.h"
#include "engine/naming.h"

TTypeDesc TFBDispISA::Describe() {
    return {{fkDispatcher, 0},
            fbLink | fbLowerOnly,
            {F<&TFBDispISA::BaseAddr>(u"BaseAddr"_s, u"Базовый адрес портов ввода-вывода"_s, dtEditor)}};
}

void TFBDispISA::Start() {
    TFBDisp::Start();
    Ok = true;
}

const TBoardPart* TFBDispISA::PartOfType(int type) const {
    const auto part = std::ranges::find(Board().Parts, type, &TBoardPart::Type);
    return part == Board().Parts.end() ? nullptr : &*part;
}

void TFBDispISA::ModuleStarted(TFBIO& module) {
    const TBoardPart* part = PartOfType(module.Type);
    if (part && part->Range) static_cast<TFBIOFlt&>(module).SetRange(*part->Range);
}

// ── Lists ───────────────────────────────────────────────────────────────────────────────────────────────────────────

TModuleChoices TFBDispISA::UnitTypeList(const TFBIO* module) const {
    const TBoardPart* part = PartOfType(module ? module->Type : int(ioAI));  // only analog inputs have models
    return part ? part->Models : TModuleChoices();
}

TModuleChoices TFBDispISA::Prop1Values(const TFBIO& module) const {
    const TBoardPart* part = PartOfType(module.Type);
    return part ? part->Prop1 : TModuleChoices();
}

TModuleChoices TFBDispISA::Prop2Values(const TFBIO& module) const {
    const TBoardPart* part = PartOfType(module.Type);
    return part ? part->Prop2 : TModuleChoices();
}

int TFBDispISA::MaxChannels(const TFBIO& module) const {
    const TBoardPart* part = PartOfType(module.Type);
    if (!part || module.UnitNo < part->FirstPlace || module.UnitNo > part->LastPlace) return 0;
    return part->Channels == TBoardPart::AsProp1 ? module.Prop1 : part->Channels;
}

TModuleChoices TFBDispISA::BaseAddrValues() const {
    constexpr int addressSpace = 0x400;
    const TBoardAddresses& addresses = Board().Addresses;
    TModuleChoices list{.Default = addresses.Default};
    for (int address = addresses.First; address < addressSpace; address += addresses.Step)
        list.Items.push_back({Format(u"$%.3x", address), address});
    return list;
}

void TFBDispISA::CreateDefaultModules(const TCreateModule& create) const {
    for (const TUsualModules& usual : UsualModules()) {
        for (int place = usual.FirstPlace; place <= usual.LastPlace; ++place) {
            TFBIO& module = create(usual.Type, place);
            module.UnitType = usual.UnitType;
            module.Prop1 = usual.Prop1;
            module.Prop2 = usual.Prop2;
            if (PartOfType(usual.Type)->Channels == TBoardPart::AsProp1) module.SetChildCount(MaxChannels(module));
        }
    }
}

// ── The check ───────────────────────────────────────────────────────────────────────────────────────────────────────

int TFBDispISA::LastPlace() const {
    return std::ranges::max_element(Board().Parts, {}, &TBoardPart::LastPlace)->LastPlace;
}

QString TFBDispISA::CheckConfig() {
    QString text;
    if (!HasFlag(fbLowerOnly))
        AddLine(text,
                Format(u"%s может выполняться только на НУ. Установите ошибочно сброшенный флаг.", DescribeFB(this)));
    if (SimulateOnSU())
        AddLine(text,
                Format(u"%s не может выполняться на СУ. Отключите режим \"Выполнять все на СУ\".", DescribeFB(this)));
    CheckModules(text);
    return text;
}

void TFBDispISA::CheckModules(QString& text) const {
    const int lastPlace = LastPlace();
    for (const TFBIO* module : ModulesToCheck()) {
        AddLine(text, WrongTypeFinding(*module));
        if (lastPlace == 0) {
            AddLine(text, NotOnZeroFinding(*module));
            continue;
        }
        AddLine(text, PlaceFinding(*module, BoardName(), lastPlace));
        for (const TFBIO* other : LaterOnSamePlace(*module)) AddLine(text, SamePlaceFinding(*module, *other));
    }

    // The analog input of a discrete board measures a frequency, and has a place of its own behind the ports.
    const TBoardPart* meter = lastPlace > 0 ? PartOfType(ioAI) : nullptr;
    for (const TFBIO* module : ModulesToCheck())
        if (meter && module->Type == ioAI && module->UnitNo != meter->FirstPlace)
            AddLine(text, Format(u"Номер устройства %s для %s должен быть %d", DescribeFB(module), BoardName(),
                                 meter->FirstPlace));
}

QString TFBDispISA::WrongTypeFinding(const TFBIO& module) const {
    if (PartOfType(module.Type)) return {};
    return Format(u"%s для %s не может быть типа %s", DescribeFB(&module), BoardName(), FBTypeText(module.Key()));
}

QString TFBDispISA::NotOnZeroFinding(const TFBIO& module) const {
    if (module.UnitNo == 0) return {};
    return Format(u"Номер канала для %s в %s должен быть 0", BoardName(), DescribeFB(&module));
}

QString TFBDispISA::SamePlaceFinding(const TFBIO& module, const TFBIO& other) const {
    return Format(u"%s и %s для %s должны иметь разные номера устройств (сейчас оба %d).", DescribeFB(&module),
                  DescribeFB(&other), BoardName(), module.UnitNo);
}

QString TFBDispISA::PlaceFinding(const TFBIO& module, const QString& board, int lastPlace) {
    if (module.UnitNo >= 1 && module.UnitNo <= lastPlace) return {};
    return Format(u"У %s номер канала для %s должен быть от 1 до %d, а не %d", DescribeFB(&module), board, lastPlace,
                  module.UnitNo);
}
