#include "base/streams.h"

#include <fcntl.h>
#include <unistd.h>

void OpenMissingStreams() {
    int lowestFree = open("/dev/null", O_RDWR);
    while (lowestFree >= 0 && lowestFree <= STDERR_FILENO) lowestFree = open("/dev/null", O_RDWR);
    if (lowestFree >= 0) close(lowestFree);
}
