// The application of a benchmark with windows. They stay off the screen unless QT_QPA_PLATFORM names a platform.
#pragma once

#include <benchmark/benchmark.h>

#include <QApplication>

// The application keeps a reference to argc.
inline QApplication BenchApplication(int& argc, char** argv) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    benchmark::Initialize(&argc, argv);
    return QApplication(argc, argv);
}
