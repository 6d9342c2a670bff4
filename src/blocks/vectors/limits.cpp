#include "blocks/vectors/limits.h"

TVectorDesc TFBMinMax::Describe() {
    using T = TLimited;
    return {{fkVector, 13},
            fbLink,
            rkFloat,
            u"Ограничиваемая переменная"_s,
            {E<&T::Min>(u"Min_"_s, u"Минимальное значение величины "_s, dtTuning),
             E<&T::Max>(u"Max_"_s, u"Максимальное значение величины "_s, dtTuning),
             E<&T::AL_Min>(u"AL_Min_"_s, u"Выход за НГ величниы "_s, dtAlarm),
             E<&T::AL_Max>(u"AL_Max_"_s, u"Выход за ВГ величниы "_s, dtAlarm),
             E<&T::Lim>(u"Lim_"_s, u"Ограниченное "_s, dtComputed)}};
}

// At wrongly ordered limits the lower one wins.
void TFBMinMax::ServeElement(TLimited& e) {
    const float x = *e.Source;
    e.AL_Min = !(x > e.Min);
    e.AL_Max = x >= e.Max;
    e.Lim = e.AL_Min ? e.Min : e.AL_Max ? e.Max : x;
}
