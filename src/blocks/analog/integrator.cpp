#include "blocks/analog/integrator.h"

#include "base/arithmetic.h"
#include "blocks/analog/analog_input.h"
#include "blocks/calc/calculator.h"
#include "blocks/operator/inputs.h"
#include "engine/field_undo.h"

namespace {

enum TIntegratorMode : quint8 { imFilter, imMean, imSum, imTEP, imHistory };

// "EdVal1", "IsOk1", "EdVal2" …: each entry of the history is a pair of fields.
template <size_t... K>
void AddHistoryRows(std::vector<TFieldRow>& rows, std::index_sequence<K...>) {
    const auto pair = [&rows](int n, void* (*value)(TFB&), void* (*ok)(TFB&)) {
        rows.push_back(FieldAt(u"EdVal"_s + QString::number(n), {}, dtStatusSU, fdtFloat, value));
        rows.push_back(FieldAt(u"IsOk"_s + QString::number(n), {}, dtStatusSU, fdtBool, ok));
    };
    (pair(
         int(K) + 1, [](TFB& fb) -> void* { return &static_cast<TAIntegr&>(fb).EdVal[K]; },
         [](TFB& fb) -> void* { return &static_cast<TAIntegr&>(fb).IsOk[K]; }),
     ...);
}

}  // namespace

TTypeDesc TAIntegr::Describe() {
    std::vector<TFieldRow> fields{
        F<&TAIntegr::XS>(u"XS"_s, u"Усредненное значение XT"_s, dtStatus),
        F<&TAIntegr::SXS>(u"SXS"_s, u"Интеграл (Сумма) AV"_s, dtStatus),
        F<&TAIntegr::PXS>(u"PXS"_s, u"Обобщенная \"масса\", к которой относится значение  XS"_s, dtStatus),
        F<&TAIntegr::XAL>(u"XAL"_s, u"Выход за нижнюю границу"_s, dtAlarm),
        F<&TAIntegr::XAH>(u"XAH"_s, u"Выход за верхнюю границу"_s, dtAlarm),
        F<&TAIntegr::CfX>(u"CfX"_s, u"Коэффициент фильтрации показаний XT"_s, dtSetPoint),
        F<&TAIntegr::XBL>(u"XBL"_s, u"Значение НГ XS"_s, dtTuning),
        F<&TAIntegr::XBH>(u"XBH"_s, u"Значение ВГ XS"_s, dtTuning),
        F<&TAIntegr::mFltr>(u"mFltr"_s, u"Использование в режиме фильтрации"_s, dtTuning),
        F<&TAIntegr::VisHist>(u"VisHist"_s, u"Показывать историю"_s, dtSetPoint),
        F<&TAIntegr::nAVS>(u"nAVS"_s, u"Длина истории"_s, dtTuning),
        F<&TAIntegr::Mode>(u"Mode"_s, u"Режим использования"_s, dtTuning),
        F<&TAIntegr::Back>(u"Back"_s, u"Откат"_s, dtComputed),
        F<&TAIntegr::Clr>(u"Clr"_s, u"Очистка"_s, dtComputed),
        F<&TAIntegr::InitMask>(u"InitMask"_s, u"Начальная маска меню"_s, dtTuning),
        F<&TAIntegr::AutoReset>(u"AutoReset"_s, u"Автосброс условия \"новое данное\""_s, dtTuning),
        F<&TAIntegr::CurAV>(u"CurAV"_s, u"Последнее введенное данное"_s, dtTEP)};
    AddHistoryRows(fields, std::make_index_sequence<HistorySize>());
    return {{fkAnalog, 7},
            fbUpperOnly,
            std::move(fields),
            {R<&TAIntegr::XP>(rkFloat, u"XP"_s, u"Значение \"массы\", к которой относится значение XT"_s, acOptional),
             R<&TAIntegr::New>(rkBool, u"New"_s, u"Ссылка на условие \"новое данное\""_s, acRequired),
             R<&TAIntegr::AVsrc>(rkFB, u"AVsrc"_s, u"Ссылка на источник данных"_s, acOptional).Target(grAnalogSources)},
            {{u"Показать/скрыть историю"_s}, {u"Откат"_s}, {u"Очистить"_s}}};
}

void TAIntegr::ExecCommand(int n) {
    if (!IsField<&TFBObj::Command>(n)) return;
    enum { showHistory = 1, stepBack, clear };
    if (Command == showHistory)
        VisHist = !VisHist;
    else if (Command == stepBack)
        Back = true;
    else if (Command == clear)
        Clr = true;
    Command = 0;
}

