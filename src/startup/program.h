// What the workstation and the designer do alike when they start. A frame that one of them reads, the other must read
// too, so whatever registers a type, a class or a form does it here.
#pragma once

#include <optional>

#include <QStringList>

struct TCommandLine {
    // Takes --settings and --data, and answers --help and wrong options on the terminal, before a display is needed.
    // usage tells of what the program is and takes; the lines of the options are added to it.
    TCommandLine(int argc, char** argv, const QString& program, const QString& usage, int maxFiles = 0);

    std::optional<int> ExitCode;  // set when the program has nothing more to do
    QStringList Files;
};

void RegisterStandardClasses();  // may be called again
void PrepareProgram();           // once there is an application: boxes, those classes, the packages beside the program
int EndProgram(int status);      // once the windows are gone; gives the status back, or ends at once with it
