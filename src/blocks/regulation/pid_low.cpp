#include "blocks/regulation/pid_low.h"

#include "base/arithmetic.h"
#include "engine/machine.h"
#include "engine/project.h"

namespace {

// Ticks in the unit of the time constants: milliseconds, ticks, seconds, minutes, hours.
constexpr double unitTicks[] = {0.1, 1, 100, 6000, 360000};

}  // namespace

TTypeDesc TPidLow::Describe() {
    return {{fkUlu, 15},
            fbNoFlags,
            {F<&TPidLow::Sim>(u"Sim"_s, u"Тип имитации сигнала"_s, dtTuning),
             F<&TPidLow::KP>(u"KP"_s, u"Общий коэффициент передачи регулятора"_s, dtTuning),
             F<&TPidLow::TI>(u"TI"_s, u"Постоянная интегрирования"_s, dtTuning),
             F<&TPidLow::TD>(u"TD"_s, u"Постоянная дифференцирования"_s, dtTuning),
             F<&TPidLow::KFF>(u"KFF"_s, u"Чувствительность к упреждению"_s, dtTuning),
             F<&TPidLow::TimeBase>(u"TimeBase"_s, u"Единица измерения времени"_s, dtTuning),
             F<&TPidLow::Sigin>(u"Sigin"_s, u"Зона нечувствительности по входу"_s, dtTuning),
             F<&TPidLow::Sigout>(u"Sigout"_s, u"Зона нечувствительности по выходу"_s, dtTuning),
             F<&TPidLow::InvPID>(u"InvPID"_s, u"Инверсия ПИД алгоритма"_s, dtTuning),
             F<&TPidLow::SP>(u"SP"_s, u"Уставка"_s, dtSetPoint),
             F<&TPidLow::PV>(u"PV"_s, u"Регулируемая величина"_s, dtStatus),
             F<&TPidLow::FB_PID>(u"FB_PID"_s, u"Обратная связь"_s, dtStatus),
             F<&TPidLow::FF>(u"FF"_s, u"Упреждение"_s, dtStatus),
             F<&TPidLow::OP>(u"OP"_s, u"Расчетное управляющее воздействие"_s, dtStatus),
             F<&TPidLow::TS>(u"TS"_s, u"Время скана"_s, dtStatus)},
            {R<&TPidLow::valueIn>(rkFloat, u"PPV"_s, u"Регулируемая величина"_s, acRequired).Trusted(),
             R<&TPidLow::setPointIn>(rkFloat, u"PSP"_s, u"Уставка"_s, acOptional).Trusted(),
             R<&TPidLow::feedbackIn>(rkFloat, u"PFB_PID"_s, u"Сигнал обратной связи"_s, acOptional).Trusted(),
             R<&TPidLow::forwardIn>(rkFloat, u"PFF"_s, u"Сигнал упреждения"_s, acOptional).Trusted()}};
}

void TPidLow::Serve() {
    if (!Ok) {
        if (!HasHeard(*this)) return;
        stepTimer.Start();
        OP = feedbackIn.Or(OP);
        const int output = FieldNo<&TPidLow::OP>();
        // Its value does not tell whether it has been kept, since a program may have limited it by now.
        starting = feedbackIn || (IsFieldKept(output) && !Project()->StoodLong);
        if (!feedbackIn) KeepField(output);  // the actuator stands where it was left
        Ok = true;
        return;
    }
    TS = stepTimer.Elapsed();
    if (TS < 1) return;
    stepTimer.Start();
    Guarded(u"TPidLow.Serve", this, [this] { Regulate(); });
}

void TPidLow::Regulate() {
    const double unit = TimeBase < std::size(unitTicks) ? unitTicks[TimeBase] : 1;
    if (SimPrj() && Sim)
        ServeModel(unit);
    else if (valueIn)
        PV = *valueIn;
    FB_PID = feedbackIn.Or(FB_PID);
    FF = forwardIn.Or(FF);
    SP = setPointIn.Or(SP);
    if (std::exchange(starting, false)) {  // the output begins where the actuator stands
        OP = feedbackIn.Or(OP);
        previousPV = PV, previousFF = FF, error = PV - SP;
    }

    const double dFF = double(FF) - previousFF, previousDPV = dPV, previousError = error;
    dPV = PV - previousPV;
    error = PV - SP;
    double d2PV = dPV - previousDPV, dE = error - previousError;
    if (std::abs(error) < Sigin / 2) dE = d2PV = 0;
    previousFF = FF;

    const double previousOP = OP, previousDOP = dOP, integration = TI * unit;
    const double law = FDiv(TS, integration) * error + dE + FDiv(TD, integration) * d2PV;
    dOP = Narrow<float>((InvPID ? 1 : -1) * KP * law + KFF * dFF);

    // When the output turns round while its actuator is still ahead of it, the step starts from where the actuator is.
    const bool rises = dOP >= 0;
    const bool ahead = feedbackIn && rises != (previousDOP >= 0) && rises == (FB_PID - previousOP >= 0);
    OP = Narrow<float>((ahead ? FB_PID : previousOP) + dOP);
    if (std::abs(OP - previousOP) < Sigout) OP = float(previousOP);
}

// A first-order lag with gain 4 behind a dead time of 3 ticks.
void TPidLow::ServeModel(double unit) {
    constexpr double gain = 4;
    const double lag = 2 * 10 * unit;
    const size_t dead = Round<quint8>(3.0 / TS);
    delay[dead] = Narrow<float>(2 * double(OP) * gain * TS / (lag + TS) + delay[dead] * (lag - TS) / (lag + TS));
    std::copy_n(delay.begin() + 1, dead, delay.begin());
    previousPV = PV;
    PV = delay[0];
}
