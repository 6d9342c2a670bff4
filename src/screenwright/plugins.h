// Plug-ins: shared objects in the folder "Plugins" that add classes to the palette. The section "ActivePlugins" of
// "Gen.Ini" names those that are wanted. examples/plugin is a whole one; each of the three entries may be missing:
//
//     extern "C" void GEN_AUTOEXEC(TClasses& palette);  // appends its rows; refuses by throwing
//     extern "C" void GEN_UNLOADPLUGIN();
//     extern "C" const char* GETDESCRIPTION();          // UTF-8
//
// One that is switched off loses its classes but stays in memory, since type records and defaults point into it.
#pragma once

#include "frames/kernel/registry.h"

struct TPlugin {
    QString FileName;  // without its folder
    QString Path;
    void* Module = nullptr;  // while it is active
    std::vector<const TClassInfo*> Classes = {};

    QString Description() const;  // of an active one
};

class TPlugins {
public:
    TPlugins() = default;
    TPlugins(const TPlugins&) = delete;
    ~TPlugins() { Unload(); }

    QStringList Load();  // goes on after one that fails, and returns a message for each of those
    void Unload();       // no component of theirs may exist any more

    const std::vector<TPlugin>& List() const { return list; }  // all that were found, in the order of their names
    void WriteActive(const std::vector<bool>& ticked) const;   // for the next Load; throws

private:
    std::vector<TPlugin> list;
};
