// The regulator's declaration, its commands and its selection pairs; the law is in pid_law.cpp.
#include "blocks/regulation/pid.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "engine/device.h"
#include "engine/naming.h"

namespace {

const TValueNames modes{{u"Слежение"_s, u"Ручной"_s, u"Автомат"_s, u"Удаленный"_s, u"Удержание"_s}, {}};

}  // namespace

TTypeDesc TPid::Describe() {
    return {
        {fkUlu, 3},
        fbUpperOnly,
        {Again<TInterf>(u"Command").Names(modes),
         F<&TPid::Sim>(u"Sim"_s, u"Тип имитации сигнала"_s, dtTuning),
         F<&TPid::AbsNol>(u"AbsNol"_s, u"Отказ от интегральной составляющей (ПД-алгоритм)"_s, dtTuning),
         F<&TPid::KP>(u"KP"_s, u"Общий коэффициент передачи регулятора"_s, dtSetPoint),
         F<&TPid::KPP>(u"KPP"_s, u"Коэффициент при пропорциональной составляющей"_s, dtTuning),
         F<&TPid::TimeBase>(u"TimeBase"_s, u"Единица измерения времени"_s, dtTuning),
         F<&TPid::TI>(u"TI"_s, u"Постоянная интегрирования"_s, dtSetPoint),
         F<&TPid::TD>(u"TD"_s, u"Постоянная дифференцирования"_s, dtSetPoint),
         F<&TPid::TF_PID>(u"TF_PID"_s, u"Постоянная фильтра регулируемой величины"_s, dtTuning),
         F<&TPid::KFF>(u"KFF"_s, u"Чувствительность к упреждению"_s, dtSetPoint),
         F<&TPid::Sigin>(u"Sigin"_s, u"Зона нечувствительности по входу"_s, dtTuning),
         F<&TPid::Sigout>(u"Sigout"_s, u"Зона нечувствительности по выходу"_s, dtTuning),
         F<&TPid::Sigimp>(u"Sigimp"_s, u"Мин. длительность импульса"_s, dtTuning),
         F<&TPid::TAum>(u"TAum"_s, u"Мин. допустимое время переключения исполнительного устройства"_s, dtTuning),
         F<&TPid::N>(u"N"_s, u"Число точек усреднения при расчете среднего времени переключения"_s, dtTuning),
         F<&TPid::HRateSP>(u"HRateSP"_s, u"Ограничение скорости изменения задания в сторону \"больше\""_s, dtSetPoint),
         F<&TPid::LRateSP>(u"LRateSP"_s, u"Ограничение скорости изменения задания в сторону \"меньше\""_s, dtSetPoint),
         F<&TPid::HRateOP>(u"HRateOP"_s, u"Ограничение скорости изменения выхода в сторону \"больше\""_s, dtSetPoint),
         F<&TPid::LRateOP>(u"LRateOP"_s, u"Ограничение скорости изменения выхода в сторону \"меньше\""_s, dtSetPoint),
         F<&TPid::HL_OP>(u"HL_OP"_s, u"Верхнее ограничение  для величины управляющего воздействия"_s, dtSetPoint),
         F<&TPid::LL_OP>(u"LL_OP"_s, u"Нижнее ограничение для  величины управляющего воздействия"_s, dtSetPoint),
         F<&TPid::HL_SP>(u"HL_SP"_s, u"Верхнее ограничение для  величины задания"_s, dtSetPoint),
         F<&TPid::LL_SP>(u"LL_SP"_s, u"Нижнее ограничение для  величины задания"_s, dtSetPoint),
         F<&TPid::HAA>(u"HAA"_s, u"Верхняя (предупредительная ) граница для регулируемой величины"_s, dtTuning),
         F<&TPid::LAA>(u"LAA"_s, u"Нижняя (предупредительная ) граница для регулируемой величины"_s, dtTuning),
         F<&TPid::HDV>(u"HDV"_s, u"Максимально допустимое положительное рассогласование на входе"_s, dtTuning),
         F<&TPid::LDV>(u"LDV"_s, u"Максимально допустимое отрицательное рассогласование на входе"_s, dtTuning),
         F<&TPid::TDV>(u"TDV"_s, u"Допустимое время нарушения ограничения по рассогласованию на входе"_s, dtTuning),
         F<&TPid::HystV>(u"HystV"_s, u"Гистерезис по рассогласованию на входе"_s, dtTuning),
         F<&TPid::HDZ>(u"HDZ"_s, u"Максимально допустимая величина неотработки в сторону \"меньше\""_s, dtTuning),
         F<&TPid::LDZ>(u"LDZ"_s, u"Максимально допустимая абс. величина  неотработки в сторону \"больше\""_s, dtTuning),
         F<&TPid::TDZ>(u"TDZ"_s, u"Максимально допустимое время отработки воздействия"_s, dtTuning),
         F<&TPid::HystZ>(u"HystZ"_s, u"Гистерезис по неотработке воздействия"_s, dtTuning),
         F<&TPid::TFix>(u"TFix"_s, u"Время \"замораживания\" П-регулятора после вмешательства оператора "_s, dtTuning),
         F<&TPid::InvPid>(u"InvPid"_s, u"Инверсия ПИД-алгоритма"_s, dtTuning),
         F<&TPid::SP_Stat>(u"SP_Stat"_s, u"Требование статической балансировки (безударный переход)"_s, dtSetPoint),
         F<&TPid::HLimSP>(u"HLimSP"_s, u"Включение ограничения скорости роста задания"_s, dtTuning),
         F<&TPid::LLimSP>(u"LLimSP"_s, u"Включение ограничения скорости уменьшения задания"_s, dtTuning),
         F<&TPid::HLimOP>(u"HLimOP"_s, u"Включение ограничения скорости роста управляющего воздействия"_s, dtTuning),
         F<&TPid::LLimOP>(u"LLimOP"_s, u"Включение ограничения скорости уменьшения управляющего воздействия"_s,
                          dtTuning),
         F<&TPid::DisSPBal>(u"DisSPBal"_s, u"Отказ от интегрального баланса"_s, dtTuning),
         F<&TPid::FBEnable>(u"FBEnable"_s, u"Отказ от использования обратной связи (только для ПИД-алгоритма)"_s,
                            dtTuning),
         F<&TPid::NotAuto>(u"NotAuto"_s, u"Неавтоматический режим"_s, dtStatus),
         F<&TPid::SP_Track>(u"SP_Track"_s, u"Отслеживать заданием значение регулируемой величины в режиме Track"_s,
                            dtSetPoint),
         F<&TPid::EnbTrack>(u"EnbTrack"_s, u"Разрешение использования бита SP_Track"_s, dtSetPoint),
         F<&TPid::DisSL>(u"DisSL"_s, u"Запрет изменения локальной уставки"_s, dtTuning),
         F<&TPid::EnaRem>(u"EnaRem"_s, u"Разрешение использования удаленной уставки контроллера"_s, dtTuning),
         F<&TPid::EnAuto>(u"EnAuto"_s, u"Разрешение работы в режиме Auto (т.е. без удаленной уставки)"_s, dtTuning),
         F<&TPid::TimeBand>(u"TimeBand"_s, u"Время наблюдения, в 500 миллисекунд"_s, dtSetPoint),
         F<&TPid::OP>(u"OP"_s, u"Расчетное управляющее воздействие"_s, dtComputed),
         F<&TPid::SP>(u"SP"_s, u"Результирующее задание"_s, dtComputed),
         F<&TPid::SL>(u"SL"_s, u"Локальная уставка"_s, dtComputed),
         F<&TPid::TrimIn>(u"TrimIn"_s, u"Компенсатор на входе (при статической балансировке)"_s, dtComputed),
         F<&TPid::TrimOut>(u"TrimOut"_s, u"Компенсатор на выходе (для П-регулятора)"_s, dtComputed),
         F<&TPid::ER>(u"ER"_s, u"Рассогласование (отклонение  регулируемой величины от задания)"_s, dtComputed),
         F<&TPid::ERZ>(u"ERZ"_s, u"Рассогласование по выходу (неотработка воздействия)"_s, dtComputed),
         F<&TPid::Mode>(u"Mode"_s, u"Режим работы"_s, dtStatus).Names(modes),
         F<&TPid::OldMode>(u"OldMode"_s, u"Предыдущее значение режима работы"_s, dtStatus),
         F<&TPid::PV>(u"PV"_s, u"Регулируемая величина"_s, dtStatus),
         F<&TPid::FB_PID>(u"FB_PID"_s, u"Обратная связь"_s, dtStatus),
         F<&TPid::FF>(u"FF"_s, u"Упреждение"_s, dtStatus),
         F<&TPid::TS>(u"TS"_s, u"Период квантования регулятора"_s, dtTuning),
         F<&TPid::RemSP>(u"RemSP"_s, u"Удаленная уставка"_s, dtStatus),
         F<&TPid::TrimSP>(u"TrimSP"_s, u"Корректирующее воздействие"_s, dtStatus),
         F<&TPid::FFEnable>(u"FFEnable"_s, u"Запрет использования упреждения"_s, dtSetPoint),
         F<&TPid::FHiLimOP>(u"FHiLimOP"_s, u"Управляющее воздействие на верхнем ограничении"_s, dtComputed),
         F<&TPid::FLoLimOP>(u"FLoLimOP"_s, u"Управляющее воздействие на нижнем ограничении"_s, dtComputed),
         F<&TPid::FHiLimSP>(u"FHiLimSP"_s, u"Задание на верхнем ограничении"_s, dtComputed),
         F<&TPid::FLoLimSP>(u"FLoLimSP"_s, u"Задание на нижнем ограничении"_s, dtComputed),
         F<&TPid::RS>(u"RS"_s, u"Неготовность регулирующего клапана"_s, dtStatus),
         F<&TPid::LS>(u"LS"_s, u"Положение ключа дистанционное/местное"_s, dtStatus),
         F<&TPid::CAlarms>(u"CAlarms"_s, u"Комплексный признак тревоги"_s, dtAlarm).Alarm(6),
         F<&TPid::HighAbs>(u"HighAbs"_s, u"Нарушение верхней границы по регулируемой величине"_s, dtAlarm).Alarm(6),
         F<&TPid::LowAbs>(u"LowAbs"_s, u"Нарушение нижней границы по регулируемой величине"_s, dtAlarm).Alarm(6),
         F<&TPid::HighDV>(u"HighDV"_s, u"Нарушение верхней границы по рассогласованию на входе"_s, dtAlarm).Alarm(6),
         F<&TPid::LowDV>(u"LowDV"_s, u"Нарушение нижней границы по рассогласованию на входе"_s, dtAlarm).Alarm(6),
         F<&TPid::HighDZ>(u"HighDZ"_s, u"Неотработка воздействия в сторону \"меньше\""_s, dtAlarm).Alarm(6),
         F<&TPid::LowDZ>(u"LowDZ"_s, u"Неотработка воздействия в сторону \"больше\""_s, dtAlarm).Alarm(6),
         F<&TPid::TooSlow>(u"TooSlow"_s, u"Слишком большой период квантования регулятора"_s, dtAlarm).Alarm(2),
         F<&TPid::F_Man>(u"F_Man"_s, u"Отказ от автоматического управления (принудительный Manual-режим)"_s, dtAlarm)
             .Alarm(4),
         F<&TPid::F_Auto>(u"F_Auto"_s, u"Недостоверность удаленной уставки (принудительный Auto-режим)"_s, dtAlarm)
             .Alarm(4),
         F<&TPid::ManSel>(u"ManSel"_s, u"Выбран ручной режим"_s, dtStatus),
         F<&TPid::EdVal>(u"EdVal"_s, u"задание (в режиме АВТО)"_s, dtSetPoint),
         F<&TPid::XBMin>(u"XBMin"_s, u"Нижняя граница"_s, dtTuning),
         F<&TPid::XBMax>(u"XBMax"_s, u"Верхняя граница"_s, dtTuning),
         F<&TPid::EdValOP>(u"EdValOP"_s, u"управляющие воздействие (в ручном режиме)"_s, dtSetPoint),
         F<&TPid::FTiZero>(u"FTiZero"_s, u"постоянная время интегрирования равна 0"_s, dtAlarm).Alarm(2),
         F<&TPid::FTaumMax>(u"FTaumMax"_s, u"УВ выдается слишком часто"_s, dtAlarm).Alarm(4),
         F<&TPid::TOL>(u"TOL"_s, u"количество знаков после запятой в форме детализации"_s, dtTuning)},
        {R<&TPid::Receipt>(rkAny, u"InpQuits"_s, u"Ссылка на квитанцию о событиях ввода"_s, acOptional),
         R<&TPid::LockIn>(rkBool, u"IILock"_s, u"Признак блокировки ввода"_s, acOptional),
         R<&TPid::valueIn>(rkFloat, u"AIXI"_s, u"Регулируемая величина"_s, acRequired),
         R<&TPid::valueBad>(rkBool, u"DIXI_NOK"_s, u"Регулируемая величина недостоверна"_s, acOptional),
         R<&TPid::feedbackIn>(rkFloat, u"AIFB"_s, u"Обратная связь"_s, acOptional),
         R<&TPid::feedbackBad>(rkBool, u"DIFB_NOK"_s, u"Обратная связь недостоверна"_s, acOptional),
         R<&TPid::forwardIn>(rkFloat, u"AIFF"_s, u"Сигнал упреждения"_s, acOptional),
         R<&TPid::forwardBad>(rkBool, u"DIFF_NOK"_s, u"Сигнал упреждения недостоверен"_s, acOptional),
         R<&TPid::remoteIn>(rkFloat, u"AIRemSP"_s, u"Удаленная уставка"_s, acOptional),
         R<&TPid::remoteBad>(rkBool, u"DIRemSP_NOK"_s, u"Удаленная уставка недостоверна"_s, acOptional),
         R<&TPid::outputOut>(rkFloat, u"AOOutPut"_s, u"Управляющее воздействие"_s, acOptional),
         R<&TPid::trimIn>(rkFloat, u"AITrimSP"_s, u"Корректирующее воздействие"_s, acOptional),
         R<&TPid::notReadyIn>(rkBoolIn, u"DIRS"_s, u"Неготовность регулирующего клапана"_s, acOptional),
         R<&TPid::localIn>(rkBoolIn, u"DILS"_s, u"Ключ- управление дистанционное/местное"_s, acOptional)},
        // The list ends with a separator: a fourth command without a name.
        {{u"Установить ручной режим"_s},
         {u"Установить автоматический режим"_s},
         {u"Установить удаленный режим"_s},
         {}}};
}

