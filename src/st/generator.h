// Turns one program's intermediate code into machine code: 32-bit for the PC level, where the interpreter of machine.h
// runs it, and 16-bit real mode for the lower-level controllers. Every byte is fixed: projects, servers and controllers
// hold such code. The result names no address: a list of links says what belongs where.
#pragma once

#include <QStringList>

#include "st/icode.h"

struct TMachineCode {
    QByteArray Code;
    // 16-bit words: the length of the executable part, then pairs of what (a parameter 0..255, data slot j as -1-j, the
    // text of string slot j as -256-j, procedure s as 256+s) and where.
    QByteArray Links;
    QStringList Imports;  // 16-bit: the modules whose procedures the code calls
};

// Kinds: stFloat, stBoolean, stFB, stRelayList. "relative" code finds its parameters through the table that it is
// called with, so one block serves many tables. Throws EAssert with a text for the user where a target lacks a
// construct.
TMachineCode GenerateCode32(QByteArrayView code, TSTType kind, bool relative);
TMachineCode GenerateCode16(QByteArrayView code, TSTType kind, bool relative, bool real48);
