// The steps in which a scenario plays the peer on a line. The line is a null modem without a partner, "Line :
// PCrossPort". Bytes are written as hexadecimal pairs and quoted texts, in any mix:
//
//     10  Mill.Line receives ">00FF" 0D   # before the cycle; one read never gives more than one such line
//     10  Mill.Line sent "@01" 0D         # all that was written since the last "sent"
//     20  Mill.Line sent 08 00 ?? 00 ...  # ?? is any byte, ... any bytes or none
//     30  Mill.Line sent nothing
//     40  Mill.Line takes 3               # from now on a write is cut to so many bytes
#pragma once

#include "plant/scenario_steps.h"

void TakeFarEnd(TScenarioRun& run, const TScenarioStep& step);
void ReceivesStep(TScenarioRun& run, const TScenarioStep& step);
void TakesStep(TScenarioRun& run, const TScenarioStep& step);
void SentStep(TScenarioRun& run, const TScenarioStep& step);
