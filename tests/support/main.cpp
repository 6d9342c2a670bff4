// The entry of every test program: one Qt application, one fixed time zone, no display needed.
#include <gtest/gtest.h>

#include <QTemporaryDir>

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
    const QTemporaryDir settings;  // a plant that is given random values may switch its log files on
    qputenv("XDG_CONFIG_HOME", settings.path().toLocal8Bit());
    testing::InitGoogleTest(&argc, argv);
    TTestApplication app(argc, argv);
    return RUN_ALL_TESTS();
}
