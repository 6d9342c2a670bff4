#include "forms/cement/basin_form.h"

#include <QRadioButton>
#include <QSlider>

#include "forms/cement/state_rows.h"
#include "widgets/screen_locale.h"

namespace {

constexpr int mmInMetre = 1000, deepestEmptiness = 20800;  // mm

int SliderMillimetres(float metres) {
    return std::isnan(metres) ? 0 : int(std::rint(std::clamp<double>(double(metres) * mmInMetre, 0, deepestEmptiness)));
}

}  // namespace

void TRawSiloProps::Build() {
    TSlurryProps::Build();
    AddLevelTunings(Page(pgTunings));
    AddKindTunings(Page(pgTunings));
    AddTrustTunings(Page(pgTunings));
    BuildStatus();
    BuildAlarms();
    BuildDebugPage();
}

// ── Tunings ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TRawSiloProps::AddLevelTunings(TRows& t) {
    t.Edit<&TRawSilo::DLest>(u"Допустимое расхождение в измерении и оценке уровня(м.)"_s, TCodec::Fixed(5));
    t.Edit<&TRawSilo::DLLB>(u"НГ фиксации значимых изменений уровня(м.)"_s, TCodec::Fixed(5));
    t.Edit<&TRawSilo::DLcntHB>(u"ВГ паузы в значимых изменениях текущего уровня(сек.)"_s);
    t.Edit<&TRawSilo::LLB>(u"Минимально допустимая пустота(м.)"_s, TCodec::Fixed(4));
    t.Edit<&TRawSilo::DVSink>(u"Оценка среднечасового объема слива(м3.)"_s, TCodec::Fixed(1));
    t.Edit<&TRawSilo::Lhmg>(u"Уровень включения гомогенезации(м.)"_s, TCodec::Fixed(2));
}

void TRawSiloProps::AddKindTunings(TRows& t) {
    if (!Basin().HoldsSlurry()) return;
    const TCodec hundredths = TCodec::Fixed(2);
    if (Basin().BasType == basVertical) {
        t.Edit<&TRawSilo::MinSinkVolume>(u"Минимальный сливаемый объем(м3.)"_s, hundredths);
        t.Edit<&TRawSilo::StopVol>(u"Упреждение максимальной загрузки вертикального бассейна (м3.)"_s, hundredths);
        t.Edit<&TRawSilo::HMGCloseDelay>(u"Время отключения гомогенезации после остановки замола ВБ (сек.)"_s);
        t.Edit<&TRawSilo::CloseLag>(u"Упреждение при отработке задания на слив(сек.)"_s, hundredths);
        t.Edit<&TRawSilo::StableMeasureZone>(u"Зона стабильных измерений(м.)"_s, hundredths);
    } else {
        t.Edit<&TRawSilo::VO>(u"Объем мертвого остатка(м3.)"_s, hundredths);
    }
    t.Edit<&TRawSilo::DL_OK>(u"Порог нелинейной фильтрации(м.)"_s, TCodec::Fixed(4));
    t.Edit<&TRawSilo::CLF>(u"Коэффициент сглаживания(безразмерная величина)"_s, TCodec::Fixed(4));
    t.Edit<&TRawSilo::TCLF>(u"Шаг сглаживания(сек.)"_s, hundredths);
}

void TRawSiloProps::AddTrustTunings(TRows& t) {
    const TEditRow& repair = t.Check<&TRawSilo::Repair>(u"Ремонт"_s);
    const auto inService = [&repair] { return repair.Typed().Raw == 0; };
    t.Check<&TRawSilo::IsLS>(u"Доверие датчику переполнения"_s).EnabledIf(inService).EnabledIf([this] {
        return bool(Basin().SSL);
    });
    t.Check<&TRawSilo::IsLA>(u"Доверие к уровнемеру"_s).EnabledIf(inService);
}

// ── What it does ────────────────────────────────────────────────────────────────────────────────────────────────────

void TRawSiloProps::BuildStatus() {
    const TRawSilo& basin = Basin();
    TRows& phase = Page(pgStatus).Group();
    AddStateRow(phase, u"Текущая фаза"_s, BasinStepNames, [&basin] { return basin.Step; }).Of({&basin.Step});
    AddStateRow(phase, u"Состояние бассейна"_s, BasStateNames, [&basin] {
        return basin.BasState;
    }).Of({&basin.BasState});
    AddStateRow(phase, u"Статус гомогенезации"_s, HmStateNames, [&basin] {
        return basin.HmState;
    }).Of({&basin.HmState});

    TRows& columns = Page(pgStatus).SideBySide();
    TRows& left = columns.Group();
    AddVolumes(left.Group(u"Уровень и объемы"_s));
    AddReadiness(left);
    TRows& right = columns.Group();
    AddChemistry(right.Group(u"Состав шлама"_s));
    if (basin.HoldsSlurry()) AddValves(right);
    if (basin.BasType != basHorizontal) return;
    TRows& awaited = left.Group(u"Бассейны слитые авансом"_s);
    awaited.VisibleIf([&basin] { return basin.KnowsMember(&basin.Mix); });
    awaited.Lines([&basin] { return basin.AwaitedBasins().join(u'\n'); });
}

