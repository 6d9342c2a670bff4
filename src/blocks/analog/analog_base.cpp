#include "blocks/analog/analog_base.h"

#include "base/format.h"
#include "base/pattern.h"
#include "engine/naming.h"

TTypeDesc TFBPAPT::Describe() {
    return {
        {fkAnalog, 0},
        fbNoFlags,
        {F<&TFBPAPT::XI>(u"XI"_s, u"Фильтрованное значение показаний АД (физ. ед.)"_s, dtStatus),
         F<&TFBPAPT::XT>(u"XT"_s, u"Текущее значение показаний АД (физ. ед.)"_s, dtStatus),
         F<&TFBPAPT::DXT>(u"DXT"_s, u"Отклонение тек. измерения (XT) от фильтрованного (XI) (физ. ед.)"_s, dtStatus),
         F<&TFBPAPT::ADMin>(u"ADMin"_s, u"АЦП. Минимум диапазона показаний АД"_s, dtEditor),
         F<&TFBPAPT::ADMax>(u"ADMax"_s, u"АЦП. Максимум диапазона показаний АД"_s, dtEditor),
         F<&TFBPAPT::XBmin>(u"XBmin"_s, u"Минимум диапазона показаний АД (физ. ед.)"_s, dtEditor),
         F<&TFBPAPT::XBmax>(u"XBmax"_s, u"Максимум диапазона показаний АД (физ. ед.)"_s, dtEditor),
         F<&TFBPAPT::XBLL>(u"XBLL"_s, u"Нижняя критическая граница (физ. ед.)"_s, dtTuning),
         F<&TFBPAPT::XBL>(u"XBL"_s, u"Нижняя предупредительная граница (физ. ед.)"_s, dtTuning),
         F<&TFBPAPT::XBH>(u"XBH"_s, u"Верхняя предупредительная граница (физ. ед.)"_s, dtTuning),
         F<&TFBPAPT::XBHH>(u"XBHH"_s, u"Верхняя критическая граница (физ. ед.)"_s, dtTuning),
         F<&TFBPAPT::XdBH>(u"XdBH"_s, u"Верхняя граница отклонения XT на такте опроса (физ. ед.)"_s, dtTuning),
         F<&TFBPAPT::EU>(u"EU"_s, u"Инженерные единицы измерения"_s, dtTuningSU),
         F<&TFBPAPT::FltFmt>(u"FltFmt"_s, u"Формат отображения вещественных величин"_s, dtTuningSU),
         F<&TFBPAPT::XAL>(u"XAL"_s, u"Выход за нижнюю предупредительную границу"_s, dtAlarm).Alarm(4),
         F<&TFBPAPT::XAH>(u"XAH"_s, u"Выход за верхнюю предупредительную границу"_s, dtAlarm).Alarm(4),
         F<&TFBPAPT::XALL>(u"XALL"_s, u"Выход за нижнюю критическую границу"_s, dtAlarm).Alarm(5),
         F<&TFBPAPT::XAHH>(u"XAHH"_s, u"Выход за верхнюю критическую границу"_s, dtAlarm).Alarm(5),
         F<&TFBPAPT::XADH>(u"XADH"_s, u"Слишком быстрое изменение величины"_s, dtAlarm).Alarm(5),
         F<&TFBPAPT::XALINT>(u"XALINT"_s, u"Недопустимое напряжение либо ток на УСО"_s, dtAlarm).Alarm(6)},
        {R<&TFBPAPT::AIACP>(rkFloatIn, u"AIACP"_s, u"Аналоговый вход"_s, acSimulated).Trusted(),
         R<&TFBPAPT::IlAlm>(rkBool, u"IlAlm"_s, u"Признак блокировки технологических алармов"_s, acTrusted).Trusted()}};
}

void TFBPAPT::InitFieldState(int n) {
    TFBObj::InitFieldState(n);
    TFieldState& s = States[size_t(n - 1)];
    if (IsMeasured(n)) {
        s.Transfer = true;
        if (IsField<&TFBPAPT::XI>(n)) s.Archive = true;
    } else if (IsField<&TFBPAPT::FltFmt>(n)) {
        s.Archive = false;
        s.Transfer = true;
    } else if (HasProperty(FieldDataType(n), dpArchive)) {
        s.Archive = true;
    }
}

QString TFBPAPT::ValueOf(float x) const {
    return FormatFloat(FltFmt, double(x));
}

QString TFBPAPT::ValueName(int n, const TFieldValue& value) const {
    return n <= OwnFieldCount && FieldStorageKind(n) == fdtFloat ? ValueOf(float(value.Number()))
                                                                 : TFBObj::ValueName(n, value);
}

void TFBPAPT::NotifyValueChanged() {
    notifyTimer.Start();
    NotifyFieldChange(FieldNo<&TFBPAPT::XI>());
    NotifyFieldChange(FieldNo<&TFBPAPT::XT>());
}

