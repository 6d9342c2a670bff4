#include "blocks/cement/machines/mode_time_counter.h"

TTypeDesc TManAutoCounter::Describe() {
    return {{fkAnalog, 8},
            fbNoFlags,
            {F<&TManAutoCounter::AutoModeInHour>(u"AutoModeInHour"_s, u"Проработано в автоматическом режиме"_s, dtTEP),
             F<&TManAutoCounter::ManModeInHour>(u"ManModeInHour"_s, u"Проработано в ручном режиме"_s, dtTEP)},
            {R<&TManAutoCounter::Manual>(rkBool, u"ManPtr"_s, u"Указатель на режим Manual"_s, acRequired),
             R<&TManAutoCounter::Working>(rkBool, u"WorkPtr"_s, u"Указатель на работу дозблока"_s, acRequired)}};
}

void TManAutoCounter::Serve() {
    Ok = true;
    if (SecondFlag() && Manual && Working.Or(false)) (*Manual ? ManModeInHour : AutoModeInHour) += 1;
}

void TManAutoCounter::ResetTEPField(int n) {
    if (IsField<&TManAutoCounter::AutoModeInHour>(n)) AutoModeInHour = 0;
    if (IsField<&TManAutoCounter::ManModeInHour>(n)) ManModeInHour = 0;
}
