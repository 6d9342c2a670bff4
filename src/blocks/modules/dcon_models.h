// The modules that a DCON bus knows, and what their two properties mean.
#pragma once

#include "blocks/modules/channel_sets.h"
#include "blocks/modules/dispatcher.h"

// The command by which a model's channels are read or written. A discrete module keeps it in Prop1, an analog input in
// Prop2.
enum TDconCode : quint8 {
    dcAnalogOut,
    dcSideOutputs,  // the discrete outputs of an analog module
    dcSideInput,    // and its discrete input
    dcInputWord,
    dcOutputWord,
    dcOutputByte,
    dcOutputDigit,
    dcCodesOrValues,  // has a command of its own for hexadecimal codes
    dcValues,
    dcColdJunction,
};

// Prop1 of an analog input.
struct TDconInputFormat {
    QStringView Name;
    TCodeRange Range;
    bool Hex = false;
    bool FiveDigits = false;  // the last is rounded off
};

// Prop1 of an analog output: the codes of Range are written as the numbers Low..High.
struct TDconOutputFormat {
    enum TText : quint8 { ftHex, ftSignedHex, ftPercent, ftPlain, ftWithPlus, ftSymmetric };

    QStringView Name;
    int Kinds;  // a bit for each kind of converter that takes it
    TCodeRange Range;
    TText Text;
    int Low = 0, High = 0;
};

constexpr quint16 NoSubChannel = 65535;
constexpr int DconProperty(quint16 property) {
    return property & 127;
}

// Nil: the module's Prop1 names none.
const TDconInputFormat* DconInputFormat(const TFBIO& module);
const TDconOutputFormat* DconOutputFormat(const TFBIO& module);

// An output that must be asked, or ordered again, now and then, since only that makes it answer. The offset of a cold
// junction is none of them: the module stores it, and its memory takes only so many writes.
bool AnswersOnlyOrders(const TFBIO& module);

TModuleChoices DconModelList(const TFBIO* module);
TModuleChoices DconProp1Values(const TFBIO& module);
TModuleChoices DconProp2Values(const TFBIO& module);
int DconChannels(const TFBIO& module);
