#include "blocks/vectors/running_time.h"

#include "base/shift_list.h"
#include "engine/project.h"

TVectorDesc TFBOnTime::Describe() {
    using T = TRunning;
    return {
        {fkVector, 5}, fbUpperOnly, rkBool, u"Измеряемый вход"_s, {E<&T::Value>(u"OnTime_"_s, u"Наработка "_s, dtTEP)}};
}

TVectorDesc TFBSOnTime::Describe() {
    using T = TRunning;
    return {{fkVector, 6},
            fbUpperOnly,
            rkBool,
            u"Измеряемый вход"_s,
            {E<&T::Value>(u"SOnTime_"_s, u"Выработка за смену "_s, dtTEP)}};
}

TVectorDesc TFBLCnt::Describe() {
    using T = TRunning;
    return {{fkVector, 7},
            fbUpperOnly,
            rkBool,
            u"Измеряемый вход"_s,
            {E<&T::Value>(u"LCnt_"_s, u"Величина переключений"_s, dtTEP)}};
}

// While a shift begins, the others can still read what the last one has brought.
void TFBSOnTime::Serve() {
    if (std::exchange(shiftBegins, ProjectState().ShiftBegin) && !shiftBegins)
        ForEach([](TRunning& e) { e.Value = 0, e.Acc = 0; });
    TFBHours::Serve();
}

void TFBSOnTime::ResetTEPs() {
    const bool hasShifts = Project()->Shifts && Project()->Shifts->Count() > 0;
    if (!ProjectState().TEPIntervalEnded || !hasShifts) TFBHours::ResetTEPs();
}

void TFBLCnt::ResetTEPField(int n) {
    TRunning& e = Element(n);
    e.Acc = e.Source.Or(false) ? 1 : -1;
    e.Value = float(e.Acc);
}

void TFBLCnt::Start() {
    ResetTEPs();
}

void TFBLCnt::Serve() {
    if (!std::exchange(Ok, true))  // the settings file has brought back the count
        ForEach([](TRunning& e) { e.Acc = Round<qint32>(double(e.Value)); });
    if (ProjectState().TEPInterval <= 0) return;
    ForEach([](TRunning& e) {
        if (*e.Source == (e.Acc > 0)) return;
        e.Acc = Narrow<qint32>(*e.Source ? 1 - qint64(e.Acc) : -1 - qint64(e.Acc));
        e.Value = float(e.Acc);
    });
}