void TRawSiloProps::AddVolumes(TRows& s) {
    s.Show<&TRawSilo::LCur>(u"Пустота, м"_s, TCodec::Fixed(2));
    s.Show<&TRawSilo::Vnet>(u"Объем шлама, м3"_s, TCodec::Fixed(1));
    s.Show<&TRawSilo::VDose>(u"Объем дозы, м3"_s, TCodec::Fixed(1));
    s.Show<&TRawSilo::VStop>(u"Объем прекращения слива, м3"_s, TCodec::Fixed(1));
    s.Show<&TRawSilo::Vmax>(u"Допустимый объем заполнения, м3"_s, TCodec::Fixed(1));
    s.Show<&TRawSilo::Vcon>(u"Объем конусной части, м3"_s, TCodec::Fixed(2));
}

void TRawSiloProps::AddChemistry(TRows& s) {
    const TCodec thousandths = TCodec::Fixed(3);
    s.Show<&TRawSilo::Ca>(u"Ca, %"_s, thousandths);
    s.Show<&TRawSilo::Fe>(u"Fe, %"_s, thousandths);
    s.Show<&TRawSilo::Si>(u"Si, %"_s, thousandths);
    s.Show<&TRawSilo::Al>(u"Al, %"_s, thousandths);
    s.Show<&TRawSilo::Mg>(u"Mg, %"_s, thousandths);
    s.Show<&TRawSilo::S>(u"S, %"_s, thousandths);
    s.Show<&TRawSilo::K>(u"K, %"_s, thousandths);
    s.Show<&TRawSilo::KH>(u"Коэффициент насыщения (KH)"_s, thousandths);
    s.Show<&TRawSilo::P>(u"Глиноземный модуль (P)"_s, thousandths);
    s.Show<&TRawSilo::N>(u"Силикатный модуль (N)"_s, thousandths);
    s.Show<&TRawSilo::OptCrit>({}, TCodec::Fixed(4));
}

void TRawSiloProps::AddReadiness(TRows& s) {
    TRows& ready = s.Group(u"Признаки готовности бассейна"_s);
    for (int bit = 0; const QString& caption : ReadyFlagNames.Texts)
        ready.Flag(caption, [&basin = Basin(), mask = 1 << bit++] { return (basin.Ready & mask) != 0; })
            .Of({&Basin().Ready});
}

void TRawSiloProps::AddValves(TRows& s) {
    const TRawSilo& basin = Basin();
    TRows& valves = s.Group(u"Задвижки бассейна"_s);
    valves.VisibleIf([&basin] { return basin.VLVIn || basin.VLVOut; });
    const auto add = [&valves](const QString& caption, const TBasinValve& valve) {
        AddStateRow(valves, caption, BasinClosedOpen, [&valve] {
            return valve.Open();
        }).KnownIf([&valve] {
              return valve && valve.Unit->KnowsMember(&valve.Unit->SSF);
          }).VisibleIf([&valve] { return bool(valve); });
    };
    add(u"Впускная"_s, basin.VLVIn);
    add(u"Выпускная "_s, basin.VLVOut);
}

void TRawSiloProps::BuildAlarms() {
    const auto add = [this](const QString& caption, const TBool& alarm) {
        AddRedStateRow(Page(pgAlarms), caption, BasinResetSet, [&alarm] { return bool(alarm); }).Of({&alarm});
    };
    add(u"Утечка из бассейна"_s, Basin().ALeak);
    add(u"Аварийное переполнение бассейна"_s, Basin().AVHH);
    add(u"Переполнение бассейна, вычисленное по текущему уровню"_s, Basin().AVCHH);
    add(u"Расхождение показаний дискретного и аналогового уровнемеров"_s, Basin().ALSLA);
}

// ── The simulated level meter ───────────────────────────────────────────────────────────────────────────────────────

// The basin gets a reading only when the slider moves: a mere look at the form must not take its meter away.
void TRawSiloProps::BuildDebugPage() {
    TPropsPage& page = AddPage(u"Отладка"_s);
    page.EnabledIf([this] { return Access().RunsPlant(); });
    emptiness = new QSlider(Qt::Horizontal);
    emptiness->setRange(0, deepestEmptiness);
    emptiness->setSingleStep(mmInMetre / 100);
    emptiness->setPageStep(mmInMetre);
    emptiness->setTickPosition(QSlider::TicksBelow);
    emptiness->setTickInterval(mmInMetre);
    emptiness->setValue(SliderMillimetres(Basin().SimEmptiness.value_or(Basin().LCur)));

    QLabel* metres = NewValueLabel();
    const auto show = [metres](int mm) { metres->setText(FormatFloat(u"0.00", double(mm) / mmInMetre, ScreenLocale)); };
    show(emptiness->value());
    connect(emptiness, &QSlider::valueChanged, this, [this, show](int mm) {
        const auto locked = Lock();
        if (Access().RunsPlant()) Basin().SimEmptiness = float(mm) / mmInMetre;
        show(mm);
    });
    page.Add(u"Пустота, м"_s, metres);
    page.Add(emptiness);

    TRows& modes = page.SideBySide();
    for (const auto& [caption, step] : {std::pair(u"Заполнение"_s, -1), {u"Ожидание"_s, 0}, {u"Слив"_s, 1}}) {
        auto* mode = new QRadioButton(caption);
        mode->setChecked(step == creep);
        connect(mode, &QRadioButton::toggled, this, [this, mm = step](bool on) {
            if (on) creep = mm;
        });
        modes.Add(mode);
    }
}

void TRawSiloProps::Refresh() {
    if (!Access().RunsPlant())
        emptiness->setValue(SliderMillimetres(Basin().LCur));
    else if (creep != 0)
        emptiness->setValue(emptiness->value() + creep);
}