void TAIntegr::Serve() {
    if (!Ok) {
        std::fill_n(IsOk.begin(), Length(), TBool(true));
        Ok = true;
    }
    const bool nothingToUndo = std::fabs(weight) < 1e-4f || std::fabs(PXS - weight) < 1e-4f;
    MenuMask = nothingToUndo ? InitMask & 0x0D : InitMask;
    if (!New) return;
    if (*New) {
        if (AutoReset) *New = false;
        Guarded(u"TAIntegr.Serve New", this, [this] {
            // A value that cannot be reckoned with leaves the results as they were. The history and the alarms need no
            // undoing: they change only when nothing can overflow any more.
            const std::tuple before(XS, SXS, PXS, CfX, XBL, XBH, CurAV);
            try {
                TakeSource();
                TakeValue();
            } catch (...) {
                std::tie(XS, SXS, PXS, CfX, XBL, XBH, CurAV) = before;
                throw;
            }
        });
    }
    if (std::exchange(Back, false)) {
        const TFieldUndo undo(*this);
        StepBack();
    }
    if (Clr) Clear();
}

void TAIntegr::TakeSource() {
    const auto take = [this](float value, float min, float max, float low, float high) {
        CurAV = value, RangeMin = min, RangeMax = max, XBL = low, XBH = high;
    };
    if (const auto* point = dynamic_cast<TFBPAPT*>(AVsrc)) {
        take(point->XI, point->XBmin, point->XBmax, point->XBLL, point->XBHH);
        EU = point->EU, FltFmt = point->FltFmt;
        if (const auto* input = Mode == imTEP ? dynamic_cast<const TIAPoint*>(point) : nullptr) CurAV = input->XTep;
    } else if (const auto* other = dynamic_cast<TAIntegr*>(AVsrc)) {
        take(other->XS, other->RangeMin, other->RangeMax, other->XBL, other->XBH);
        EU = other->EU, FltFmt = other->FltFmt;
    } else if (const auto* calc = dynamic_cast<TACV*>(AVsrc)) {
        take(calc->XT, RangeMin, RangeMax, calc->XBLL, calc->XBHH);
    } else if (const auto* entered = dynamic_cast<TFBInpFP*>(AVsrc)) {
        take(entered->EdVal, entered->XBmin, entered->XBmax, entered->XBL, entered->XBH);
    } else {
        throw EAssert(u"Источник данных интегратора не аналоговый"_s);
    }
}

void TAIntegr::TakeValue() {
    const float taken = Mode == imFilter ? CfX : Mode == imTEP ? 1 : XP.Or(1);
    if (cleared) PXS = 0;
    if (Mode == imFilter) {
        PXS = 1;
    } else {
        PXS = Narrow<float>(PXS + taken);
        CfX = Narrow<float>(FDiv(double(taken), double(PXS)));
    }
    XS = Narrow<float>(FDiv(double(CurAV) * double(taken) + double(PXS - taken) * double(XS), double(PXS)));
    if (Mode == imSum || Mode == imTEP) SXS = Narrow<float>(XS * PXS);

    const int n = Length();
    if (n > 0) {
        std::move(EdVal.begin() + 1, EdVal.begin() + n, EdVal.begin());
        std::move(IsOk.begin() + 1, IsOk.begin() + n, IsOk.begin());
        EdVal[size_t(n - 1)] = CurAV;
        IsOk[size_t(n - 1)] = XBL <= CurAV && CurAV <= XBH;
    }
    if (Mode == imHistory) {
        SXS = XS;
        double sum = 0;
        for (int i = 0; i < n; ++i) sum += double(EdVal[size_t(i)]);
        XS = Narrow<float>(FDiv(sum, n));
    }
    XAL = CurAV < XBL;
    XAH = CurAV > XBH;
    weight = taken;
    cleared = false;
}

void TAIntegr::StepBack() {
    const int n = Length();
    if (n > 0) {
        std::move_backward(EdVal.begin(), EdVal.begin() + n - 1, EdVal.begin() + n);
        std::move_backward(IsOk.begin(), IsOk.begin() + n - 1, IsOk.begin() + n);
    }
    // Only the weight of the last value is kept, so a second step back leaves the mean as it is.
    const float last = std::exchange(weight, 0.0f);
    if (Mode == imHistory) {
        XS = SXS;
        return;
    }
    XS = Narrow<float>(FDiv(double(XS) * double(PXS) - double(CurAV) * double(last), double(PXS - last)));
    SXS = Narrow<float>(XS * PXS);
    if (Mode != imFilter) PXS -= last;
}

void TAIntegr::Clear() {
    Clr = false;
    EdVal.fill(0);
    IsOk.fill(true);
    XS = SXS = 0;
    PXS = Mode == imFilter ? 0 : weight;
    cleared = true;
}
