#include "blocks/cement/mills/cement_mill.h"

#include <algorithm>

#include "base/arithmetic.h"
#include "blocks/cement/element_field.h"
#include "blocks/cement/mills/cement_complex.h"
#include "blocks/cement/mills/cement_silo.h"
#include "blocks/cement/operator_inputs.h"
#include "engine/project.h"

namespace {

using TOfMill = TCemMillDemo::TIndicator;

template <TAnalysisKind Kind, auto M>
TFieldRow IndicatorField(const QString& name, const QString& caption) {
    return ElementField<&TCemMillDemo::Indicators, Kind, M>(name, caption, dtStatus);
}

template <TAnalysisKind Kind, auto M>
TRefRow IndicatorRef(const QString& name, const QString& caption) {
    using Block = std::remove_pointer_t<typename TMemberOf<decltype(M)>::Value>;
    return ElementRef<&TCemMillDemo::Indicators, Kind, M>(rkFB, name, caption, acRequired)
        .Target(Block::StaticInfo().Key);
}

template <TAnalysisKind Kind>
TRefRow FixationRef(const QString& name, const QString& caption) {
    return ElementRef<&TCemMillDemo::Indicators, Kind, &TOfMill::FixationDue>(rkBool, name, caption, acOptional);
}

}  // namespace

