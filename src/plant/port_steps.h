// The steps in which a scenario plays the peer on a line (docs/plant.md). The line is a null modem without a partner,
// "Line : PCrossPort".
#pragma once

#include "plant/scenario_steps.h"

void TakeFarEnd(TScenarioRun& run, const TScenarioStep& step);
void ReceivesStep(TScenarioRun& run, const TScenarioStep& step);
void TakesStep(TScenarioRun& run, const TScenarioStep& step);
void SentStep(TScenarioRun& run, const TScenarioStep& step);
