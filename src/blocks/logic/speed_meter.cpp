#include "blocks/logic/speed_meter.h"

#include <QRandomGenerator>

#include "base/arithmetic.h"

TTypeDesc TSpeedMeter::Describe() {
    return {{fkService, 10},
            fbNoFlags,
            {F<&TSpeedMeter::ObsPeriod>(u"ObsPeriod"_s, u"Время наблюдения, в дес.мс"_s, dtTuning),
             F<&TSpeedMeter::Speed>(u"Speed"_s, u"Количество передач(пингов) за время наблюдения"_s, dtStatus),
             F<&TSpeedMeter::Errors>(u"Errors"_s, u"Количество ошибок за время наблюдения"_s, dtStatus),
             F<&TSpeedMeter::SpeedRes>(u"SpeedRes"_s, u"Результат"_s, dtStatus)},
            {R<&TSpeedMeter::Port>(rkFB, u"Port"_s, u"Com-порт"_s, acRequired).Target(fkPort)}};
}

void TSpeedMeter::Serve() {
    if (!Port || !Port->EnsureConnected()) return;
    if (!Ok) {
        Speed = Errors = SpeedRes = 0;
        waiting = false;
        Ok = true;
    }
    const QByteArray answer = Port->Read(1);
    if (answer.isEmpty() && waiting) return;
    if (!answer.isEmpty()) {
        qint32& count = answer[0] == sent ? Speed : Errors;
        count = Narrow<qint32>(qint64(count) + 1);
    }
    waiting = false;
    if (!observed.Running()) {
        observed.Start();
    } else if (observed.Elapsed() >= ObsPeriod) {
        SpeedRes = Speed;
        Speed = Errors = 0;
        sent = 0;
        observed.Stop();
    } else {
        waiting = true;
        sent = char('A' + QRandomGenerator::global()->bounded(26));
        Port->Write({&sent, 1});
    }
}
