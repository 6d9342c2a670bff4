// Questions and notices for whoever sits at the screen. Code asks here and never opens a box itself: a window program
// installs message boxes, a test installs a script of answers, and where nobody sits the safe answer is taken.
// Only for the window thread; other threads tell through ShowEngineMessage (base/log.h).
#pragma once

#include <functional>

#include <QString>

#include "base/scoped.h"

enum TAskKind : quint8 { akInfo, akWarning, akError, akConfirm };

// The last two tell whether a command on a list applies to the marked rows or to the current one.
enum TAnswer : quint8 { anOk = 1, anCancel = 2, anYes = 4, anNo = 8, anForMarked = 16, anForCurrent = 32 };

using TAskService = std::function<TAnswer(TAskKind kind, const QString& text, int buttons)>;

// buttons is a sum of answers; the one returned is among them. Closing the box counts as the most careful of them.
TAnswer Ask(TAskKind kind, const QString& text, int buttons = anOk);
TAnswer CarefulAnswer(int buttons);
TAskService SetAskService(TAskService service);  // returns the one before

// Runs work; when it throws, shows the error (unless EAbort) and returns False. Every handler of a window event
// that may fail goes through here: an exception that reaches the event loop ends the program.
bool Guarded(const std::function<void()>& work);
using TAskScope = TInstalled<SetAskService>;
