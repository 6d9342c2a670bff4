// Memory that the programs of one user share under a name. The system keeps it even when they are killed, so the first
// user in clears it and the last one out removes it.
#pragma once

#include "base/socket.h"

class TSharedArea {
public:
    TSharedArea(const QString& name, size_t size);  // throws EInOutError; never waits
    ~TSharedArea();
    TSharedArea(const TSharedArea&) = delete;
    void* Memory() const { return memory; }

private:
    const QByteArray systemName;
    const size_t size;
    TSocket file;  // every user holds a shared lock on it
    void* memory = nullptr;
};