TTypeDesc TCemMillDemo::Describe() {
    return {
        kyCemMill,
        fbNoFlags,
        {F<&TCemMillDemo::SiloIndex>(u"SiloIndex"_s, u"Идентификатор силоса, в который производится замол"_s, dtStatus),
         F<&TCemMillDemo::Working>(u"Working"_s, u"Признак включения"_s, dtStatus),
         F<&TCemMillDemo::Productivity>(u"Productivity"_s, u"Номинальная производительность мельницы(Тонны в час)"_s,
                                        dtTuning),
         F<&TCemMillDemo::RESERV1>(u"RESERV1"_s, u"RESERV1"_s, dtStatus),
         F<&TCemMillDemo::NoSiloWhenWrkng>(u"NoSiloWhenWrkng"_s, u"Не назначен силос,при работающей мельнице"_s,
                                           dtStatus),
         F<&TCemMillDemo::SiloName>(u"SiloName"_s, u"Наименование мельницы"_s, dtStatus),
         F<&TCemMillDemo::InitRefTime>(u"InitRefTime"_s,
                                       u"Приблизительное время обновления дозы(десятки миллисекунд)"_s, dtTuning),
         IndicatorField<akFineness, &TOfMill::CanCommit>(u"CanCommitR08"_s, {}),
         IndicatorField<akGypsum, &TOfMill::CanCommit>(u"CanCommitSO3"_s, {}),
         IndicatorField<akAdditives, &TOfMill::CanCommit>(u"CanCommitAdd"_s, {}),
         IndicatorField<akFineness, &TOfMill::CanRollBack>(u"CanRollBackR08"_s, {}),
         IndicatorField<akGypsum, &TOfMill::CanRollBack>(u"CanRollBackSO3"_s, {}),
         IndicatorField<akAdditives, &TOfMill::CanRollBack>(u"CanRollBackAdd"_s, {}),
         F<&TCemMillDemo::DustBurden>(u"DustBurden"_s, u"Процент пылеуноса"_s, dtTuning),
         F<&TCemMillDemo::SetSiloCmd>(u"SetSiloCmd"_s, u"Команда установки силоса для замола"_s, dtCommand),
         F<&TCemMillDemo::SilosStr>(u"SilosStr"_s, u"Для меню"_s, dtStatus),
         IndicatorField<akFineness, &TOfMill::Portion>(u"PortionR08"_s, u"Порция по тонкости"_s),
         IndicatorField<akGypsum, &TOfMill::Portion>(u"PortionSO3"_s, u"Порция по гипсу"_s),
         IndicatorField<akAdditives, &TOfMill::Portion>(u"PortionAdd"_s, u"Порция по добавкам"_s),
         IndicatorField<akFineness, &TOfMill::FirstWaitingTime>(u"LFTR08"_s,
                                                                u"Время первой фиксации порции тонкости"_s),
         IndicatorField<akGypsum, &TOfMill::FirstWaitingTime>(u"LFTSO3"_s, u"Время первой фиксации порции гипса"_s),
         IndicatorField<akAdditives, &TOfMill::FirstWaitingTime>(u"LFTAdd"_s,
                                                                 u"Время первой фиксации порции добавок"_s),
         IndicatorField<akFineness, &TOfMill::FirstWaitingMass>(u"LFPrtR08"_s,
                                                                u"Первая зафиксированная порция по тонкости"_s),
         IndicatorField<akGypsum, &TOfMill::FirstWaitingMass>(u"LFPrtTSO3"_s,
                                                              u"Первая зафиксированная порция по гипсу"_s),
         IndicatorField<akAdditives, &TOfMill::FirstWaitingMass>(u"LFPrtTAdd"_s,
                                                                 u"Первая зафиксированная порция по добавкам"_s)},
        {R<&TCemMillDemo::SiloMenu>(rkFB, u"SiloMenu"_s, u"Меню выбора силоса"_s, acOptional).Target(kyDynamicMenu),
         R<&TCemMillDemo::WorkingRef>(rkBool, u"WorkingRef"_s, u"Ссылка на датчик работы мельницы"_s, acOptional),
         R<&TCemMillDemo::MarksMenu>(rkFB, u"MarksMenu"_s, u"Меню выбора марок"_s, acOptional),
         IndicatorRef<akGypsum, &TOfMill::Input>(u"SO3Inp"_s, u"Элемент ввода для гипса"_s),
         IndicatorRef<akFineness, &TOfMill::Input>(u"R8Inp"_s, u"Элемент ввода для тонкости помола"_s),
         IndicatorRef<akAdditives, &TOfMill::Input>(u"ADDInp"_s, u"Элемент ввода для добавок"_s),
         Ref(rkBool, u"RESERV1"_s, u"RESERV1"_s, acOptional),
         IndicatorRef<akGypsum, &TOfMill::RollBackButton>(u"SO3RBBtn"_s,
                                                          u"Кнопка отката изменений по анализам гипса"_s),
         IndicatorRef<akFineness, &TOfMill::RollBackButton>(u"R08RBBtn"_s,
                                                            u"Кнопка отката изменений по анализам тонкости"_s),
         IndicatorRef<akAdditives, &TOfMill::RollBackButton>(u"ADDRBBtn"_s,
                                                             u"Кнопка отката изменений по анализам добавок"_s),
         FixationRef<akGypsum>(u"ReglSO3"_s, u"Регламентный признак фиксации порции гипса"_s),
         FixationRef<akFineness>(u"ReglR08"_s, u"Регламентный признак фиксации порции тонкости"_s),
         FixationRef<akAdditives>(u"ReglAdd"_s, u"Регламентный признак фиксации порции добавок"_s),
         IndicatorRef<akGypsum, &TOfMill::MergeButton>(u"BUSO3"_s, u"Кнопка объединения порций гипса"_s),
         IndicatorRef<akFineness, &TOfMill::MergeButton>(u"BUR8"_s, u"Кнопка объединения порций тонкости"_s),
         IndicatorRef<akAdditives, &TOfMill::MergeButton>(u"BUADD"_s, u"Кнопка объединения порций добавок"_s),
         IndicatorRef<akGypsum, &TOfMill::History>(u"DozesSO3"_s, u"История порций гипса"_s),
         IndicatorRef<akFineness, &TOfMill::History>(u"DozesR8"_s, u"История порций тонкости"_s),
         IndicatorRef<akAdditives, &TOfMill::History>(u"DozesSO3ADD"_s, u"История порций добавок"_s)}};
}

