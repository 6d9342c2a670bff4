// The texts of the DCON protocol: commands for modules, and what their answers say. Nothing here knows time or a port.
#pragma once

#include <optional>

#include <QByteArray>

#include "blocks/modules/module.h"

constexpr int MaxDconLine = 64;  // with its checksum and its carriage return

// What a command is answered with.
enum TDconKind : quint8 {
    dkHostOK,           // nothing: it is a broadcast
    dkReset,            // !AA
    dkName,             // !AA, and nothing else is wanted
    dkAddressedOutput,  // !AA
    dkOutput,           // >
    dkInput,            // > and data
    dkAddressedInput,   // !AA and data
    dkDebug,            // anything
};

struct TDconCommand {
    TDconKind Kind = dkHostOK;
    QByteArray Text = "~**";
};

TDconCommand DconResetCommand(quint8 address);
// Reads the module's inputs or writes its outputs as they stand. Throws when its properties name no command.
TDconCommand DconDataCommand(TFBIO& module, quint8 address);
// Asks a discrete output module how its outputs stand.
TDconCommand DconOutputsQuestion(const TFBIO& module, quint8 address);

QByteArray DconLine(const QByteArray& text, bool checksum);               // a text that is too long is cut
std::optional<QByteArray> WithoutDconChecksum(const QByteArray& answer);  // nothing: the sum is wrong

// Whether an answer begins as it must for this kind of command; any address will do where none is given.
bool DconAnswerFits(const QByteArray& answer, TDconKind kind, std::optional<quint8> address);
// Judges the rest of such an answer, and only when all of it is good gives the module its inputs.
bool TakeDconAnswer(const QByteArray& answer, TDconKind kind, TFBIO& module);
