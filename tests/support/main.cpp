// The entry of every test program: one Qt application, one fixed time zone, no display needed.
#include <gtest/gtest.h>

#ifdef GUI_TEST
#include <QApplication>
using TTestApplication = QApplication;
#else
#include <QCoreApplication>
using TTestApplication = QCoreApplication;
#endif

#include "support/paths.h"

QString SourcePath(const QString& name) {
    return QStringLiteral(SOURCE_DIR "/") + name;
}
QString ProgramPath(const QString& name) {
    return QStringLiteral(BIN_DIR "/") + name;
}

int main(int argc, char** argv) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("TZ", "Europe/Moscow");
    testing::InitGoogleTest(&argc, argv);
    TTestApplication app(argc, argv);
    return RUN_ALL_TESTS();
}