std::optional<TMsgInfo> TCemMillDemo::MessageInfo(int n) const {
    constexpr quint8 level = 3;
    switch (n) {
        case gradeOnlyAtRest:
            return TMsgInfo{level, u"Переустановка марки возможна \r\nтолько при выключенной мельнице."_s};
        case siloNeeded: return TMsgInfo{level, u"Необходимо назначить силос для замола!!!"_s};
        case siloOnlyAtRest:
            return TMsgInfo{level, u"Переустановка силоса для замола\r\nвозможна только при выключенной мельнице!!!"_s};
        default: return {};
    }
}

void TCemMillDemo::ExecCommand(int n) {
    constexpr quint16 notOfIndex = 0x00F0;
    Assert(IsField<&TCemMillDemo::SetSiloCmd>(n));
    commandedSilo = size_t(SetSiloCmd & ~notOfIndex);
}

// A menu would keep the choice.
void TCemMillDemo::FieldWritten(int n) {
    TFB::FieldWritten(n);
    if (IsField<&TCemMillDemo::SetSiloCmd>(n) && !SiloMenu) KeepField(n);
}

std::optional<QStringList> TCemMillDemo::ChoiceRows(int n) const {
    if (!IsField<&TCemMillDemo::SetSiloCmd>(n)) return {};
    QStringList rows;
    if (const TCemComplexDemo* complex = Complex())
        for (const TCemSiloDemo* silo : complex->Silos()) rows << Project()->GetFullFBName(silo);
    return rows;
}

const TCemComplexDemo* TCemMillDemo::Complex() const {
    return dynamic_cast<const TCemComplexDemo*>(Project()->FBByGlobalId(ComplexId));
}

// ── The cycle ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TCemMillDemo::SetUp() {
    silos = {{u"Не назначен"_s, 0}};
    if (const TCemComplexDemo* complex = Complex())
        for (const TCemSiloDemo* silo : complex->Silos()) silos.push_back({silo->SiloName, silo->GlobalId()});
    ShowSiloNames();

    SiloName = silos.front().Name;
    SiloIndex = 0;
    if (SiloMenu && MenuRow(SiloMenu, SiloMenu->Chs)) ChooseSiloFromMenu();
    if (HasTable(MarksMenu)) ChooseGrade();
    if (const int command = FieldNo<&TCemMillDemo::SetSiloCmd>(); IsFieldKept(command)) ExecCommand(command);
}

// Silos can be renamed at any time; their places in the menu stay.
void TCemMillDemo::ShowSiloNames() {
    QString names;
    for (TSiloChoice& choice : silos) {
        if (const auto* silo = dynamic_cast<const TCemSiloDemo*>(Project()->FBByGlobalId(choice.Id))) {
            if (SiloIndex == choice.Id && SiloName == choice.Name) SiloName = silo->SiloName;
            choice.Name = silo->SiloName;
        }
        names += choice.Name + u';';
    }
    if (names != SilosStr) SilosStr = names;
}

void TCemMillDemo::Serve() {
    if (!std::exchange(Ok, true)) return SetUp();
    if (SecondFlag()) ShowSiloNames();
    Working = WorkingRef.Or(false);
    Grind();
    if (SiloMenu && MenuRow(SiloMenu, SiloMenu->Chs) && TakeEdited(SiloMenu)) ChooseSiloFromMenu();
    ChooseSiloByCommand();
    if (HasTable(MarksMenu) && TakeEdited(MarksMenu)) ChooseGrade();

    // What was fixed stays on show for a cycle; a portion that gets ready meanwhile belongs to the next fixation.
    for (TIndicator& indicator : Indicators)
        indicator.Portion =
            Narrow<float>(double(indicator.Portion) - std::exchange(indicator.Fixed, 0) + PortionMass());
    for (const TAnalysisKind kind : AnalysisKinds) TakeInputs(kind);
    NoSiloWhenWrkng = Working && SiloIndex == 0;
    for (const TAnalysisKind kind : AnalysisKinds) FixPortion(kind);
}

