#include <gtest/gtest.h>

#include <QMenu>

#include "blocks/register.h"
#include "frames/elements/equipment/motor.h"
#include "frames/plant_source.h"
#include "frames/window/frame_window.h"
#include "support/served_plant.h"

namespace {

constexpr const char* plantText = R"(project Motor
controller K1
  aggregate Mill "Мельница"
    Wires : PFBData
      @field On Bool
    M1 : PMotor "Привод"
      .CTm = 100
      >DO0 = Mill.Wires.On
      >S1 = Mill.Wires.On
)";

// The whole way of an order: a right click on a motor, the master server, the block, and back to the picture.
TEST(Operator, StartsAMotorFromItsFrame) {
    RegisterBlocks();
    TServedPlant served(plantText);
    QFile file(served.Folder.filePath(u"mill.dk"_s));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("object F: TForm_ProtoTechKadr RefreshInterval = 50 object M: TDataMotor FbName = 'K1.Mill.M1' end end");
    file.close();

    TClientDataCache cache(served.Client());
    TPlantSource source(cache);
    const TDataSourceScope scope(&source);
    TForm_TechKadr& window = *LoadTechKadr(file.fileName(), true);  // opened before there is a connection
    auto& motor = static_cast<TDataMotor&>(*window.Frame().Find(u"M"));
    EXPECT_EQ(motor.Mode, umFaulty);
    cache.Start();
    ASSERT_TRUE(Until([&] { return motor.Mode != umFaulty; }));

    const auto choose = [&](const QString& command) {
        const QMenu* menu = window.BuildPopupMenu(motor.Bounds().center());
        for (QAction* line : menu->actions())
            if (line->text() == command && line->isEnabled()) return line->trigger(), true;
        return false;
    };
    EXPECT_TRUE(Until([&] { return choose(u"Ручное"_s); }));
    EXPECT_TRUE(Until([&] { return motor.Mode == umManual; }));
    EXPECT_TRUE(Until([&] { return choose(u"Включить"_s); }));
    EXPECT_TRUE(Until([&] { return motor.SSF && !motor.GS; }));
    EXPECT_FALSE(choose(u"Ручное"_s));  // it is in that mode
    CloseAllFrames();
}

}  // namespace
