// Opens a key of machine.conf for somebody who must know whether it can be had: MachineSettings alone gives a key that
// is missing or cannot be read as an empty one.
#pragma once

#include <optional>

#include "base/settings.h"

enum TKeyMode : quint8 { kmTryRead, kmRead, kmWrite, kmReadOrCreate };

// Only kmTryRead gives nothing for a key that cannot be had; the others throw EInOutError.
std::optional<TSettings> OpenMachineIniKey(QStringView key, TKeyMode mode);
