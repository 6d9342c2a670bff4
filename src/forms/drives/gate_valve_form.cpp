#include "forms/drives/gate_valve_form.h"

#include "blocks/drives/gate_valve.h"

void TVLV2Props::Build() {
    TULUProps::Build();
    TRows& t = Configuration();
    t.Edit<&TVLV2::TOff>(u"Контрольное время схода с КВ, дес.мс"_s);
    t.Edit<&TVLV2::TMB>(u"Контрольное время перевода в безопасное положение, дес.мс "_s);
    t.Edit<&TVLV2::EnaRclk0>(u"% отката при незакрытии"_s);
    t.Check<&TVLV2::Ena1KB>(u"Автоустановка недоверия одному КВ"_s);
    t.Check<&TVLV2::AutoBaseSt>();

    Signals().Signal<&TVLV2::AMS0In>();
    Signals().Signal<&TVLV2::AMS1In>();
    Times().Show<&TVLV2::TKB>(u"Текущий TOff"_s);
    Times().Text(u"Средний TOff"_s, [this] { return offTimes.Text(); }).Of({&FB<TVLV2>().TKB});
}

std::pair<qint64, qint64> TVLV2Props::SliderRange() const {
    const auto& valve = FB<TVLV2>();
    return {-(valve.TOff / 2), qint64(valve.CTm) + valve.TOff / 2};
}

std::vector<TSliderMark> TVLV2Props::SliderMarks() const {
    const auto& valve = FB<TVLV2>();
    const qint64 travel = valve.CTm, off = valve.TOff;
    std::vector<TSliderMark> marks = TULUProps::SliderMarks();
    marks.insert(marks.end(), {{off / 2, u"КВ0"_s, bool(valve.S0), true},
                               {travel - off / 2, u"КВ1"_s, bool(valve.S1), false},
                               {off, u"TOff"_s, false, true},
                               {travel - off, u"TOff"_s, false, false}});
    return marks;
}

void TVLV2Props::ResetStatistics() {
    TULUProps::ResetStatistics();
    offTimes = {};
}

// The return by the spring says nothing about the drive.
void TVLV2Props::AddSwitchTime() {
    const auto& valve = FB<TVLV2>();
    if (valve.OutTyp == otBernard && bool(valve.BaseSt) == bool(valve.SSF)) return;
    TULUProps::AddSwitchTime();
    offTimes.Add(valve.TKB);
}
