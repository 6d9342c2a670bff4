#include "blocks/modules/dcon_models.h"

#include <algorithm>

#include "base/format.h"

namespace {

struct TDconModel {
    QStringView Name;
    TModuleType Type;
    int Channels;
    TDconCode Code = {};
    int Extra = 0;  // of a discrete input: the shift of its word; of an analog output: its kind of converter
};

// Projects store the place in this table, counted from 1, so a new model goes to the end.
constexpr TDconModel dconModels[] = {
    {u"<None>", ioDI, 0},
    {u"<None>", ioDO, 0},
    {u"<None>", ioAI, 0},
    {u"<None>", ioAO, 0},
    {u"7012", ioAI, 1, dcValues},
    {u"7012", ioDO, 2, dcSideOutputs},
    {u"7012", ioDI, 1, dcSideInput},
    {u"7014", ioAI, 1, dcValues},
    {u"7014", ioDO, 2, dcSideOutputs},
    {u"7014", ioDI, 1, dcSideInput},
    {u"7017", ioAI, 8, dcCodesOrValues},
    {u"7021", ioAO, 1, dcAnalogOut},
    {u"7022", ioAO, 1, dcAnalogOut, 1},
    {u"7024", ioAO, 1, dcAnalogOut, 2},
    {u"7041", ioDI, 14, dcInputWord},
    {u"7042", ioDO, 13, dcOutputWord},
    {u"7043", ioDO, 16, dcOutputWord},
    {u"7044", ioDO, 8, dcOutputByte},
    {u"7044", ioDI, 4, dcInputWord},
    {u"7050", ioDI, 7, dcInputWord},
    {u"7050", ioDO, 8, dcOutputByte},
    {u"7052", ioDI, 8, dcInputWord, 8},
    {u"7053", ioDI, 16, dcInputWord},
    {u"7060", ioDO, 4, dcOutputDigit},
    {u"7060", ioDI, 4, dcInputWord},
    {u"7063", ioDO, 3, dcOutputDigit},
    {u"7063", ioDI, 8, dcInputWord},
    {u"7065", ioDO, 5, dcOutputByte},
    {u"7065", ioDI, 4, dcInputWord},
    {u"7066", ioDO, 7, dcOutputByte},
    {u"7067", ioDO, 7, dcOutputByte},
    {u"87013", ioAI, 4, dcValues},
    {u"87015", ioAI, 7, dcValues},
    {u"87015T", ioAI, 8, dcValues},
    {u"87017", ioAI, 8, dcValues},
    {u"87018", ioAI, 8, dcValues},
    {u"87022", ioAO, 1, dcAnalogOut, 1},
    {u"87024", ioAO, 1, dcAnalogOut, 2},
    {u"87026", ioAO, 1, dcAnalogOut, 1},
    {u"87051", ioDI, 16, dcInputWord},
    {u"87052", ioDI, 8, dcInputWord},
    {u"87053", ioDI, 16, dcInputWord},
    {u"87054", ioDI, 8, dcInputWord},
    {u"87054", ioDO, 8, dcOutputByte},
    {u"87055", ioDI, 8, dcInputWord},
    {u"87055", ioDO, 8, dcOutputByte},
    {u"87057", ioDO, 16, dcOutputWord},
    {u"87058", ioDI, 8, dcInputWord, 8},
    {u"87063", ioDI, 4, dcInputWord},
    {u"87063", ioDO, 8, dcOutputDigit},
    {u"87064", ioDO, 8, dcOutputByte},
    {u"87065", ioDO, 8, dcOutputByte},
    {u"87066", ioDO, 8, dcOutputByte},
    {u"87068", ioDO, 8, dcOutputByte},
    {u"87069", ioDO, 8, dcOutputByte},
    {u"7013", ioAI, 1, dcValues},
    {u"7015", ioAI, 6, dcValues},
    {u"7018", ioAI, 8, dcValues},
    {u"7019", ioAI, 8, dcValues},
    {u"7033", ioAI, 3, dcValues},
    {u"СJCtemp", ioAI, 1, dcColdJunction},
    {u"CJCoffsset", ioAO, 1, dcAnalogOut, 3},
};

constexpr TCodeRange allWords{true, 0, 65535}, allIntegers{false, -32768, 32767};
constexpr TCodeRange decimalWords{true, 0, 10000}, decimalIntegers{false, -10000, 10000};

constexpr TDconInputFormat inputFormats[] = {
    {.Name = u"iHEX", .Range = allIntegers, .Hex = true},
    {.Name = u"wHEX", .Range = allWords, .Hex = true},
    {.Name = u"i10000", .Range = decimalIntegers},
    {.Name = u"w10000", .Range = decimalWords},
    {.Name = u"i99999", .Range = decimalIntegers, .FiveDigits = true},
    {.Name = u"w99999", .Range = decimalWords, .FiveDigits = true},
};

constexpr int subChannelsOfKind[] = {0, 2, 4, 0};
constexpr int smallConverters = 1 << 0 | 1 << 1, fourfoldConverter = 1 << 2, junctionOffset = 1 << 3;

// "0-20 ma" begins at 4 mA like its neighbour: projects are tuned to that.
constexpr TDconOutputFormat outputFormats[] = {
    {u"HEX", smallConverters, allWords, TDconOutputFormat::ftHex},
    {u"%", smallConverters, allWords, TDconOutputFormat::ftPercent, 0, 10000},
    {u"0-20 ma", smallConverters, allWords, TDconOutputFormat::ftPlain, 4000, 20000},
    {u"4-20 ma", smallConverters, allWords, TDconOutputFormat::ftPlain, 4000, 20000},
    {u"0-10 V", smallConverters, allWords, TDconOutputFormat::ftPlain, 0, 10000},
    {u"0-20 ma", fourfoldConverter, allWords, TDconOutputFormat::ftWithPlus, 4000, 20000},
    {u"4-20 ma", fourfoldConverter, allWords, TDconOutputFormat::ftWithPlus, 4000, 20000},
    {u"0-10 V", fourfoldConverter, allWords, TDconOutputFormat::ftWithPlus, 0, 10000},
    {u"-10-+10 V", fourfoldConverter, allIntegers, TDconOutputFormat::ftSymmetric, 0, 10000},
    {u"0-5 V", fourfoldConverter, allWords, TDconOutputFormat::ftWithPlus, 0, 5000},
    {u"-5-+5V", fourfoldConverter, allIntegers, TDconOutputFormat::ftSymmetric, 0, 5000},
    {u"signHEX", junctionOffset, {false, -4096, 4096}, TDconOutputFormat::ftSignedHex},
};

template <class Row, size_t Count>
const Row* DconRow(const Row (&table)[Count], int index) {
    return index >= 0 && index < int(Count) ? &table[index] : nullptr;
}

const TDconModel* DconModelOf(const TFBIO& module) {
    return DconRow(dconModels, module.UnitType - 1);
}

}  // namespace

