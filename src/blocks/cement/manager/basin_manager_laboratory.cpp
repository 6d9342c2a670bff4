// How an analysis finds its basin. The spectrometer names only the sample: the oxides are those that stand in the
// manager's inputs, where the operator has typed them or the project's program has put the spectrometer's.
#include <algorithm>

#include <QRandomGenerator>

#include "base/log.h"
#include "base/pattern.h"
#include "blocks/cement/manager/basin_manager.h"
#include "blocks/operator/inputs.h"

namespace {

const QString unknownSample = u"????"_s;

template <class NameOf>
TSilo* BasinCalled(const std::vector<TSilo*>& basins, const QString& name, NameOf nameOf) {
    if (name.trimmed().isEmpty()) return nullptr;
    const auto found =
        std::ranges::find_if(basins, [&](TSilo* basin) { return SameText(std::invoke(nameOf, basin), name); });
    return found == basins.end() ? nullptr : *found;
}

}  // namespace

void TSiloComplex::SimulateLaboratory() {
    constexpr double namelessShare = 0.1;
    QRandomGenerator& random = *QRandomGenerator::global();
    const std::vector<TSilo*> all = AllBasins();
    const bool nameless = all.empty() || random.generateDouble() <= namelessShare;
    LabX->SimulateSample(nameless ? QString() : all[random.bounded(quint32(all.size()))]->LabXName);
}

void TSiloComplex::TakeLabResult() {
    const TLabXRes& result = LabX->Result;
    OnWrongName = !BasinCalled(AllBasins(), result.Sample, &TSilo::LabXName);
    if (OnWrongName) return ShowSampleName(result.Sample + unknownSample);
    TSilo* basin = BasinCalled(basins, result.Sample, &TSilo::LabXName);
    if (!basin) return ShowSampleName(unknownSample);  // it is another manager's

    LabResults.Add(result, PlantTime());
    ShowSampleName(basin->Name());
    SampleNameLock = false;
    TakeOxides(*basin);
    float calibration = 0;
    StoreIfFinite(calibration, ParseFloat(result.Calibr).value_or(0));
    basin->Set<&TSilo::LabXClbr>(calibration);
}

// The operator types the basin's own name.
void TSiloComplex::TakeTypedSample() {
    const TSilo* named = BasinCalled(basins, NameSample->EdVal, &TSilo::Name);
    const QString sample = named ? named->LabXName : QString();
    if (sample.isEmpty() && LabX)
        LogMessageFmt(llInfo, u"Возвращаемое значение функции %s равно пустой строке", u"RusToEngName");
    TSilo* basin =
        LabX ? BasinCalled(basins, sample, &TSilo::LabXName) : BasinCalled(basins, NameSample->EdVal, &TSilo::Name);
    if (!basin) {
        OnWrongName = true;
        return ShowSampleName(unknownSample);
    }
    SampleNameLock = true;
    TakeOxides(*basin);
    OnHandAN = true;
}

// An oxide that a report lacks comes as -1; the basin keeps what it had.
void TSiloComplex::TakeOxides(TSilo& basin) {
    for (TSilo* cell : basin.Ring()) {
        for (const TOxide oxide : AllOxides)
            if (const TFBInpFP* input = OxideIn[oxide]; input && input->EdVal >= 0)
                StoreIfFinite(cell->Oxide(oxide), input->EdVal);
        cell->CalcModuli();
    }
}

void TSiloComplex::ShowSampleName(const QString& text) {
    if (NameSample) NameSample->EdVal = text;
}
