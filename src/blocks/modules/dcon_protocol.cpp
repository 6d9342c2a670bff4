#include "blocks/modules/dcon_protocol.h"

#include <algorithm>
#include <cctype>
#include <vector>

#include "blocks/modules/dcon_models.h"
#include "engine/device.h"

namespace {

constexpr int addressedLength = 3;  // !AA

QByteArray DconDigits(int value, int count, int base) {
    return QByteArray::number(value, base).toUpper().rightJustified(count, '0');
}

// Only the lowest digits: an inversion mask may have bits that the module has no outputs for.
QByteArray DconHex(int value, int count) {
    return DconDigits(value, count, 16).right(count);
}

std::optional<quint16> DconHexAt(const QByteArray& text, qsizetype from, int count) {
    const QByteArray digits = text.mid(from, count);
    if (digits.size() != count || !std::ranges::all_of(digits, [](uchar c) { return std::isxdigit(c); })) return {};
    return digits.toUShort(nullptr, 16);
}

quint8 DconSum(const QByteArray& text) {
    quint8 sum = 0;
    for (const char c : text) sum += quint8(c);
    return sum;
}

// ── Commands

QByteArray WithPoint(int value, int decimals) {
    constexpr int digits = 5;
    return DconDigits(value, digits, 10).insert(digits - decimals, '.');
}

QByteArray AnalogOutputText(const TDconOutputFormat& format, quint16 code) {
    const int scaled = format.Low + (format.High - format.Low) * code / 65535;
    const int magnitude = std::abs(qint16(code));
    const char sign = qint16(code) < 0 ? '-' : '+';
    switch (format.Text) {
        case TDconOutputFormat::ftHex: return DconHex(code >> 4, 4);
        case TDconOutputFormat::ftSignedHex: return sign + DconHex(magnitude, 4);
        case TDconOutputFormat::ftPercent: return '+' + WithPoint(scaled, 2);
        case TDconOutputFormat::ftPlain: return WithPoint(scaled, 3);
        case TDconOutputFormat::ftWithPlus: return '+' + WithPoint(scaled, 3);
        case TDconOutputFormat::ftSymmetric: return sign + WithPoint(format.High * magnitude / 32767, 3);
    }
    return {};
}

std::optional<TDconCommand> AnalogOutputCommand(const TFBIOFlt& module, const QByteArray& address) {
    const TDconOutputFormat* format = DconOutputFormat(module);
    if (!format) return {};
    const QByteArray value = AnalogOutputText(*format, module.Values.front());
    if (format->Text == TDconOutputFormat::ftSignedHex) return {{dkAddressedOutput, '$' + address + '9' + value}};
    const QByteArray subChannel(module.Prop2 == NoSubChannel ? 0 : 1, char('0' + module.Prop2));
    return {{dkOutput, '#' + address + subChannel + value}};
}

std::optional<TDconCommand> AnalogInputCommand(const TFBIO& module, const QByteArray& address) {
    const TDconInputFormat* format = DconInputFormat(module);
    if (!format) return {};
    switch (DconProperty(module.Prop2)) {
        case dcColdJunction: return {{dkInput, '$' + address + '3'}};
        case dcCodesOrValues:
            if (format->Hex) return {{dkInput, '$' + address + 'A'}};
            [[fallthrough]];
        case dcValues: return {{dkInput, '#' + address}};
        default: return {};
    }
}

std::optional<TDconCommand> DiscreteOutputCommand(TFBIOBool& module, const QByteArray& address) {
    module.SettleWord();  // it may have been written since the output became due
    const int word = module.Word ^ module.Inverse;
    switch (DconProperty(module.Prop1)) {
        case dcSideOutputs: return {{dkAddressedOutput, '@' + address + '0' + DconHex(word, 1) + "DI"}};
        case dcOutputWord: return {{dkOutput, '@' + address + DconHex(word, 4)}};
        case dcOutputByte: return {{dkOutput, '@' + address + DconHex(word, 2)}};
        case dcOutputDigit: return {{dkOutput, '@' + address + DconHex(word, 1)}};
        default: return {};
    }
}

std::optional<TDconCommand> DiscreteInputCommand(const TFBIO& module, const QByteArray& address) {
    switch (DconProperty(module.Prop1)) {
        case dcSideInput: return {{dkAddressedInput, '@' + address + "DI"}};
        case dcInputWord: return {{dkInput, '@' + address}};
        default: return {};
    }
}

// ── Answers. A list of codes is empty when the text is bad.

bool IsDconSign(char c) {
    return c == '+' || c == '-';
}

// "+012.34-005.00": the point stands where the module's range puts it and means nothing here.
std::vector<quint16> DecimalCodes(const QByteArray& data, bool fiveDigits) {
    constexpr int longestNumber = 10;
    std::vector<quint16> codes;
    for (auto from = data.begin(); from != data.end();) {
        const auto to = std::find_if(from + 1, data.end(), IsDconSign);
        const QByteArray number = QByteArray(from, to - from).replace(".", "").replace(",", "");
        const bool digitsOnly = std::all_of(number.begin() + 1, number.end(), [](uchar c) { return std::isdigit(c); });
        if (!digitsOnly || number.size() == 1 || number.size() > longestNumber) return {};
        codes.push_back(quint16(fiveDigits ? (number.toInt() + 5) / 10 : number.toInt()));
        from = to;
    }
    return codes;
}

std::vector<quint16> HexCodes(const QByteArray& data) {
    std::vector<quint16> codes;
    for (qsizetype at = 0; at < data.size(); at += 4) {
        const std::optional<quint16> code = DconHexAt(data, at, 4);
        if (!code) return {};
        codes.push_back(*code);
    }
    return codes;
}

bool TakeAnalogInputs(const QByteArray& data, TFBIOFlt& module) {
    const TDconInputFormat* format = DconInputFormat(module);
    const bool decimal = !data.isEmpty() && IsDconSign(data.front());
    const std::vector<quint16> codes = decimal ? DecimalCodes(data, format && format->FiveDigits) : HexCodes(data);
    if (codes.empty() || std::ssize(codes) != module.ChannelCount()) return false;
    std::ranges::copy(codes, module.Values.begin());
    module.DataArrived = true;
    return true;
}

bool TakeSideInput(const QByteArray& answer, TFBIOBoolInp& module) {
    constexpr int length = 8;
    if (answer.size() != length || (answer.back() != '0' && answer.back() != '1')) return false;
    module.SetRawWord(answer.back() == '1');
    return true;
}

bool TakeInputWord(const QByteArray& data, TFBIOBoolInp& module) {
    const std::optional<quint16> word = DconHexAt(data, 0, 4);
    if (!word) return false;
    module.SetRawWord(*word >> std::min<int>(module.Prop2, 16) & module.ChannelMask());
    // Where the inputs leave the first byte free, it tells how the outputs stand.
    TFBIOBoolOut* outputs = module.Channels <= 8 && module.Prop2 == 0 ? module.PairedOut() : nullptr;
    if (outputs) outputs->ReadBack(quint16(*word >> 8 | *word << 8), !module.Ok);
    return true;
}

bool TakeDiscreteInputs(const QByteArray& answer, TDconKind kind, TFBIOBoolInp& module) {
    const bool good = kind == dkAddressedInput ? TakeSideInput(answer, module) : TakeInputWord(answer.mid(1), module);
    if (good) module.MarkChannelsSent();
    return good;
}

// Discrete outputs come first, also where inputs follow them.
bool TakeOutputs(const QByteArray& answer, TFBIOBoolOut& module) {
    const int code = DconProperty(module.Prop1);
    const std::optional<quint16> word = code == dcSideOutputs  ? DconHexAt(answer, 4, 2)
                                        : code == dcOutputWord ? DconHexAt(answer, 1, 4)
                                                               : DconHexAt(answer, 1, 2);
    if (word) module.ReadBack(*word, false);
    return word.has_value();
}

}  // namespace

