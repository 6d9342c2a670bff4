// What ports need to know of this machine. "COM5" names the device of that serial port; "MemoryPrefix" stands before
// the names of shared memory, so that two plants on one machine do not meet.
#pragma once

#include "base/settings.h"

inline TSettings PortSettings() {
    return MachineSettings(u"SOFTWARE\\Velkor\\Ports");
}
