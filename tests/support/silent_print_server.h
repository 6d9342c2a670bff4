// A print server that hangs: the system takes its connections, and nobody answers.
#pragma once

#include "base/format.h"
#include "support/free_port.h"

struct TSilentPrintServer {
    const QByteArray Address = Format(u"127.0.0.1:%d", FreePlantPort()).toUtf8();
    const TSocket Listener = ListenTcp({LoopbackIp, quint16(Address.split(':').last().toInt())});

    TSilentPrintServer() { qputenv("CUPS_SERVER", Address); }
    ~TSilentPrintServer() { qunsetenv("CUPS_SERVER"); }
};
