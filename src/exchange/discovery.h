// How a workstation finds the master server of its project: it asks the whole network, and the server that runs the
// project answers with its name.
#pragma once

#include <functional>

#include "base/socket.h"

constexpr int DefaultBasePort = 19020;  // of the server's TCP port; the search goes to the one above

struct TMasterRecord {
    qint32 BasePort = -1;
    QString Host;                     // upper case, at most 15 bytes
    quint8 Sender = 0, Reserved = 0;  // 1 and 0 in a workstation's request, 0 and 0 in an answer
    QString Project;                  // at most 32 bytes

    bool SamePlant(const TMasterRecord& other) const;
};

QByteArray PackSearch(const TMasterRecord& record);
std::optional<TMasterRecord> UnpackSearch(QByteArrayView datagram);  // none when it is no search packet
QString OwnHostName();                                               // as it stands in the record

class TCmdClient {
public:
    TCmdClient(qint32 basePort, const QString& project, const QString& host = OwnHostName());

    // Asks and reads answers until the right one comes or the time has passed. Master then tells who it is, and
    // MasterIp where the answer came from.
    bool FindMaster(TMsec timeout, TWaker& waker);

    const TMasterRecord Own;
    TMasterRecord Master;
    quint32 MasterIp = 0;
    bool Local() const;  // the master runs on this machine. Names don't tell: two machines may have the same one.

    TNetAddress Target;  // the broadcast address, or that of a known server
    // Sends a datagram and returns 0 or the system's error number; tests put a broken network here.
    std::function<int(const TSocket&, TNetAddress, QByteArrayView)> SendTo;
};

// The server's side: answers who asks for its project.
class TSearchAnswer {
public:
    TSearchAnswer(qint32 basePort, const QString& project, const QString& host = OwnHostName());

    int Fd() const { return socket.Fd(); }
    void Work();  // answers the requests that wait, but not all of a flood

    const TMasterRecord Own;

private:
    TSocket socket;
};
