#include "blocks/modules/isa_boards.h"

#include <algorithm>
#include <array>

#include <QLocale>

#include "base/format.h"
#include "engine/naming.h"

namespace {

constexpr int portChannels = 8, portsOfConnector = 3;
constexpr int singleEnded = 16, differential = 8;  // Prop1 of a converter: the inputs that it has when wired so
constexpr TCodeRange twelveBits{true, 0, 4095};

TTypeDesc BoardType(quint16 type, std::vector<TFieldRow> fields = {}) {
    return {{fkDispatcher, type}, fbLink | fbLowerOnly, std::move(fields)};
}

TModuleChoices InputWirings() {
    return {u"Тип входов"_s, {{u"Однопроводной"_s, singleEnded}, {u"Диференциальный"_s, differential}}, singleEnded};
}

// The "model" of a frequency meter is the discrete channel that it listens to.
TModuleChoices MeteredChannels(int ports) {
    QStringList texts;
    for (int port = 1; port <= ports; ++port)
        for (int channel = 1; channel <= portChannels; ++channel) texts << Format(u"Unit %d Ch %d", port, channel);
    return TModuleChoices::Numbered({}, texts, 1);
}

TModuleChoices MeteredPeriods() {
    TModuleChoices list{u"Длительность измерения"_s, {{u"1 период"_s, 0}}, 10};
    for (const int periods : {10, 25, 50, 100, 150, 200, 255})
        list.Items.push_back({Format(u"%d периодов", periods), periods});
    return list;
}

TModuleChoices MeterClocks() {
    constexpr double megahertz = 25;
    TModuleChoices list{.Caption = u"Единица измерения"_s, .Default = 24};
    for (int n = 1; n <= 255; ++n) list.Items.push_back({Format(u"%5.2f Мгц", megahertz / (n + 1)), n});
    return list;
}

std::vector<TBoardPart> ConnectorParts() {
    return {{ioDI, 1, 6, portChannels}, {ioDO, 1, 6, portChannels}};
}

QString PetName(int connectors) {
    return Format(u"PET-%dDIO", connectors * portsOfConnector * portChannels);
}

TModuleChoices AclKinds() {
    return TModuleChoices::Numbered(u"Тип платы"_s,
                                    {u"ACL-7124 24DIO"_s, u"ACL-712x 48 DIO"_s, u"ACL-712x 72 DIO"_s,
                                     u"ACL-7122 96 DIO"_s, u"ACL-712x 120 DIO"_s, u"ACL-7122 144 DIO"_s},
                                    1);
}

}  // namespace

// ── A821 ────────────────────────────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TFBDispA821::Describe() {
    return BoardType(2);
}

const TBoard& TFBDispA821::Board() const {
    static const TBoard board{u"A821"_s,
                              {.Default = 544, .First = 512},
                              {{ioDI, 0, 0, 16},
                               {ioDO, 0, 0, 16},
                               {ioAI, 0, 0, TBoardPart::AsProp1, twelveBits,
                                TModuleChoices::Numbered({}, {u"A821L"_s, u"A821H"_s}, 1), InputWirings()},
                               {ioAO, 0, 0, 1, twelveBits}},
                              {{ioDI, 0, 0}, {ioDO, 0, 0}, {ioAI, 0, 0, 1, singleEnded}, {ioAO, 0, 0}}};
    return board;
}

TModuleChoices TFBDispA821::Prop2Values(const TFBIO& module) const {
    static const QStringList rangesOfModel[] = {{u"-5-+5V"_s, u"-2.5-+2.5V"_s, u"-1.25-+1.25V"_s, u"-625-+625mV"_s},
                                                {u"-5-+5V"_s, u"-0.5-+0.5V"_s, u"-50-+50mV"_s, u"-5-+5mV"_s}};
    if (module.Type != ioAI || module.UnitType < 1 || module.UnitType > std::size(rangesOfModel)) return {};
    return TModuleChoices::Numbered(u"Диапазон измерений"_s, rangesOfModel[module.UnitType - 1]);
}

