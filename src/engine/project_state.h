// What holds for a whole project while it runs, and for no other project of the process: a workstation has the live
// plant and, beside it, the projects of its archives. Loading or clearing a project leaves this as it is.
#pragma once

#include <functional>

#include "base/ticks.h"
#include "engine/field_types.h"

// What the running program is for the project.
enum TNodeRole : quint8 {
    nrNone = 0,     // no exchange: the project is only edited or looked at
    nrRunner = 1,   // runs the project by itself
    nrServer = 2,   // runs it and serves workstations
    nrServer2 = 3,  // runs commands, but owns neither the project's files nor its link to the lower level
    nrClient = 4,   // shows what a server says and runs no command
};

struct TProjectState {
    TNodeRole NodeRole = nrNone;
    bool NodeRunsPlant() const { return NodeRole == nrRunner || NodeRole == nrServer; }
    bool SimulateOnSU = false;  // controllers that are not bound to the lower level run here
    bool OnlineMode = false;    // the edited project is the running one: forms refuse to change its structure
    bool RefEditMode = false;   // a server drives the cycle: it binds changed references, and ports are its alone

    // The values of the branch SYSTEM. A window reads their tags, not these.
    quint8 SecurityLevel = smOper;  // TSecureMode of whoever sits at the screens
    TBool SimPrj;                   // the permission to simulate, also for the lower level at a start
    TBool SavePrj, HangMainLoop;
    QString MasterDbName, SlaveDbName;

    // Fields that all controllers share.
    TBool ConstantTrue = true, ConstantFalse;  // put right at each cycle, in case a block wrote to one
    TBool ShiftBegin, ShiftEnd;                // for one cycle
    TSecondPulse Seconds;

    // Mean values and running hours are kept over an interval. Whoever drives the cycle sets it, and says when it ends.
    qint32 TEPInterval = 0;                                 // s; while it is 0 nothing is accumulated
    bool TEPIntervalEnded = false;                          // for one cycle; then TProject::ResetTEPs
    qint32 HourScale = 360000, HourScaleMeasured = 360000;  // ticks an hour, by definition and by a better clock

    // Hooks for whoever drives the cycle; each may be empty.
    std::function<void(const TFB&, int field)> FieldChangeNotifier;  // an archived value is worth a record now
    std::function<void(int globalId, int message)> OnFieldChange;    // a block announces a message: TFB::MessageInfo
    std::function<void(int reference, TFBAddr target, int globalId)> OnRefChange;  // in RefEditMode
    std::function<void()> OnStopServe;                                             // a block asks that the cycle stop

    // Of a workstation's connection: whether the server has told the value of that field.
    std::function<bool(const TFB&, int field)> FieldHasCome;
};
