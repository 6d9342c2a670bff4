#include "blocks/analog/sensor_simulator.h"

#include <random>

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/pattern.h"
#include "engine/naming.h"

TTypeDesc TSimAP::Describe() {
    return {{fkAnalog, 12},
            fbLink,
            {F<&TSimAP::XT>(u"XT"_s, u"Текущее значение без щума (физ. ед.)"_s, dtWorkData),
             F<&TSimAP::Out>(u"Out"_s, u"Выход с шумом (физ. ед)"_s, dtStatusSU),
             F<&TSimAP::wOut>(u"wOut"_s, u"Выход с шумом  (код АЦП)"_s, dtValueDirective),
             F<&TSimAP::ADMin>(u"ADMin"_s, u"АЦП. Минимум диапазона показаний АД"_s, dtEditor),
             F<&TSimAP::ADMax>(u"ADMax"_s, u"АЦП. Максимум диапазона показаний АД"_s, dtEditor),
             F<&TSimAP::XBmin>(u"XBmin"_s, u"Минимум диапазона показаний АД (физ. ед.)"_s, dtEditor),
             F<&TSimAP::XBmax>(u"XBmax"_s, u"Максимум диапазона показаний АД (физ. ед.)"_s, dtEditor),
             F<&TSimAP::XBL>(u"XBL"_s, u"Нижняя граница (физ. ед.)"_s, dtTuning),
             F<&TSimAP::XBH>(u"XBH"_s, u"Верхняя граница (физ. ед.)"_s, dtTuning),
             F<&TSimAP::EU>(u"EU"_s, u"Инженерные единицы измерения"_s, dtEditorSU),
             F<&TSimAP::FltFmt>(u"FltFmt"_s, u"Формат отображения вещественных величин"_s, dtTuningSU),
             F<&TSimAP::E>(u"E"_s, u"Смещение выхода (физ. ед.)"_s, dtSetPointSU),
             F<&TSimAP::Dev>(u"Dev"_s, u"Девиация (физ. ед.)"_s, dtTuningSU),
             F<&TSimAP::Tinq>(u"Tinq"_s, u"Интервал пересчёта значения"_s, dtTuningSU)},
            {R<&TSimAP::AIACP>(rkFloatOut, u"AIACP"_s, u"Аналоговый выход"_s, acOptionalRW)}};
}

QString TSimAP::ValueName(int n, const TFieldValue& value) const {
    return FieldStorageKind(n) == fdtFloat && !IsField<&TSimAP::Dev>(n) ? FormatFloat(FltFmt, value.Number())
                                                                        : TFB::ValueName(n, value);
}

void TSimAP::MakeValue() {
    timer.Start();
    static thread_local std::mt19937 generator;
    Out = Narrow<float>(XT + E + (Dev > 0 ? std::normal_distribution<float>(0, Dev)(generator) : 0));
    const double code = (double(Out) - double(XBmin)) / double(perCode) + ADMin;
    const quint16 now = Round<quint16>(std::clamp(code, 0.0, 65535.0));
    if (now == wOut) return;
    wOut = now;
    Flags |= fbDirectivesChanged;
}

void TSimAP::Serve() {
    if (!Ok) {
        const TAnalogScale scale = TAnalogScale::Of(ADMin, ADMax, XBmin, XBmax);
        perCode = float(scale.PerCode);
    }
    if (!Ok || timer.Elapsed() >= Tinq) Guarded(u"TSimAP.Serve", this, [this] { MakeValue(); });
    if (!RunsElsewhere() && AIACP) AIACP.Write(wOut);
    Ok = true;
}

QString TSimAP::CheckConfig() {
    QString text = TFB::CheckConfig();
    const QString me = DescribeFB(this);
    const auto finding = [&](bool wrong, QStringView pattern, float a, float b) {
        if (wrong) AddLine(text, Format(pattern, me, FormatFloat(FltFmt, double(a)), FormatFloat(FltFmt, double(b))));
    };
    finding(XBmin >= XBmax, u"В %s минимум диапазона АД (%s) должен быть МЕНЬШЕ максимума (%s)", XBmin, XBmax);
    finding(XBL < XBmin, u"В %s нижняя красная граница (%s) должна быть БОЛЬШЕ (или равна) минимума диапазона АД (%s)",
            XBL, XBmin);
    finding(XBH > XBmax,
            u"В %s верхняя красная граница (%s) должна быть МЕНЬШЕ (или равна) максимума диапазона АД (%s)", XBH,
            XBmax);
    finding(XBL > XBH, u"В %s нижняя красная граница (%s) должна быть МЕНЬШЕ (или равна) верхней красной границы (%s)",
            XBL, XBH);
    if (ADMin >= ADMax)
        AddLine(
            text,
            Format(u"В %s минимум диапазона показаний АД (%s) должна быть БОЛБШЕ максимуму диапазона показаний АД (%s)",
                   me, QString::number(ADMin), QString::number(ADMax)));
    CheckModuleRange(*this, RefNo<&TSimAP::AIACP>(), ADMin, ADMax, text);
    return text;
}
