#pragma once

class QWidget;

// A page of the settings. "Закрыть" and "Применить" make each page save, then apply.
class ITuningPage {
public:
    virtual void LoadSettings() {}
    virtual void SaveSettings() {}
    virtual void ApplySettings() {}

protected:
    ~ITuningPage() = default;
};

// The settings of the program, one window at most. Pages load when it opens, and again when it is asked for once more.
void ShowSettingsDialog(QWidget* parent);
