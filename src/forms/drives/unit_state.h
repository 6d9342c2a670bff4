// The state of a control unit at a glance: its mode, its phase, what its outputs are told and where it is ordered to.
// Whoever calls holds the project's lock.
#pragma once

#include <QGroupBox>

#include "blocks/drives/control_unit.h"

class QLabel;
class QPlainTextEdit;

class TUluPanels : public QGroupBox {
public:
    void SetFB(const TUlu* unit);  // nil hides the frame
    void HideOutputs();            // of a unit that has none of its own

protected:
    enum TPanel { pnMode, pnGo, pnSetDo, pnDir, pnADir, PanelCount };
    explicit TUluPanels(const QStringList& captions);
    int AutoDirective() const;                                         // a byte in some types
    void Show(TPanel panel, const void* member, const QString& text);  // or that the member is not known
    void ShowMode();

    const TUlu* unit = nullptr;
    std::array<QLabel*, PanelCount> captions{}, panels{};

private:
    bool hasOutputs = true;
};

// In signs, for the page of the simulation.
class TUluStateFrame final : public TUluPanels {
public:
    TUluStateFrame();
    void UpdateState();
};

// In words, with the unit's alarms.
class TUluHumanStateFrame final : public TUluPanels {
public:
    TUluHumanStateFrame();
    void UpdateState(const QString& stateText = {});  // a text in the place of the unit's own for its state

private:
    QString NameOf(int field, quint32 value, const QStringList& otherwise) const;

    QPlainTextEdit* const alarms;
    QString shownAlarms;
};
