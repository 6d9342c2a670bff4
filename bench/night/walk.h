// The rounds of a night: every window of a table is opened and closed in each, and once in the night the server is
// killed under it, and once more to come back with another project.
#pragma once

#include <deque>

#include "night/hands.h"
#include "night/works.h"

class TClientDataCache;

// A line of the table: how a window is opened from the one above it.
struct TVisit {
    QString Class;  // of the window that must come; "*" is any but a box
    QStringList Steps;
    const TVisit* Above = nullptr;

    QString Name() const;
};

// One of the two programs, as the night meets it. All of it is for the window thread.
struct TNightProgram {
    std::unique_ptr<QWidget> Main;
    std::function<TClientDataCache*()> Cache;
    std::map<QString, TStepKind> Steps = CommonSteps();
    // The lines that follow from the demo and the registries; it gets those that are written.
    std::function<QStringList(const QStringList& written)> DerivedLines;
};
TNightProgram StartRunner(const TNightWorks& works);
TNightProgram StartDesigner(const TNightWorks& works);

struct TNightOptions {
    QString Table;  // its file
    int Rounds = 100;
    QString Only;  // the windows whose way holds this text
};

// In a thread that is not the windows'. Prints what it finds; false when a window or the memory has failed.
bool WalkTheNight(const TNightProgram& program, const TNightWorks& works, const TNightOptions& options);
