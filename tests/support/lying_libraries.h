// While this lives, the mixing libraries are those of tests/packages/lying_*.cpp.
#pragma once

#include <QLibrary>

#include "blocks/cement/manager/blend_calc.h"
#include "blocks/cement/mixing_libraries.h"
#include "support/paths.h"

struct TLyingLibraries {
    TLyingLibraries() { Use(ProgramPath(u"tests/lying"_s)); }
    ~TLyingLibraries() { Use({}); }

    // An optimal blend of the basin complex does not end while it is held.
    static void Hold(bool on) {
        reinterpret_cast<void (*)(bool)>(QLibrary::resolve(ProgramPath(u"tests/lying/libmixing.so"_s), "Hold"))(on);
    }

private:
    static void Use(const QString& folder) {
        SetMixingLibraryFolder(folder);
        BlendCalc().Unload();
    }
};
