// Where the keyboard is on a frame. Keys in an input, a list or a button are orders, so the keyboard gets into one only
// by the operator's click or Tab. Wherever Qt would hand it on by itself, it goes to the frame, where keys do nothing.
// And a slip is no order: neither a key that is held nor a second click that meets something else (widgets/slips.h).
#pragma once

class QWidget;
class TWindowElem;

void GuardKeyboard(TWindowElem& element);  // its new widget: deaf in the designer, and lets go when the window is left
void ReleaseKeyboard(QWidget& widget);     // if it or a part of it has the keyboard, the frame gets it
void ApplyTabOrder(TWindowElem& root);     // of all widgets on it