const TDconInputFormat* DconInputFormat(const TFBIO& module) {
    return module.Type == ioAI ? DconRow(inputFormats, DconProperty(module.Prop1)) : nullptr;
}

const TDconOutputFormat* DconOutputFormat(const TFBIO& module) {
    return module.Type == ioAO ? DconRow(outputFormats, DconProperty(module.Prop1)) : nullptr;
}

bool AnswersOnlyOrders(const TFBIO& module) {
    const TDconOutputFormat* format = DconOutputFormat(module);
    return module.IsOutputModule() && OutputsEnabled(module) &&
           !(format && format->Text == TDconOutputFormat::ftSignedHex);
}

TModuleChoices DconModelList(const TFBIO* module) {
    TModuleChoices list = TModuleChoices::Models(dconModels, module);
    if (module) std::ranges::stable_sort(list.Items, {}, &TModuleChoice::Text);
    return list;
}

TModuleChoices DconProp1Values(const TFBIO& module) {
    const TDconModel* model = DconModelOf(module);
    if (!model) return {};
    if (module.Type != ioAI && module.Type != ioAO) return {.Default = model->Code};

    TModuleChoices formats{u"Формат обмена"_s};
    if (module.Type == ioAI) {
        for (int n = 0; const TDconInputFormat& format : inputFormats)
            formats.Items.push_back({format.Name.toString(), n++});
        return formats;
    }
    for (int n = 0; n < std::ssize(outputFormats); ++n)
        if (outputFormats[n].Kinds >> model->Extra & 1) formats.Items.push_back({outputFormats[n].Name.toString(), n});
    if (!formats.Items.empty()) formats.Default = formats.Items.front().Value;
    return formats;
}

TModuleChoices DconProp2Values(const TFBIO& module) {
    const TDconModel* model = DconModelOf(module);
    if (!model) return {};
    if (module.Type == ioDI) return {.Default = model->Extra};
    if (module.Type == ioAI) return {.Default = model->Code};
    if (module.Type != ioAO) return {};

    const int count = model->Type == ioAO ? subChannelsOfKind[model->Extra] : 0;
    if (count == 0) return {.Default = NoSubChannel};
    TModuleChoices subChannels{u"Выбор подканала"_s};
    for (int n = 0; n < count; ++n) subChannels.Items.push_back({Format(u"Подканал %d", n), n});
    return subChannels;
}

int DconChannels(const TFBIO& module) {
    const TDconModel* model = DconModelOf(module);
    return model ? model->Channels : 0;
}
