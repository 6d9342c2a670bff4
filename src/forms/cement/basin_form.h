// The form of a slurry basin. Which tunings and valves it shows depends on the kind of basin; on its last page the
// reading of a simulated level meter is moved by hand, or left to creep.
#pragma once

#include "blocks/cement/basins/basin.h"
#include "forms/cement/slurry_form.h"

class QSlider;

class TRawSiloProps final : public TSlurryProps {
public:
    TRawSiloProps() : TSlurryProps(u"Ошибка сохранения Настроек"_s) {}

private:
    void Build() override;
    void Refresh() override;
    TRawSilo& Basin() const { return FB<TRawSilo>(); }

    void AddLevelTunings(TRows& t);
    void AddKindTunings(TRows& t);
    void AddTrustTunings(TRows& t);
    void BuildStatus();
    void AddVolumes(TRows& s);
    void AddChemistry(TRows& s);
    void AddReadiness(TRows& s);
    void AddValves(TRows& s);
    void BuildAlarms();
    void BuildDebugPage();

    QSlider* emptiness = nullptr;  // mm
    int creep = 0;                 // mm with each refresh
};