// A new regulator has bands without width, which any value leaves: an alarm with each wave of the value.
QString TPid::CheckConfig() {
    QString text;
    const auto band = [&](QStringView low, float lower, QStringView high, float upper) {
        if (lower >= upper)
            AddLine(text, Format(u"В %s нижняя граница %s (%g) должна быть МЕНЬШЕ верхней границы %s (%g)",
                                 DescribeFB(this), low, double(lower), high, double(upper)));
    };
    band(u"LAA", LAA, u"HAA", HAA);
    if (!AbsNol) band(u"LDV", LDV, u"HDV", HDV);
    band(u"LL_OP", LL_OP, u"HL_OP", HL_OP);
    band(u"LL_SP", LL_SP, u"HL_SP", HL_SP);
    band(u"XBMin", XBMin, u"XBMax", XBMax);  // of the output, in manual mode
    if (LL_OP < XBMin || HL_OP > XBMax)
        AddLine(text,
                Format(u"В %s выход от LL_OP до HL_OP (%g..%g) не помещается в XBMin..XBMax (%g..%g), и при переходе "
                       u"в ручной режим он скачком войдёт в этот диапазон",
                       DescribeFB(this), double(LL_OP), double(HL_OP), double(XBMin), double(XBMax)));
    return text;
}

// ── Selection pairs: two references each behind the fixed ones ──────────────────────────────────────────────────────

