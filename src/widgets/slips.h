// What a slip of the hand must not do in any window of a program: choose, answer or change what nobody has read.
//
// - A menu under the right button and a list open while the button goes down. Letting it go chooses nothing there, and
//   neither does a second click at the same place.
// - A message takes no mouse and no key in its first half second, and looks so. What lies below a dialog takes none for
//   as long after it has closed.
// - A frame that comes up takes no click before anybody could see it, and closes the menu of the one before, whose
//   orders would seem to be its own.
// - A key that is held answers only what it was pressed for.
// - The wheel scrolls. It turns over no list, number or date.
#pragma once

class QPoint;
class QWidget;

void GuardAgainstSlips();               // once is enough
void HasComeUp(const QWidget& window);  // where something else was

// Whether a click of the left button at this point of the screen would be taken for a slip now.
bool IsSlipAt(const QWidget& widget, QPoint at);
