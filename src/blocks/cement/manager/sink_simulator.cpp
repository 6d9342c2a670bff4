#include "blocks/cement/manager/sink_simulator.h"

#include "blocks/cement/manager/basin_kinds.h"
#include "blocks/cement/manager/row_ranges.h"
#include "blocks/drives/control_unit.h"

namespace {

bool LetsSlurryThrough(const TUlu* valve) {
    return valve && (valve->SSF || valve->GS);
}

}  // namespace

TTypeDesc TShlamSinkSimulator::Describe() {
    using T = TShlamSinkSimulator;
    TTypeDesc type{{fkService, 100}};
    AddFieldRange<&T::SSLMVB>(type.Fields, u"SSLMVB_%d", u"Выход уровнемера вертикального бассейна %d", dtStatus);
    AddFieldRange<&T::SSLMHB>(type.Fields, u"SSLMHB_%d", u"Выход уровнемера горизонтального бассейна %d", dtStatus);
    type.Fields.insert(type.Fields.end(),
                       {F<&T::SSCurDeltaVol>(u"SSCurDeltaVol"_s, u"Суммарное значение сливаемого объема"_s, dtStatus),
                        F<&T::SSSwitched>(u"SSSwitched"_s, u"Признак включения"_s, dtSetPoint),
                        F<&T::SSNOpenedHB>(u"SSNOpenedHB"_s,
                                           u"Количество гоизонтальных бассейнов открытых на залполнение"_s, dtStatus)});
    AddRefRange<&T::V>(type.Refs, rkFB, u"V_%d", u"Вертикальный бассейн %d", kyVertSilo);
    AddRefRange<&T::LMV>(type.Refs, rkFloat, u"LMV_%d", u"Данные уровня вертикального бассейна %d");
    AddRefRange<&T::H>(type.Refs, rkFB, u"H_%d", u"Горизонтальный бассейн %d", kyHorSilo);
    AddRefRange<&T::LMH>(type.Refs, rkFloat, u"LMH_%d", u"Данные уровня горизонтального бассейна %d");
    return type;
}

bool TShlamSinkSimulator::Fills(size_t channel) const {
    return H[channel] && LetsSlurryThrough(H[channel]->VLVIn);
}

void TShlamSinkSimulator::Serve() {
    Ok = true;
    SSNOpenedHB = 0;
    for (size_t i = 0; i < Channels; ++i)
        if (Fills(i)) ++SSNOpenedHB;
    if (!SSSwitched)
        PassRealReadings();
    else if (SecondFlag())
        FlowForASecond();
}

void TShlamSinkSimulator::PassRealReadings() {
    for (size_t i = 0; i < Channels; ++i) {
        if (LMV[i]) StoreIfFinite(SSLMVB[i], *LMV[i]);
        if (LMH[i]) StoreIfFinite(SSLMHB[i], *LMH[i]);
    }
}

void TShlamSinkSimulator::FlowForASecond() {
    constexpr double hoursAStep = 1.01 / 3600;  // a second and a tick
    constexpr double lastDrop = 0.0001;         // m³
    SSCurDeltaVol = 0;
    if (SSNOpenedHB == 0) return;
    for (size_t i = 0; i < Channels; ++i) {
        const TVertSilo* giver = V[i];
        if (!giver || !LetsSlurryThrough(giver->VLVOut) || !(giver->Vnet > lastDrop)) continue;
        const auto drained = float(giver->SinkSpeed * hoursAStep);
        StoreIfFinite(SSCurDeltaVol, double(SSCurDeltaVol) + drained);
        StoreIfFinite(SSLMVB[i], giver->LevelByVolume(double(giver->Vnet) - drained));
    }
    const double share = double(SSCurDeltaVol) / SSNOpenedHB;
    for (size_t i = 0; i < Channels; ++i)
        if (Fills(i)) StoreIfFinite(SSLMHB[i], H[i]->LevelByVolume(H[i]->Vnet + share));
}
