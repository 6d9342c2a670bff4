#include "blocks/analog/set_point.h"

#include "base/arithmetic.h"

TTypeDesc TAsp::Describe() {
    return {{fkAnalog, 4},
            fbNoFlags,
            {F<&TAsp::Follow>(u"Follow"_s, u"TRUE - Режим фильтрации SP (FALSE - пила)"_s, dtEditor),
             F<&TAsp::SP>(u"SP"_s, u"Уставка задатчика"_s, dtSetPoint),
             F<&TAsp::PV>(u"PV"_s, u"Текущее значение отработки "_s, dtStatus),
             F<&TAsp::ZH>(u"ZH"_s, u"Шаг изменения текущей уставки выходу "_s, dtTuning),
             F<&TAsp::TZH>(u"TZH"_s, u"Квант времени изменения"_s, dtTuning)},
            {R<&TAsp::AOut>(rkFloatOut, u"AOut"_s, u"Аналоговый выход"_s, acOptionalRW)}};
}

// With Follow set, SP is work data, which programs may write.
const TFieldInfo* TAsp::OwnFieldInfo(int n) const {
    static const TFieldInfo led = [] {
        TFieldInfo info = *StaticInfo().Field(FieldNo<&TAsp::SP>());
        info.DataType = dtWorkData;
        return info;
    }();
    return IsField<&TAsp::SP>(n) && Follow ? &led : TFB::OwnFieldInfo(n);
}

void TAsp::Serve() {
    if (!Ok) {
        stepTimer.Start();
        reached = false;
        Ok = true;
        KeepField(FieldNo<&TAsp::PV>());  // its module holds the output over a restart
    }
    if (const quint32 elapsed = stepTimer.Elapsed(); elapsed >= TZH) {
        if (Follow || !reached) {
            const qint64 steps = IDiv(elapsed, TZH) * ZH;
            reached = ZH == 0 || steps >= std::abs(SP - PV);
            PV = reached ? SP : quint16(SP > PV ? PV + steps : PV - steps);
        } else {
            PV = 0;
            reached = false;
        }
        stepTimer.Start();
    }
    if (AOut) AOut.Write(PV);
}
