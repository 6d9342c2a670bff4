// 10,000 floats in 40 links from writer to reader over UDP: under 1 ms of processor time for both ends.
#include <benchmark/benchmark.h>

#include "blocks/datalink/link_blocks.h"
#include "ports/line_plant.h"

namespace {

constexpr int linkCount = 40, tagsInLink = 250;

QString End(const QString& name, const QString& addresses, const QString& type) {
    QString text =
        Format(u"\n    %0:sPort : PUDPPort\n      .IPAddr = \"%1:s\"\n    %0:s : PFBDataConf\n      >Port = A.%0:sPort",
               name, addresses);
    for (int link = 1; link <= linkCount; ++link) {
        text += Format(u"\n    %0:s%1:d : %2:s\n      @link L%1:d\n      >DataConf = A.%0:s", name, link, type);
        for (int tag = 1; tag <= tagsInLink; ++tag) text += Format(u"\n      @field T%d Float", tag);
    }
    return text;
}

float& LastTag(TFB& link) {
    return *static_cast<float*>(link.FieldAddr(tagsInLink));
}

void TenThousandFloats(benchmark::State& state) {
    TLinePlant plant(End(u"W"_s, u"127.77.2.2 127.77.2.1"_s, u"PFBDataLinkWrite"_s) +
                     End(u"R"_s, u"127.77.2.1 127.77.2.2"_s, u"PFBDataLinkRead"_s));
    std::vector<std::pair<float*, const float*>> ends;
    for (int link = 1; link <= linkCount; ++link)
        ends.emplace_back(&LastTag(plant.Block<TFB>(Format(u"W%d", link))),
                          &LastTag(plant.Block<TFB>(Format(u"R%d", link))));
    // A cycle sends one packet, so a period has one cycle for each link.
    const int period = plant.Block<TFBDataConf>(u"W"_s).PktTimeOut;
    const auto moveAll = [&] {
        for (const auto& end : ends) ++*end.first;
        for (int link = 0; link < linkCount; ++link) plant.Step(link == 0 ? period : 0);
        return std::ranges::all_of(ends, [](const auto& end) { return *end.first == *end.second; });
    };
    for (int i = 0; i < 2 * MaxDLinkPages; ++i) moveAll();
    for (auto _ : state)
        if (!moveAll()) return state.SkipWithError("a value has not arrived");
}
BENCHMARK(TenThousandFloats)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