void TPid::SetNRefs(int n) {
    Assert(n >= FixedRefs() && n <= FixedRefs() + 2 * maxSelections && (n - FixedRefs()) % 2 == 0,
           u"Неверное количество ссылок ПИД регулятора"_s);
    Refs.resize(size_t(n));
    Selections.resize(size_t(n - FixedRefs()) / 2);
}

const TRefInfo* TPid::RefInfo(int n) const {
    if (n <= FixedRefs() || n > RefCount()) return TInterf::RefInfo(n);
    static const std::vector<TRefInfo> pairs = [] {
        std::vector<TRefInfo> infos;
        for (int k = 1; k <= maxSelections; ++k) {
            infos.push_back({rkBool, {}, u"Условие выбора "_s + QString::number(k)});
            infos.push_back({rkFloat, {}, u"Значение выхода "_s + QString::number(k)});
        }
        return infos;
    }();
    return &pairs[size_t(n - FixedRefs() - 1)];
}

void TPid::InitRefs() {
    TInterf::InitRefs();
    FFEnable = bool(forwardIn);
    int n = FixedRefs();
    for (TSelection& s : Selections) {
        s.Condition.Bind(RefTarget(++n));
        s.Value.Bind(RefTarget(++n));
    }
}

void TPid::LoadExtra(TByteReader& block, quint32) {
    if (block.AtEnd()) return;
    const int count = block.U16();
    Assert(count == int(Selections.size()), u"Количество пар выбора ПИД регулятора не то, что в проекте"_s);
    for (TSelection& s : Selections) {
        s.Mode = block.U8();
        s.Tag = block.U8();
    }
}

