// The small plant that the package brings: what an engineer copies must open without a fault.
#include <gtest/gtest.h>

#include "base/disk_file.h"
#include "base/folders.h"
#include "frames/window/frame_window.h"
#include "frames/window/menu_file.h"
#include "reports/pages/prepared_report.h"
#include "reports/report.h"
#include "runner/main_window.h"
#include "startup/program.h"
#include "support/served_plant.h"
#include "support/sqlite_reports.h"

namespace {

QByteArray Example(const QString& name) {
    return ReadWholeFile(SourcePath(u"examples/crusher/"_s + name));
}

void ExpectFramesToExist(TComponent& menu, const QDir& folder) {
    for (const auto& line : menu.Children()) {
        const QString frame = dynamic_cast<TStoredItem&>(*line).KadrName;
        EXPECT_TRUE(frame.isEmpty() || folder.exists(frame)) << frame.toStdString();
        ExpectFramesToExist(*line, folder);
    }
}

TEST(Example, ItsFrameFindsAllOfItsPlant) {
    RegisterStandardClasses();
    const TServedPlant server(Example(u"Works.plant"_s), u"Works.plant"_s, {u"--simulate"_s});
    const QTemporaryDir settings;
    WriteWholeFile(
        settings.filePath(u"machine.conf"_s),
        Example(u"machine.conf"_s)
            .replace("DefaultPrj=1", "DefaultPrj=1\nPartnerPort=" + QByteArray::number(server.Client().BasePort))
            .replace("=system.fdb", '=' + settings.filePath(u"system.fdb"_s).toUtf8()));
    SetSettingsFolder(settings.path());
    SetDataFolder(SourcePath(u"examples/crusher"_s));
    TProto_RunTime strip;
    strip.show();
    ASSERT_TRUE(Until([] { return IsConnected() && CurrentFrame(); }));
    for (const auto& element : CurrentFrame()->Frame().Children())
        EXPECT_TRUE(Until([&] { return !element->IsUnbound() && !element->IsBlank(); })) << element->Name.toStdString();
    CloseAllFrames();
}

TEST(Example, ItsMenuNamesFramesThatAreThere) {
    TFileMainMenu menu;
    menu.FileName = SourcePath(u"examples/crusher/Kadrs/Menu.mnu"_s);
    menu.LoadFromFile();
    ASSERT_FALSE(menu.Items().Children().empty());
    ExpectFramesToExist(menu.Items(), QFileInfo(menu.FileName).dir());
}

TEST(Example, ItsReportReadsTheTableThatItsSqlMakes) {
    const QTemporaryDir folder;
    const QString database = folder.filePath(u"plant.sqlite"_s);
    const QString sql = SourcePath(u"examples/crusher/Reports/plant.sql"_s);
    ASSERT_EQ(QProcess::execute(u"sqlite3"_s, {u"-bail"_s, database, u".read "_s + sql}), 0);
    const TReportQueryScope queries(SqliteReportService(database));
    TReport report;
    report.OnGetValue = [](const QString& name) -> std::optional<TReportValue> {
        if (name == u"Date1") return TReportMoment{Now() - 1};
        if (name == u"Date2") return TReportMoment{Now()};
        return {};
    };
    report.LoadTemplate(Example(u"Reports/Shift.frf"_s));
    const TReport::TPrepared prepared = report.Prepare();
    ASSERT_TRUE(prepared);
    EXPECT_EQ(prepared->Filled->Body.size(), 2 + 1 + 24 + 1) << "heading, period, head of the table, hours, sum";
}

}  // namespace
