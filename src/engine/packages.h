// Packages: shared objects beside the program that add types of blocks (and screen elements, procedures, providers) to
// it. A package links the rooms that it needs and has one entry, which registers what it brings:
//
//     extern "C" void InitPackage() { RegisterFBType<TKilnScanner>(); }
//
// The entry refuses by throwing; a static object must not, since that would end the program. Packages stay loaded until
// the process ends, since blocks and tables point into them.
#pragma once

#include <functional>

#include <QString>

// Starts every "*.so" of the folder in the order of their names; no folder means the program's own. Call it after the
// standard types are registered and before any other thread runs. A package that fails is told by name and leaves
// nothing behind; the others go on.
void LoadPackagesFromFolder(const QString& folder = {});

// Throws when the file was cut short, or built for another version of the programs: not one line of it may run then.
void CheckBuiltForThis(const QString& file);
extern const char* const RoomVersion;  // made of the rooms' headers by cmake/room_version.cmake

// For a registry that packages write to: undo takes back the entry just made, should the package that starts now fail.
void OnPackageFailure(std::function<void()> undo);
