#pragma once

class QWidget;

// The settings of the program, one window at most. Pages load when it opens, and again when it is asked for once more.
void ShowSettingsDialog(QWidget* parent);
