#include "blocks/logic/set_output.h"

TTypeDesc TSetD::Describe() {
    return {{fkPoint, 6},
            fbLink,
            {F<&TSetD::TImp>(u"TImp"_s, u"Время импульса,в дес мс. 0-бесконечный импульс"_s, dtTuning),
             F<&TSetD::Status>(u"Status"_s, u"Состояние"_s, dtStatus)},
            {R<&TSetD::Output>(rkBoolOut, u"DO1"_s, u"Дискретный выход"_s, acOptionalRW),
             R<&TSetD::SetOn>(rkBool, u"DISet"_s, u"Условие установки выхода (ПФ)"_s, acRequired),
             R<&TSetD::ResetOn>(rkBool, u"DIReset"_s, u"Условие сброса выхода (ПФ)"_s, acOptional)}};
}

void TSetD::Serve() {
    Ok = true;
    if (RunsElsewhere()) return;
    if (SetOn && TImp == 0 && *SetOn) Status = true;
    if (SetOn && TImp != 0) {
        // A condition that stays True repeats the pulse.
        if (*SetOn && !pulse.Running()) {
            pulse.Start();
            Status = true;
        }
        if (pulse.Elapsed() >= quint32(TImp)) {
            pulse.Stop();
            Status = false;
        }
    }
    if (ResetOn && *ResetOn) {
        Status = false;
        pulse.Stop();
    }
    if (Output) *Output = Status;
}
