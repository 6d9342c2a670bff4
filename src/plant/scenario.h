// A scenario: a small project in plant text, a line "---", then what happens and what must come of it, by the plant's
// own clock of 1/100 s. docs/plant.md is the manual; the steps are rows of a table, plant/scenario_steps.h.
#pragma once

#include <functional>

#include <QString>

struct TScenarioResult {
    int Passed = 0, Failed = 0;
};

// Calls tell with a line for each failed check. A scenario that cannot be read is one failure. One that begins with the
// "---" plays on the plant of plantFile.
TScenarioResult RunScenario(const QString& fileName, const QString& plantFile,
                            const std::function<void(const QString&)>& tell);