TDconCommand DconResetCommand(quint8 address) {
    return {dkReset, '~' + DconHex(address, 2) + '1'};
}

TDconCommand DconDataCommand(TFBIO& module, quint8 address) {
    const QByteArray digits = DconHex(address, 2);
    std::optional<TDconCommand> command;
    switch (module.Type) {
        case ioDI: command = DiscreteInputCommand(module, digits); break;
        case ioDO: command = DiscreteOutputCommand(static_cast<TFBIOBool&>(module), digits); break;
        case ioAI: command = AnalogInputCommand(module, digits); break;
        case ioAO: command = AnalogOutputCommand(static_cast<TFBIOFlt&>(module), digits); break;
    }
    Assert(command.has_value(), u"Для УСО такого типа и с такими свойствами нет команды DCON"_s);
    return *command;
}

TDconCommand DconOutputsQuestion(const TFBIO& module, quint8 address) {
    const QByteArray text = '@' + DconHex(address, 2);
    if (DconProperty(module.Prop1) == dcSideOutputs) return {dkAddressedInput, text + "DI"};
    return {dkInput, text};
}

QByteArray DconLine(const QByteArray& text, bool checksum) {
    QByteArray line = text.left(MaxDconLine - (checksum ? 3 : 1));
    if (checksum) line += DconHex(DconSum(line), 2);
    return line + '\r';
}

std::optional<QByteArray> WithoutDconChecksum(const QByteArray& answer) {
    if (answer.size() <= 2) return {};
    const QByteArray text = answer.chopped(2);
    if (DconHexAt(answer, text.size(), 2) != DconSum(text)) return {};
    return text;
}

bool DconAnswerFits(const QByteArray& answer, TDconKind kind, std::optional<quint8> address) {
    if (kind == dkOutput || kind == dkInput) return answer.startsWith('>');
    return answer.startsWith('!') && (!address || DconHexAt(answer, 1, 2) == *address);
}

bool TakeDconAnswer(const QByteArray& answer, TDconKind kind, TFBIO& module) {
    if (kind == dkReset || kind == dkName || kind == dkAddressedOutput) return answer.size() == addressedLength;
    if (kind == dkOutput) return answer.size() == 1;
    if (module.Type == ioDO) return TakeOutputs(answer, static_cast<TFBIOBoolOut&>(module));
    if (module.Type == ioAI) return TakeAnalogInputs(answer.mid(1), static_cast<TFBIOFlt&>(module));
    return module.Type == ioDI && TakeDiscreteInputs(answer, kind, static_cast<TFBIOBoolInp&>(module));
}
