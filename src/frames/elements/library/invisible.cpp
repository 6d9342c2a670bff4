#include "frames/elements/library/invisible.h"

const TClassInfo TTimer::Info = Published<TTimer>("TTimer", TInvisibleElem::Info,
                                                  {
                                                      P<&TTimer::Enabled>("Enabled"),
                                                      P<&TTimer::Interval>("Interval"),
                                                  });

const TClassInfo TShadowData::Info = Published<TShadowData>("TTCPShadowData", TInvisibleElem::Info, {});