// A portion ends when its interval is over or the mill stops. It holds whole intervals, and what the cycle has run over
// them begins the next one, so that a day's portions are what the mill has ground.
void TCemMillDemo::Grind() {
    constexpr double ticksInHour = 360000;
    portion.reset();
    if (!portionTimer.Running()) {
        interval = InitRefTime;
        if (Working) portionTimer.Start();
        return;
    }
    quint32 ground = portionTimer.Elapsed();
    if (Working) {
        if (ground <= interval) return;
        const quint32 over = interval ? ground % interval : 0;
        portionTimer.StartAt(qint32(over));
        ground -= over;
        interval = InitRefTime;
    } else {
        portionTimer.Stop();
    }
    portion = Narrow<float>(double(Productivity) * ground / ticksInHour * (100.0 - DustBurden) / 100);
    ++portionNumber;
}

// ── What the operator chooses ───────────────────────────────────────────────────────────────────────────────────────

// A mill that already runs without a silo, as after a restart, need not be stopped to get one.
bool TCemMillDemo::KeepsItsSilo() const {
    return Working && SiloIndex != 0;
}

void TCemMillDemo::ChooseSiloFromMenu() {
    if (KeepsItsSilo()) {
        SiloMenu->Chs = siloLine;
        return FieldChangeHook(siloOnlyAtRest);
    }
    siloLine = SiloMenu->Chs;
    const TFB* silo = MenuRow(SiloMenu, siloLine);
    SiloIndex = silo->GlobalId();
    SiloName = silo->Name();
}

void TCemMillDemo::ChooseSiloByCommand() {
    const std::optional<size_t> index = std::exchange(commandedSilo, std::nullopt);
    if (!index || *index >= silos.size()) return;
    if (KeepsItsSilo()) {
        // What was refused must not come into force at the next start.
        SetSiloCmd = quint16(std::ranges::find(silos, SiloIndex, &TSiloChoice::Id) - silos.begin());
        return FieldChangeHook(siloOnlyAtRest);
    }
    SiloIndex = silos[*index].Id;
    SiloName = silos[*index].Name;
    if (!HasTable(SiloMenu)) return;
    // The menu shows the choice too, and keeps it over a restart.
    const std::vector<TFB*>& rows = SiloMenu->Table->Rows();
    const auto row = std::ranges::find(rows, SiloIndex, &TFB::GlobalId);
    SiloMenu->Chs = siloLine = row == rows.end() ? 0 : quint16(row - rows.begin() + 1);
}

void TCemMillDemo::ChooseGrade() {
    if (Working) {
        MarksMenu->Chs = gradeLine;
        return FieldChangeHook(gradeOnlyAtRest);
    }
    gradeLine = MarksMenu->Chs;
}

// ── Events ──────────────────────────────────────────────────────────────────────────────────────────────────────────

void TCemMillDemo::TakeInputs(TAnalysisKind kind) {
    const TIndicator& indicator = Indicators[kind];
    if (TakeEdited(indicator.Input)) Queue(TMillEvent::analysisEntered, kind, indicator.Input->EdVal);
    if (TakeEdited(indicator.RollBackButton)) Queue(TMillEvent::rollBack, kind);
    if (TakeEdited(indicator.MergeButton)) Queue(TMillEvent::merge, kind);
}

void TCemMillDemo::FixPortion(TAnalysisKind kind) {
    TIndicator& indicator = Indicators[kind];
    if (!indicator.FixationDue.Or(false) || indicator.Portion <= LeastPortion || NoSiloWhenWrkng) return;
    indicator.Fixed = indicator.Portion;
    Queue(TMillEvent::portionFixed, kind, indicator.Portion);
}

// Without a complex nobody would ever empty the queue.
void TCemMillDemo::Queue(TMillEvent::TWhat what, TAnalysisKind kind, float value) {
    if (Complex()) events.push_back({what, SiloIndex, kind, value});
}

std::optional<TMillEvent> TCemMillDemo::TakeEvent() {
    if (events.empty()) return {};
    const TMillEvent oldest = events.front();
    events.pop_front();
    return oldest;
}