void TPid::SaveExtra(TByteWriter& block, quint32) {
    block.U16(quint16(Selections.size()));
    for (const TSelection& s : Selections) {
        block.U8(s.Mode);
        block.U8(s.Tag);
    }
}

void TPid::Define(const QString& what, const QString& text) {
    if (what != u"selection") return TInterf::Define(what, text);
    const int mode = int(std::ranges::find(modes.Texts, text.section(u' ', 0, 0)) - modes.Texts.begin());
    if (mode > pmHold) return TFB::Define(what, text);
    SetNRefs(RefCount() + 2);
    Selections.back().Mode = quint8(mode);
    Selections.back().Tag = quint8(text.section(u' ', 1).toUInt());
}

QString TPid::GetExtraText() const {
    const auto name = [this](int n) { return Device() ? Device()->RefToText(RefAt(n)) : QString(); };
    QStringList lines;
    int n = FixedRefs();
    for (const TSelection& s : Selections) {
        const QString condition = name(++n), value = name(++n);
        lines << Format(u"<%d> %s <%s> %s", s.Tag, condition, modes.Text(s.Mode), value);
    }
    return lines.join(u"\r\n"_s);
}

// ── Commands ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TPid::ExecCommand(int n) {
    if (Command != 0) OldMode = Mode;
    const int command = Command;
    switch (command == Mode ? 0 : command) {  // a program may order its mode in every cycle
        case pmManual:
            Mode = pmManual;
            knownEdValOP = EdValOP;
            break;
        case pmAuto:
            EnterAuto();
            if (SP_Stat && SP_Track) EdVal = SP;
            break;
        case pmRemote: EnterRemote(); break;
    }
    if (command >= pmManual && command <= pmRemote) {
        NotAuto = command == pmManual;
        F_Man = F_Auto = false;
    }
    TInterf::ExecCommand(n);

    // The set point begins where the value stands, so that the change of mode is not felt.
    if (OldMode != pmManual || !SP_Stat) return;
    if (Mode == pmAuto) {
        TrimIn = -TrimSP;
        SL = Narrow<float>(EdVal - TrimSP - TrimIn);
    } else if (Mode == pmRemote && remoteIn) {
        TrimSP = Narrow<float>(PV - *remoteIn);
    }
}

void TPid::Order(TPidMode mode) {
    Command = mode;
    ExecCommand(0);  // no field was written, so the order counts as an input whatever its number
    Command = 0;
}

void TPid::EnterAuto() {
    Mode = pmAuto;
    balance = true;
    TrimOut = 0;
    shiftSP = 0;
    baseOP = Narrow<float>(OP - double(KFF) * FF);
    EdValOP = knownEdValOP = OP;
}

void TPid::EnterRemote() {
    UpdateInputs();
    if (!remoteBad.Or(false))
        SP = RemSP;
    else if (!Automatic() && !(SP_Stat && SP_Track))
        SP = EdVal;  // what it would regulate by without the other place
    ER = Narrow<float>(PV - SP);
    balance = true;
    Mode = pmRemote;
}

// Bit 0 is the entry of a set point; command n has bit n.
void TPid::OfferCommands() {
    ManSel = Mode == pmManual;
    const auto bit = [](bool offered, TPidMode command) { return offered ? 1 << command : 0; };
    MenuMask = quint16(1 | bit(!F_Auto && ManSel && EnAuto, pmAuto) | bit(!ManSel, pmManual) |
                       bit(EnaRem && !AbsNol && Mode != pmRemote, pmRemote));
}