// ── Discrete boards of one size ─────────────────────────────────────────────────────────────────────────────────────

TTypeDesc TFBDispDO32::Describe() {
    return BoardType(4);
}

const TBoard& TFBDispDO32::Board() const {
    static const TBoard board{u"DO32-5"_s, {}, {{ioDO, 1, 4, portChannels}}, {{ioDO, 1, 4}}};
    return board;
}

TTypeDesc TFBDispDI32::Describe() {
    return BoardType(5);
}

const TBoard& TFBDispDI32::Board() const {
    static const TBoard board{
        u"DI32-5 D00"_s,
        {},
        {{ioDI,
          1,
          4,
          portChannels,
          {},
          {},
          TModuleChoices::Numbered(u"Время антидребезга"_s, {u"40 нс"_s, u"400 нс"_s, u"4.5 мс"_s, u"140 мс"_s})},
         {ioAI, 5, 5, 1, TCodeRange{true, 0, 65535}, MeteredChannels(4), MeteredPeriods(), MeterClocks()}},
        {{ioDI, 1, 4}, {ioAI, 5, 5, 1, 10, 24}}};
    return board;
}

TTypeDesc TFBDispU96::Describe() {
    return BoardType(6, {F<&TFBDispU96::AntiFlood>(u"AntiFlood"_s, u"Уровень анти-дребезга"_s, dtEditor)});
}

const TBoard& TFBDispU96::Board() const {
    static const TBoard board{u"UNIO96-1"_s,
                              {},
                              {{ioDI, 1, 12, portChannels},
                               {ioDO, 1, 12, portChannels},
                               {ioAI, 13, 13, 1, TCodeRange{true, 0, 32767}, MeteredChannels(12)}},
                              {{ioDO, 1, 6}, {ioDI, 7, 12}, {ioAI, 13, 13, 1}}};
    return board;
}

TBoardKinds TFBDispU96::BoardKindValues() {
    return {TModuleChoices::Numbered(u"Время анти-дребезга"_s, {u"40 нс"_s, u"320 нс"_s, u"2 мс"_s, u"60 мс"_s}),
            &AntiFlood};
}

// ── Discrete boards in sizes ────────────────────────────────────────────────────────────────────────────────────────

int TConnectorBoard::LastPlace() const {
    return portsOfConnector * Connectors;
}

std::vector<TUsualModules> TConnectorBoard::UsualModules() const {
    std::vector<TUsualModules> usual;
    for (int n = 0; n < Connectors; ++n)
        usual.push_back({n % 2 == 0 ? ioDO : ioDI, n * portsOfConnector + 1, (n + 1) * portsOfConnector});
    return usual;
}

TTypeDesc TFBDispP48D::Describe() {
    return BoardType(3, {F<&TConnectorBoard::Connectors>(u"PetType"_s, u"Тип платы"_s, dtAutoProject)});
}

const TBoard& TFBDispP48D::Board() const {
    static const TBoard board{{}, {.Default = 768, .Step = 2}, ConnectorParts()};
    return board;
}

QString TFBDispP48D::BoardName() const {
    return PetName(Connectors);
}

TBoardKinds TFBDispP48D::BoardKindValues() {
    TModuleChoices sizes{u"Тип платы"_s};
    for (int connectors = 1; connectors <= 6; ++connectors) sizes.Items.push_back({PetName(connectors), connectors});
    return {sizes, &Connectors};
}

TTypeDesc TFBDisp7122::Describe() {
    return BoardType(8, {F<&TConnectorBoard::Connectors>(u"AclType"_s, u"Тип платы"_s, dtAutoProject)});
}

const TBoard& TFBDisp7122::Board() const {
    static const TBoard board{{}, {.Default = 704, .First = 512, .Step = 4}, ConnectorParts()};
    return board;
}

QString TFBDisp7122::BoardName() const {
    return AclKinds().TextOf(Connectors);
}

TBoardKinds TFBDisp7122::BoardKindValues() {
    return {AclKinds(), &Connectors};
}

