#include "blocks/cement/portion_queue.h"

TTypeDesc TFBPortion::Describe() {
    return {
        {14, 28},
        fbNoFlags,
        {F<&TFBPortion::NSamples>(u"NSamples"_s, u"Количество необработанных порций"_s, dtSavedStatus),
         F<&TFBPortion::NPrecGB>(
             u"NPrecGB"_s, u"Количество порций, поступивших в  завершенный ГБ и еще необработанных"_s, dtSavedStatus)},
        {R<&TFBPortion::Vector>(rkFB, u"Vector"_s, u"Вектор-результат"_s, acRequired).Target(fkParamVector)},
        {{u"Т-порция"_s},
         {u"Е-порция"_s},
         {u"А-порция"_s},
         {u"Lag-порция"_s},
         {u"No-порция"_s},
         {u"оценка ГБ"_s},
         {u"очистка очереди"_s},
         {u"1-порция"_s},
         {u"2-порция"_s},
         {u"3-порция"_s},
         {u"4-порция"_s},
         {u"5-порция"_s},
         {u"6-порция"_s},
         {u"7-порция"_s}}};
}
