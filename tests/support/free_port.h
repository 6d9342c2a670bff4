// Where a test or a benchmark may serve a plant.
#pragma once

#include <unistd.h>

#include "base/socket.h"

// A base port that is free, with the one above it for the search.
inline int FreePlantPort() {
    for (int port = 32001 - getpid() % 5000 * 2;; port -= 2) try {
            ListenTcp({LoopbackIp, quint16(port)});
            OpenUdp({LoopbackIp, quint16(port + 1)});
            return port;
        } catch (const ESocket&) {
        }
}
