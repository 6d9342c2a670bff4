// Message boxes for what code asks (base/ask.h). A program with windows installs them once, at its start.
#pragma once

void InstallMessageBoxes();
