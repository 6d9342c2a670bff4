// Loads the two mixing libraries. Both export a MixBlend, so neither is linked: each is opened by its full path and
// keeps its names to itself. Once opened, a library stays in the process.
#pragma once

#include <optional>

#include <QString>

#include "mixing/entries.h"

// Where libblend_mixing.so and libmixing.so are looked for. Empty, as at the start: beside our own libraries.
void SetMixingLibraryFolder(const QString& folder);

std::optional<TBlendMixingEntries> LoadBlendMixing();  // nothing when the library or one of its entries is missing
std::optional<TMixingEntries> LoadMixing();            // nothing when the library is missing; a missing entry throws
