#include "frames/elements/library/invisible.h"

#include "base/format.h"

void TShadowData::Loaded() {
    TShadowData* first = nullptr;
    Root().ForEach([&](TComponent& c) {
        if (!first) first = As<TShadowData>(&c);
    });
    if (first != this)
        throw EValue(
            Format(u"На кадре может присутствовать только один экземпляр %s.", QString::fromLatin1(Class().Name)));
}

const TClassInfo TTimer::Info = Published<TTimer>("TTimer", TInvisibleElem::Info,
                                                  {
                                                      P<&TTimer::Enabled>("Enabled"),
                                                      P<&TTimer::Interval>("Interval"),
                                                  });

const TClassInfo TShadowData::Info =
    Published<TShadowData>("TTCPShadowData", TInvisibleElem::Info, {P<&TShadowData::Connection>("Connection").Old()});