void TFBDisp7122::CheckModules(QString& text) const {
    constexpr std::array alignmentOfSize{4, 8, 16, 16, 32, 32};
    TConnectorBoard::CheckModules(text);
    if (Connectors < 1 || Connectors > alignmentOfSize.size()) return;
    if (const int alignment = alignmentOfSize[Connectors - 1u]; BaseAddr % alignment != 0)
        AddLine(text, Format(u"Базовый адрес для %s должен быть кратен $%x", BoardName(), alignment));
}

// ── AI16 and its multiplexers ───────────────────────────────────────────────────────────────────────────────────────

namespace {

enum TAI16Model : quint8 { amBoard = 1, amPlainMux, amBinaryMux, amDecimalMux };
constexpr int ai16Inputs = 16, muxInputs = 32;
constexpr std::array binaryGains{1, 2, 4, 8}, decimalGains{1, 10, 100, 1000};

bool IsMultiplexer(const TFBIO& module) {
    return module.Type == ioAI && module.UnitType > amBoard;
}

bool IsSeatedMultiplexer(const TFBIO* module) {
    return IsMultiplexer(*module) && module->UnitNo >= 1 && module->UnitNo <= ai16Inputs;
}

int MultiplexerGain(const TFBIO& module, size_t code) {
    if (module.UnitType == amBinaryMux) return binaryGains[code];
    return module.UnitType == amDecimalMux ? decimalGains[code] : 1;
}

QString VoltageText(int microvolts) {
    if (microvolts < 1000) return Format(u"%dmkV", microvolts);
    const bool volts = microvolts >= 1'000'000;
    const double rounded = Format(u"%.3f", microvolts / (volts ? 1e6 : 1e3)).toDouble();
    return QLocale().toString(rounded, 'f', QLocale::FloatingPointShortest) + (volts ? u"V"_s : u"mV"_s);
}

}  // namespace

TTypeDesc TFBDispAI16::Describe() {
    using T = TFBDispAI16;
    return BoardType(7, {F<&T::Amp1>(u"Amp1"_s, u"Коэфициэнты усиления АЦП часть 1"_s, dtAutoProject),
                         F<&T::Amp2>(u"Amp2"_s, u"Коэфициэнты усиления АЦП часть 2"_s, dtAutoProject),
                         F<&T::AType>(u"AType"_s, u"Тип платы"_s, dtAutoProject),
                         F<&T::MuxDiff>(u"MuxDiff"_s, u"Дифференциальное подключение AIMUX"_s, dtAutoProject)});
}

const TBoard& TFBDispAI16::Board() const {
    static const TBoard board{
        u"AI16-5A"_s,
        {.Default = 336},
        {{ioDO, 0, 0, portChannels},
         {ioAI, 0, ai16Inputs, TBoardPart::AsProp1, TCodeRange{false, -8192, 8191},
          TModuleChoices::Numbered({}, {u"AI16-5A"_s, u"AIMUX-32C-1"_s, u"AIMUX-32C-2"_s, u"AIMUX-32C-3"_s}, amBoard),
          InputWirings(),
          TModuleChoices::Numbered(u"Усреднение выборок"_s, {u"Без усреднения"_s, u"2 выборки"_s, u"4 выборки"_s,
                                                             u"8 выборок"_s, u"16 выборок"_s})},
         {ioAO, 0, 0, 2, twelveBits}},
        {{ioAI, 0, 0, amBoard, singleEnded}, {ioAO, 0, 0}, {ioAI, 1, 1, amBinaryMux, muxInputs}}};
    return board;
}

TBoardKinds TFBDispAI16::BoardKindValues() {
    return {TModuleChoices::Numbered(u"Тип платы"_s, {u"AI16-5A-1"_s, u"AI16-5A-2"_s, u"AI16-5A-3"_s, u"AI16-5A-4"_s}),
            &AType};
}

TModuleChoices TFBDispAI16::Prop1Values(const TFBIO& module) const {
    if (!IsMultiplexer(module)) return TFBDispISA::Prop1Values(module);
    return {.Default = MuxDiff ? muxInputs / 2 : muxInputs};
}

