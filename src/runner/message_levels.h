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
    void SaveSettings();   // throws when the machine's settings cannot be written
    void CompactLayout();  // hides all but the options of the list's window

private:
    struct TLevel {
        QCheckBox *Visible, *Sound, *Loop;
    };

    // Hiding a level keeps its bits in the sound and loop masks, so that it sounds as before when it is shown again.
    void SetVisible(int level, bool on);
    void SetSound(int level, bool on);
    void SetLoop(int level, bool on);

    QGroupBox* showAlerter;
    QWidget* levelTable;
    std::array<QCheckBox*, 5> options;
    std::array<TLevel, 7> levels{};  // by level; 0 is not used
};
