// What the forms of all drives share: the tunings of the control unit, its state in words, and the page on which its
// simulated travel is watched and moved. A member of the family adds its rows to the groups named here.
#pragma once

#include "blocks/drives/control_unit.h"
#include "forms/core/fb_props.h"
#include "forms/core/marked_slider.h"

class TUluHumanStateFrame;

// The mean of the times of the moves since the page was opened.
struct TMeanTime {
    qint64 Sum = 0, Count = 0;
    void Add(qint64 ticks) { Sum += ticks, ++Count; }
    QString Text() const;
};

class TULUProps : public TFbProps {
protected:
    void Build() override;
    TPropsPageId FirstPage() const override;
    TUlu& Unit() const { return FB<TUlu>(); }

    // ── Where an heir's rows go, after the inherited Build
    TRows& Configuration() const { return *configuration; }  // on the page of tunings
    TRows& Signals() const { return *signalRows; }           // these two on the page of the simulation
    TRows& Times() const { return *timeRows; }
    TRows& Columns() const { return *columns; }  // those two groups, and further ones beside them
    TEditRow& ControlTimeRow() const { return *controlTime; }

    // ── What an heir replaces; all under the lock
    virtual void BuildStatus();
    virtual void AddSensorSignals();                 // those of the ends, which stand first
    virtual void AddTimeRows();                      // the current and the mean time of a move
    virtual std::optional<qint64> Position() const;  // on the travel, in ticks; nothing where it is not known
    virtual std::pair<qint64, qint64> SliderRange() const;
    virtual std::vector<TSliderMark> SliderMarks() const;
    virtual bool ShowsSlider() const { return !Unit().RunsElsewhere(); }
    virtual void ResetStatistics() { switchTimes = {}; }  // the page of the simulation is opened
    virtual void AddSwitchTime();                         // a move has ended

private:
    void BuildTunings();
    void BuildSimulation();
    void MoveSlider(bool braked);
    qint64 CurrentSwitchTime();

    TRows *configuration = nullptr, *signalRows = nullptr, *timeRows = nullptr, *columns = nullptr;
    TEditRow* controlTime = nullptr;
    TMarkedSlider* slider = nullptr;
    TMeanTime switchTimes;
    TTickTimer ownTimer;  // of a unit on the lower level, whose timer counts the ticks of another machine
    bool lastStable = false;
    int brakePhase = 1;
};
