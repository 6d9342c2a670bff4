#include "blocks/aggregates/module_basket.h"

#include "base/arithmetic.h"
#include "engine/device.h"

TTypeDesc TIOAgr::Describe() {
    return {{fkAggregate, 12},
            fbNoFlags,
            {F<&TIOAgr::SlowServs>(u"SlowServs"_s, u"Количество не работающих УСО"_s, dtAlarm),
             F<&TIOAgr::IsHalfDown>(u"IsHalfDown"_s, u"Половина УСО не работает"_s, dtAlarm)}};
}

void TIOAgr::Serve() {
    TAgr::Serve();
    int modules = 0, slow = 0;
    for (int n = 1; n <= ChildCount() && !Device()->NotLink; ++n) {
        TFB* fb = Member(n);
        if (!fb || fb->Kind != fkModule) continue;
        ++modules;
        const int state = fb->FieldNumberByName(u"AL_SlowServ");
        if (state && !fb->IsFieldZero(state)) ++slow;
    }
    SlowServs = Narrow<quint8>(slow);
    IsHalfDown = slow > modules / 2;
}
