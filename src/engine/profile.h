// Where the time of a cycle goes: each block's total and longest serve, off unless somebody asks.
#pragma once

#include <array>

#include <QString>

// Parts of the cycle that are no blocks.
enum TPseudoId : int {
    psHeapCheck = 0,
    psAfterServe = -1,
    psPreLink = -2,
    psPreServe = -3,
    psSaveSettings = -4,
    psProjectPreServe = -5,
    psInitRefs = -6,
    psTimerFlags = -7,
    psSaveProject = -8,
    psArchive = -9,
    psLinkCheck = -10,
    psTwoServers = -11,
};
QString PseudoIdName(int id);

struct TServeStatistic {
    quint64 TotalUs = 0;  // of a server that runs for months
    quint32 LongestUs = 0;
    std::array<quint32, 5> Counters{};
};

extern bool ProfilingOn;
void BeginServeTime();             // the time since the last call belongs to nobody: a cycle begins
void AccountServeTimeNow(int id);  // the time since the last call belongs to id
inline void AccountServeTime(int id) {
    if (ProfilingOn) [[unlikely]]
        AccountServeTimeNow(id);
}
void AddFBStatistic(int id, int counter, quint32 value);
const TServeStatistic* ServeStatistic(int id);
void ResetServeStatistics();
