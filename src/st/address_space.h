// What a 32-bit address means to compiled code: the number of a window in the upper 14 bits, an offset in the lower 18.
// A window names its owner (parameter 3, the text of slot 7), never memory, so addresses are constants, linking needs
// none of this process and every access is checked. Window 0 is nil.
#pragma once

#include <QtGlobal>

enum TStWindow : quint32 {
    wnNil,
    wnImage,  // the code, its data slots (a copy for each run) and its texts
    wnStack,
    wnTable,                          // addresses of the parameters, for relative code
    wnProcedures,                     // only to be called
    wnCells = 16,                     // the value of parameter p
    wnCellTexts = wnCells + 256,      // the characters of parameter p, to be changed one by one
    wnCellElems = wnCellTexts + 256,  // the elements of parameter p, a vector block
    wnSlotTexts = wnCellElems + 256,  // the text of slot j
    wnTexts = wnSlotTexts + 512,      // texts as they were when an expression read them, reused in turn
    wnObjectElems = wnTexts + 1024,   // the elements of object k
    wnObjects = 8192,                 // blocks that a run came across, 128 bytes apart
};

constexpr int WindowBits = 18;
constexpr quint32 WindowMask = (1u << WindowBits) - 1;
constexpr quint32 ObjectStep = 128;
constexpr quint32 MaxObjects = wnObjects - wnObjectElems;
constexpr quint32 ElementsOffset = 64;  // where a vector block keeps the address of its elements
constexpr quint32 ProcedureStep = 16;
constexpr quint32 MaxStSlots = 356;  // data slots of a block

constexpr quint32 StAddress(quint32 window, quint32 offset = 0) {
    return (window << WindowBits) + offset;
}
