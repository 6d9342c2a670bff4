// Packages: shared objects beside the program that add types of blocks (and screen elements, procedures, providers) to
// it. A package links the rooms that it needs and has one entry, which registers what it brings:
//
//     extern "C" void InitPackage() { RegisterFBType<TKilnScanner>(); }
//
// The entry refuses by throwing. Packages stay loaded until the process ends, since blocks and tables point into them.
#pragma once

#include <QString>

// Starts every "*.so" of the folder in the order of their names; no folder means the program's own. Call it after the
// standard types are registered and before any other thread runs. A package that fails is told by name and leaves no
// type behind; the others go on.
void LoadPackagesFromFolder(const QString& folder = {});
