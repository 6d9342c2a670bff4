// The thread that talks to a doser's instrument, so that the cycle never waits for it. A request goes in with all its
// values and a result comes out; the thread touches no field and no clock of the plant. It reads and writes the port
// under the project's lock, which whoever serves the project holds meanwhile; opening and closing is left to the cycle.
#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>

#include "blocks/dosers/instrument_link.h"

class TFBPort;
class TProject;

enum TDoserRequestCode : quint8 { drStart = 1, drStop, drResetFault, drShare, drLoad, drState, drResetMass };

struct TDoserRequest {
    TDoserRequestCode Code = drState;
    int Channel = 0;    // the feeder, from 1
    double Value = 0;   // its share, or the line's set point
    bool Keep = false;  // the set point is not for the flash memory
};

struct TDoserResult {
    bool Done = false;
    std::optional<TFeederState> State = {};
    bool AfterSilence = false;  // what was read before may hold no longer
    bool Switched = false;      // perhaps, where it is not done
};

// Its owner calls it under the project's lock.
class AEThread {
public:
    AEThread();
    ~AEThread() { Cancel(); }  // ends at once, also in the middle of a request

    // Only when the last request has given its result, or was cancelled.
    void Post(TFBPort& port, const TDoserRequest& request, const TInstrumentLimits& limits);
    std::optional<TDoserResult> TakeResult();
    void Cancel();  // from now on the port is not touched, and no result comes

private:
    struct TJob {
        TProject* Project;
        TFBPort* Port;
        int PortId;
        TDoserRequest Request;
        TInstrumentLimits Limits;
        std::stop_token Cancelled;
    };
    class TPortLine;

    void Execute(const std::stop_token& end);

    std::stop_source cancel;  // of the last request; the owner's alone
    std::mutex lock;          // for the three below; nobody asks for the project's lock under it
    std::optional<TJob> job;
    std::optional<TDoserResult> result;
    bool inStep = false;  // the instrument waits for a new command, and not for the rest of one
    std::condition_variable_any posted;
    std::jthread thread;
};
