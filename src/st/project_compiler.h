// Compiles the programs of one block of the project. It tells the language what every name in a text designates, keeps
// a program inside the part of the plant that it may touch, and writes the fields that it uses back into the block as
// its references.
#pragma once

#include "engine/fb.h"
#include "st/icode.h"

struct TCompileResult {
    QString Errors;                // one a line; "" when everything compiled
    int ErrStart = 0, ErrEnd = 0;  // the part of the (first) text that is wrong, from 1
    int Program = 0;               // the text that the first error is in, from 0
};

// The block's references follow its programs even when they have errors. An exception is reported and swallowed.
TCompileResult CompileFB(TFB& fb);
// For a block that binds its references and has filled its parameters. In a running plant they may lead to values of
// other types than before, which the code would misread; and one may come back without which a program was switched
// off. Then the block is compiled and bound anew, and the answer is true.
bool RecompiledForNewRefs(TFB& fb);
// For the node that runs the project, at its start and now and then: programs that are switched off are compiled, since
// nobody else would do it in a served plant, and the value that they could not bear may have gone. Tells what does not
// compile. Begins with the block of that GlobalId, and gives that of the next one when so many have had their turn, or
// 0.
int CompileSwitchedOff(TProject& project, int from = 1, int most = INT_MAX);
// Compiles one text as a program of the block, for the editor. Changes nothing.
TCompileResult CheckProgram(TFB& fb, const QString& text, TSTType kind);
// The same for all programs of an edited copy of the block, as CompileFB would judge them on the block itself.
TCompileResult CheckProgramsOfCopy(TFB& fb, TFB& copy);
// Changes nothing in the block: a line for the check of the configuration, or "".
QString CheckProgramsOf(TFB& fb);