int TFBDispAI16::GainOfInput(int input) const {
    const quint32 codes = quint32(Amp2) << 16 | Amp1;
    return (AType % 2 == 0 ? binaryGains : decimalGains)[codes >> 2 * (input - 1) & 3];
}

TModuleChoices TFBDispAI16::Prop2Values(const TFBIO& module) const {
    constexpr int fullScale = 10'000'000;  // microvolts
    if (!IsMultiplexer(module)) return TFBDispISA::Prop2Values(module);
    if (!IsSeatedMultiplexer(&module)) return {};
    QStringList ranges;
    for (size_t code = 0; code < binaryGains.size(); ++code) {
        const QString end = VoltageText(fullScale / (MultiplexerGain(module, code) * GainOfInput(module.UnitNo)));
        ranges << Format(u"-%s  -  +%s", end, end);
    }
    return TModuleChoices::Numbered(u"Диапазон измерений"_s, ranges);
}

// An input that carries a multiplexer has no name, so nothing can refer to it.
QString TFBDispAI16::ChannelName(const TFBIO& module, int i) const {
    const auto sitsHere = [i](const TFBIO* other) { return IsSeatedMultiplexer(other) && other->UnitNo == i; };
    const bool taken = module.Type == ioAI && module.UnitNo == 0 && std::ranges::any_of(Modules(), sitsHere);
    return taken ? QString() : TFBDispISA::ChannelName(module, i);
}

void TFBDispAI16::CheckModules(QString& text) const {
    if (std::ranges::any_of(ModulesToCheck(), IsSeatedMultiplexer)) CheckRoomForMultiplexers(text);
    for (const TFBIO* module : ModulesToCheck()) {
        AddLine(text, WrongTypeFinding(*module));
        CheckPlaceOf(*module, text);
        for (const TFBIO* other : LaterOnSamePlace(*module)) {
            if (module->UnitNo != 0)
                AddLine(text, SamePlaceFinding(*module, *other));
            else if (module->Type == other->Type)
                AddLine(text, Format(u"%s и %s для AI16-5A должны иметь разные типы ФБ (сейчас оба %s).",
                                     DescribeFB(module), DescribeFB(other), FBTypeText(module->Key())));
        }
    }
}

// Multiplexers feed single-ended inputs, and the discrete outputs switch them.
void TFBDispAI16::CheckRoomForMultiplexers(QString& text) const {
    const auto mainModule = [this](TModuleType type) -> const TFBIO* {
        for (const TFBIO* module : ModulesToCheck())
            if (module->Type == type && module->UnitNo == 0 && !IsMultiplexer(*module)) return module;
        return nullptr;
    };
    const TFBIO* input = mainModule(ioAI);
    if (!input) AddLine(text, u"Один из ФБ АЦП для AI16-5A должен иметь номер 0"_s);
    if (input && input->Prop1 != singleEnded)
        AddLine(text, Format(u"При наличии AIMUX для AI16-5A у %s должен быть установлен однопроводной (а не "
                             u"дифференциальный) режим",
                             DescribeFB(input)));
    if (mainModule(ioDO)) AddLine(text, u"При наличии AIMUX нельзя иметь ФБ дискретного вывода для AI16-5A"_s);
}

void TFBDispAI16::CheckPlaceOf(const TFBIO& module, QString& text) const {
    if (module.Type == ioDO || module.Type == ioAO) return AddLine(text, NotOnZeroFinding(module));
    if (IsMultiplexer(module)) return AddLine(text, PlaceFinding(module, u"AIMUX-32C"_s, ai16Inputs));
    if (module.Type != ioAI) return;
    if (module.UnitNo != 0)
        AddLine(text,
                Format(u"У %s номер канала для AI16-5A должен быть от 0, а не %d", DescribeFB(&module), module.UnitNo));
    if (module.Prop1 != singleEnded)
        AddLine(text, Format(u"%s для подключения дочерних AIMUX к AI16-5A должна быть настроена на однопроводное, а "
                             u"не на дифференциальное подключение.",
                             DescribeFB(&module)));
}
