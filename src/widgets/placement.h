// Where windows open.
#pragma once

#include <functional>

#include <QRect>

class QScreen;
class QWidget;

// The part of a screen that no panel takes.
QRect FreeRoom(const QScreen& screen);

// False while no monitor is on: Qt leaves the last one its size, but the desktop shrinks to next to nothing.
bool IsOn(const QScreen& screen);

// Places a window now, and anew whenever the room of the main screen has changed, as a panel or another screen may come
// late or go. The room that place gets begins where the window's border shall stand, and has the size inside it.
void KeepPlaced(QWidget& window, std::function<void(const QRect& room)> place);

// Makes a dialog open in the middle of its parent's screen; call it before the dialog is shown. Qt would centre the
// dialog on its parent, which for the workstation's narrow strip means over the clock and the state of the link.
void CenterOnScreen(QWidget& dialog);

// Moves a window, and shrinks it if need be, so that it is wholly on its screen with its title bar.
void MoveOntoScreen(QWidget& window);

// Shows a window in front of the others, also a minimised one, and leaves the keyboard where it is.
void ShowWithoutKeyboard(QWidget& window);
