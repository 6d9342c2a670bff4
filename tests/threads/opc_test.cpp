// An OPC server tells its news in its own thread while the cycle transfers, writes, disconnects and connects again.
#include <gtest/gtest.h>

#include "blocks/opc/opc_plant.h"

TEST(OPCClient, MeetsAServerThatNeverRests) {
    TStandInOPCServer server(u"Works.OPC"_s);
    server.Add(u"Note"_s, varText, QString());
    server.Add(u"Speed"_s, varI4, 0);
    server.Add(u"Limit"_s, varI4, 0);
    TLinePlant plant(OPCServerText(u"Works"_s) + OPCGroupText(u"R"_s, 14, u"Note Str read"_s) +
                     OPCGroupText(u"W"_s, 15, u"Limit Long data, Speed Long both"_s));
    TFB &reader = plant.Block<TFB>(u"R"_s), &writer = plant.Block<TFB>(u"W"_s);
    constexpr int firstTag = TFBOPCRead::ofLast + 1;
    {
        const std::jthread process([&](const std::stop_token& stop) {
            for (int i = 0; !stop.stop_requested(); ++i) {
                server.Set(u"Note"_s, QString::number(i));
                server.Set(u"Speed"_s, i, i % 3 ? OPCQualityGood : 0);
                server.Settle();
            }
        });
        for (qint32 i = 1; i <= 2000; ++i) {
            writer.SetFieldValue(firstTag + i % 2, TFieldValue::Of(fdtLong, i));
            if (i % 50 == 0) reader.Start();
            if (i % 170 == 0) server.Drop();
            if (i % 170 == 15) server.Return();
            plant.Step(10);
        }
    }
    server.Set(u"Note"_s, u"last"_s);
    const auto& note = *static_cast<QString*>(reader.FieldAddr(firstTag));
    EXPECT_TRUE(plant.Until([&] { return note == u"last" && server.Value(u"Limit"_s) == 2000; }, 10));
}
