// A scenario: a small project in plant text, a line "---", then what happens and what must come of it, by the plant's
// own clock of 1/100 s:
//
//     cycle 10                            # ticks between cycles
//     lower-level                         # controllers are not simulated here, so their links talk
//     20    Mill.M1.Command = 3           # the write, the cycle of tick 20, then the checks
//     20    Mill.M1.State == 1
//     60    Mill.Level.XBL ~= 10          # floats, within 1e-4 of the larger value; < and > stand for themselves
//     70    Mill.M1.AlarmNo shows "Нет пуска"   # what people read, and how grave it is
//     70    Mill.M1.AlarmNo level 6
//     70    Mill.M1.CTm editable False    # for whoever sits at the screen (SYSTEM.SecureMode)
//     70    Mill.M1.CTm has a tag         # so frames can show it; "has no tag"
//     80    Mill.Valve.FB100 refuses 6554 # a write that must leave the field as it was
//     80    message "Деление на ноль"     # the engine has told this since the last check of its kind
//     90    Mill.Line receives ">00FF" 0D # bytes on a line: plant/port_steps.h
//     95    restart                       # the next cycle is a new server's first, with the settings that it keeps
//     100   Slurry calculates           # waits for the thread of a basin complex; the next cycle has its result
//
// A message that nobody expects is a failed check too. The steps are rows of a table: plant/scenario_steps.h.
#pragma once

#include <functional>

#include <QString>

struct TScenarioResult {
    int Passed = 0, Failed = 0;
};

// Calls tell with a line for each failed check. A scenario that cannot be read is one failure.
TScenarioResult RunScenario(const QString& fileName, const std::function<void(const QString&)>& tell);