void TFBPAPT::NotifyEvery(qint32 ticks) {
    if (notifyTimer.Elapsed() >= quint32(ticks)) NotifyValueChanged();
}

void TFBPAPT::SetAlarm(TBool& flag, bool value) {
    if (bool(flag) == value) return;
    flag = value;
    NotifyValueChanged();
}

std::vector<TCommandRow> TFBPAPT::SimulationCommands() {
    return {{u"Нижняя граница"_s}, {u"-5%"_s}, {u"+5%"_s}, {u"Верхняя граница"_s}};
}

void TFBPAPT::MoveSimulated(float& xSim) const {
    const double step = (double(XBmax) - double(XBmin)) / 20;
    enum { toBottom = 1, down, up, toTop };
    switch (Command) {
        case toBottom: xSim = XBmin; break;
        case down: xSim = ClampToRange(double(xSim) - step); break;
        case up: xSim = ClampToRange(double(xSim) + step); break;
        case toTop: xSim = XBmax; break;
    }
}

QString TFBPAPT::CheckRanges(bool invertible) const {
    QString text;
    const QString me = DescribeFB(this);
    const auto finding = [&](bool wrong, QStringView pattern, float a, float b) {
        if (wrong) AddLine(text, Format(pattern, me, ValueOf(a), ValueOf(b)));
    };
    if (invertible)
        finding(XBmin == XBmax, u"В %s минимум диапазона АД (%s) должен быть НЕ РАВЕН максимуму (%s)", XBmin, XBmax);
    else
        finding(XBmin >= XBmax, u"В %s минимум диапазона АД (%s) должен быть МЕНЬШЕ максимума (%s)", XBmin, XBmax);

    if (XBmin < XBmax || !invertible) {
        finding(XBLL < XBmin,
                u"В %s нижняя красная граница (%s) должна быть БОЛЬШЕ (или равна) минимума диапазона АД (%s)", XBLL,
                XBmin);
        finding(XBHH > XBmax,
                u"В %s верхняя красная граница (%s) должна быть МЕНЬШЕ (или равна) максимума диапазона АД (%s)", XBHH,
                XBmax);
        finding(XBLL > XBHH,
                u"В %s нижняя красная граница (%s) должна быть МЕНЬШЕ (или равна) верхней красной границы (%s)", XBLL,
                XBHH);
        finding(XBL < XBLL,
                u"В %s нижняя жёлтая граница (%s) должна быть БОЛЬШЕ (или равна) нижней красной границы (%s)", XBL,
                XBLL);
        finding(XBH > XBHH,
                u"В %s верхняя жёлтая граница (%s) должна быть МЕНЬШЕ (или равна) верхней красной границы (%s)", XBH,
                XBHH);
        finding(XBL > XBH,
                u"В %s нижняя жёлтая граница (%s) должна быть МЕНЬШЕ (или равна) верхней жёлтой границы (%s)", XBL,
                XBH);
    } else {
        finding(XBLL > XBmin,
                u"В %s нижняя красная граница (%s) должна быть МЕНЬШЕ (или равна) минимума диапазона АД (%s)", XBLL,
                XBmin);
        finding(XBHH < XBmax,
                u"В %s верхняя красная граница (%s) должна быть БОЛЬШЕ (или равна) максимума диапазона АД (%s)", XBHH,
                XBmax);
        finding(XBLL < XBHH,
                u"В %s нижняя красная граница (%s) должна быть БОЛЬШЕ (или равна) верхней красной границы (%s)", XBLL,
                XBHH);
        finding(XBL > XBLL,
                u"В %s нижняя жёлтая граница (%s) должна быть МЕНЬШЕ (или равна) нижней красной границы (%s)", XBL,
                XBLL);
        finding(XBH < XBHH,
                u"В %s верхняя жёлтая граница (%s) должна быть БОЛЬШЕ (или равна) верхней красной границы (%s)", XBH,
                XBHH);
        finding(XBL < XBH,
                u"В %s нижняя жёлтая граница (%s) должна быть БОЛЬШЕ (или равна) верхней жёлтой границы (%s)", XBL,
                XBH);
    }
    if (!(XdBH > 0))
        AddLine(text, Format(u"В %s верхняя граница отклонения XT на такте опроса (%s) должна быть БОЛБШЕ НУЛЯ", me,
                             ValueOf(XdBH)));
    if (ADMin >= ADMax)
        AddLine(
            text,
            Format(u"В %s минимум диапазона показаний АД (%d) должна быть МЕНЬШЕ максимума диапазона показаний АД (%d)",
                   me, ADMin, ADMax));
    CheckModuleRange(*this, RefNo<&TFBPAPT::AIACP>(), ADMin, ADMax, text);
    return text;
}
