// Three processors for generated code: the machine of this system, and an independent one in its 32-bit and 16-bit
// modes, for which the links are applied with real addresses as a controller does it.
#pragma once

#include "st/generator.h"
#include "st/world.h"

void RunOnMachine(const TMachineCode& code, TSTType kind, bool relative, TWorld& world);
void RunOnJudge32(const TMachineCode& code, TSTType kind, TWorld& world);
void RunOnJudge16(const TMachineCode& code, TSTType kind, bool real48, TWorld& world);
