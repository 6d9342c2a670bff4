// Message boxes for what code asks (base/ask.h). A program with windows installs them once, at its start, and with
// them the guard against slips of the hand (slips.h).
#pragma once

void InstallMessageBoxes();
