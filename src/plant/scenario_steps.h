// The steps that a scenario may hold. A new kind of step is one row in the table of scenario_steps.cpp.
#pragma once

#include <functional>
#include <span>

#include "engine/project.h"
#include "plant/scenario.h"

// One line behind the "---": TICK [PATH] WORD TEXT.
struct TScenarioStep {
    int Line = 0;
    quint32 Tick = 0;
    QString Path, Word, Text;
};

// What a step works on. An EError that a step throws ends the scenario and is told with the step's line.
struct TScenarioRun {
    TProject Project;
    QStringList Messages;  // told by the engine and not yet expected by a step
    TScenarioResult Result;
    std::function<void(int line, const QString& text)> Tell;
    bool Restarts = false;  // the server does, before the next cycle

    // The controller's name may be left out of a path while there is only one. Both throw for a path that leads
    // nowhere.
    TFB& Block(const TScenarioStep& step) const;
    TTarget Field(const TScenarioStep& step);
    // Counts a check; one that does not hold is told with what was found instead.
    void Expect(const TScenarioStep& step, bool holds, const QString& found);

private:
    TFB* FindBlock(const QString& path) const;
};

enum TStepTime : quint8 { tsBeforeCycle, tsAfterCycle };

struct TStepRow {
    QStringView Word;
    TStepTime Time;
    void (*Run)(TScenarioRun& run, const TScenarioStep& step);
    bool HasPath = true;
    void (*Prepare)(TScenarioRun& run, const TScenarioStep& step) = nullptr;  // before the first cycle
};

std::span<const TStepRow> ScenarioSteps();
