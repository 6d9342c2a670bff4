// Where windows open.
#pragma once

class QWidget;

// Makes a dialog open in the middle of its parent's screen; call it before the dialog is shown. Qt would centre the
// dialog on its parent, which for the workstation's narrow strip means over the clock and the state of the link.
void CenterOnScreen(QWidget& dialog);
