#pragma once

// First of all in main: whoever starts a program may have closed its standard streams. The log would then go into
// whatever is opened next, like the connection to the screen or to a workstation.
void OpenMissingStreams();
