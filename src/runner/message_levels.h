// What the alarm list does: which levels it shows and sounds, and how its window behaves.
#pragma once

#include <array>

#include <QDialog>

class QCheckBox;
class QGroupBox;

class THighLevel final : public QDialog {
public:
    explicit THighLevel(QWidget* parent = nullptr);

    void LoadSettings();
    void SaveSettings();
    void CompactLayout();  // the window's behaviour alone

private:
    struct TLevel {
        QCheckBox *Visible, *Sound, *Loop;
    };

    // What a level is not asked to do now it still remembers: a level shown again sounds as it did before.
    void SetVisible(int level, bool on);
    void SetSound(int level, bool on);
    void SetLoop(int level, bool on);

    QGroupBox* showAlerter;
    QWidget* levelTable;
    std::array<QCheckBox*, 5> options;
    std::array<TLevel, 7> levels{};  // from 1 on
};
