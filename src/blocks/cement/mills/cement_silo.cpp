#include "blocks/cement/mills/cement_silo.h"

#include <algorithm>

#include "base/arithmetic.h"
#include "base/format.h"
#include "blocks/analog/analog_base.h"
#include "blocks/cement/element_field.h"
#include "blocks/cement/id_field.h"
#include "blocks/cement/mills/cement_complex.h"
#include "blocks/cement/mills/cement_mill.h"
#include "blocks/cement/mills/grade.h"
#include "blocks/cement/operator_inputs.h"

namespace {

template <TAnalysisKind Kind>
constexpr auto MeanField = ElementField<&TCemSiloDemo::Indicators, Kind, &TCemSiloDemo::TIndicator::Mean>;

template <TAnalysisKind Kind>
TRefRow FinalAnalysisRef(const QString& name, const QString& caption) {
    return ElementRef<&TCemSiloDemo::Indicators, Kind, &TCemSiloDemo::TIndicator::Input>(rkFB, name, caption,
                                                                                         acOptional)
        .Target(kyRealInput);
}

}  // namespace

TTypeDesc TCemSiloDemo::Describe() {
    return {
        kyCemSilo,
        fbNoFlags,
        {F<&TCemSiloDemo::Hmin>(u"Hmin"_s, u"Минимально допустимая пустота"_s, dtTuning),
         F<&TCemSiloDemo::HSilo>(u"HSilo"_s, u"Полная высота силоса"_s, dtTuning),
         F<&TCemSiloDemo::Ltube>(u"Ltube"_s, u"Уровень начала цилиндрической части силоса"_s, dtStatus),
         F<&TCemSiloDemo::DCell>(u"DCell"_s, u"Диаметр цилиндрической  части(метры)"_s, dtTuning),
         F<&TCemSiloDemo::DCon>(u"DCon"_s, u"Диаметр основания конической части(метры)"_s, dtTuning),
         F<&TCemSiloDemo::HCon>(u"HCon"_s, u"Высота конической части(метры)"_s, dtTuning),
         F<&TCemSiloDemo::VCon>(u"VCon"_s, u"Объем конической части(М3)"_s, dtStatus),
         F<&TCemSiloDemo::LCalc>(u"LCalc"_s, u"Рассчетнная пустота"_s, dtSavedStatus),
         F<&TCemSiloDemo::LCur>(u"LCur"_s, u"Текущее верифицированное значение пустоты"_s, dtSavedStatus),
         F<&TCemSiloDemo::Hman>(u"Hman"_s, u"Последний ручной замер пустоты"_s, dtTuning),
         F<&TCemSiloDemo::CfLvl>(u"CfLvl"_s, u"Коэффициент доверия уровнемеру"_s, dtTuning),
         F<&TCemSiloDemo::SiloCommand>(u"SiloCommand"_s, u"Поле команд силоса"_s, dtCommand),
         F<&TCemSiloDemo::Dens>(u"Dens"_s, u"Плотность цемента в силосе(Тонн\\м3)"_s, dtStatus),
         F<&TCemSiloDemo::Party>(u"Party"_s, u"Номер партии"_s, dtTuning),
         F<&TCemSiloDemo::Wnet>(u"Wnet"_s, u"Наработанная масса материала(Тонны)"_s, dtStatus),
         F<&TCemSiloDemo::WNetThrHld>(u"WNetThrHld"_s, u"{Порог массы установки марки}"_s, dtTuning),
         F<&TCemSiloDemo::MarkInpLock>(u"MarkInpLock"_s, u"Признак блокировки ввода марки"_s, dtStatus),
         MeanField<akFineness>(u"R8"_s, u"Средневзвешенный показатель качества (R8)"_s, dtSavedStatus),
         F<&TCemSiloDemo::R2>(u"R2"_s, u"Средневзвешенный показатель качества (R2)"_s, dtTuning),
         MeanField<akAdditives>(u"ADD"_s, u"Средневзвешенный показатель качества (Добавки)"_s, dtSavedStatus),
         MeanField<akGypsum>(u"SO3"_s, u"Средневзвешенный показатель качества (SO3)"_s, dtSavedStatus),
         F<&TCemSiloDemo::Slag>(u"Slag"_s, u"Средневзвешенный показатель качества (Slag)"_s, dtTuning),
         F<&TCemSiloDemo::FaBtnLock>(u"FaBtnLock"_s, u"Признак блокировки кнопки окончательного анализа"_s, dtStatus),
         GlobalIdField<&TCemSiloDemo::SiloIdentifier>(u"Идентификатор цемсилоса,куда производиться замол"_s,
                                                      u"SiloIdentifier"_s),
         F<&TCemSiloDemo::Passing>(u"Passing"_s, u"Силос работает на проход"_s, dtStatus),
         F<&TCemSiloDemo::Load>(u"Load"_s, u"Признак загрузки силоса"_s, dtStatus),
         F<&TCemSiloDemo::UnLoad>(u"UnLoad"_s, u"Признак разгрузки силоса"_s, dtStatus),
         F<&TCemSiloDemo::OutSpeed>(u"OutSpeed"_s, u"Среднечасовая скорость истечения материала(Тонн\\час)"_s,
                                    dtTuning),
         F<&TCemSiloDemo::RESERV1>(u"RESERV1"_s, u"RESERV1"_s, dtStatus),
         F<&TCemSiloDemo::AirOn>(u"AirOn"_s, u"Аспирация"_s, dtStatus),
         F<&TCemSiloDemo::Repair>(u"Repair"_s, u"Ремонт"_s, dtStatus),
         F<&TCemSiloDemo::SiloName>(u"SiloName"_s, u"Наименование"_s, dtTuning),
         F<&TCemSiloDemo::LHH>(u"LHH"_s, u"Переполнение"_s, dtAlarm),
         F<&TCemSiloDemo::LDH>(u"LDH"_s, u"Расхождение уровней"_s, dtAlarm),
         F<&TCemSiloDemo::MarkName>(u"MarkName"_s, u"Название марки"_s, dtStatus)},
        {R<&TCemSiloDemo::AirOnRef>(rkBool, u"AirOnRef"_s, u"Признак включения аспирации"_s, acOptional),
         R<&TCemSiloDemo::MarksMenu>(rkFB, u"MarksMenu"_s, u"Меню выбора марок"_s, acOptional),
         R<&TCemSiloDemo::HI>(rkFB, u"HI"_s, u"Показания уровнемера"_s, acOptional).Target(grAnalogPoints),
         R<&TCemSiloDemo::LoadRef>(rkBool, u"LoadRef"_s, u"Признак загрузки силоса"_s, acOptional),
         R<&TCemSiloDemo::UnloadRef>(rkBool, u"UnloadRef"_s, u"Признак выгрузки силоса"_s, acOptional),
         R<&TCemSiloDemo::LevInp>(rkFB, u"LevInp"_s, u"Элемент ввода пустоты"_s, acOptional).Target(kyRealInput),
         FinalAnalysisRef<akFineness>(u"R08Inp"_s, u"Элемент ввода анализа тонкости"_s),
         FinalAnalysisRef<akGypsum>(u"SO3Inp"_s, u"Элемент ввода анализа гипса"_s),
         FinalAnalysisRef<akAdditives>(u"AddInp"_s, u"Элемент ввода анализа добавок"_s),
         R<&TCemSiloDemo::FixBTN>(rkFB, u"FixBTN"_s, u"Кнопка подтверждения ввода анализов"_s, acOptional)
             .Target(kyButtonInput),
         Ref(rkFB, u"DozesHist"_s, u"История поступления доз"_s, acOptional).Target(kyDosesHistory)}};
}

std::span<const TTableColumn> TCemSiloDemo::GetTableRef() const {
    const auto column = [](const QString& field, const QString& unit, const QString& caption = {}) {
        constexpr quint32 white = 0xFFFFFF;
        return TTableColumn{quint8(StaticInfo().FieldNamed(field)), caption.isEmpty() ? field : caption, unit, white};
    };
    static const TTableColumn columns[] = {column(u"MarkName"_s, {}), column(u"LCur"_s, u"м"_s),
                                           column(u"Wnet"_s, u"%"_s), column(u"R8"_s, u"%"_s),
                                           column(u"SO3"_s, u"%"_s),  column(u"ADD"_s, u"%"_s, u"Add"_s)};
    return columns;
}

std::optional<TMsgInfo> TCemSiloDemo::MessageInfo(int n) const {
    if (n != mustBeEmptied) return {};
    return TMsgInfo{4, Format(u"Для установки марки силос %s должен быть опорожнен",
                              Comment.trimmed().isEmpty() ? Name() : Comment)};
}

void TCemSiloDemo::ExecCommand(int n) {
    if (IsField<&TCemSiloDemo::SiloCommand>(n) && (SiloCommand & 1)) SetKept<&TCemSiloDemo::Repair>(!Repair);
}

TCemComplexDemo* TCemSiloDemo::Complex() const {
    return dynamic_cast<TCemComplexDemo*>(Aggregate());
}

float TCemSiloDemo::LevelByVolume(double volume) const {
    return Narrow<float>(shape.LevelByVolume(volume));
}

// ── The start ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TCemSiloDemo::Start() {
    for (const int n :
         {FieldNo<&TCemSiloDemo::Hmin>(), FieldNo<&TCemSiloDemo::LCalc>(), FieldNo<&TCemSiloDemo::SiloName>()})
        States[size_t(n - 1)].Transfer = true;  // whatever the project says
    DeriveShape();
}

void TCemSiloDemo::DeriveShape() {
    Ltube = Narrow<float>(double(HSilo) - HCon);
    shape = {
        .Height = HSilo, .CylinderHeight = Ltube, .Diameter = DCell, .OutletDiameter = DCon, .LeastDiameter = 1e-6};
    VCon = Narrow<float>(shape.ConeVolume());
    if (!LevInp) return;
    LevInp->XBmin = LevInp->XBL = 0;
    LevInp->XBmax = LevInp->XBH = HSilo;
}

// The level and the qualities have outlived the restart; the store begins from them.
void TCemSiloDemo::SetUp() {
    DeriveShape();
    if (HasTable(MarksMenu)) SelectGrade(MarksMenu->Chs);
    Dens = GradeDensity();
    Wnet = Narrow<float>(std::max(Volume(), 0.0) * Dens);
    TCemComplexDemo* complex = Complex();
    if (!complex) return;
    complex->Store.SetTotalMass(GlobalId(), Wnet);
    for (const TAnalysisKind kind : AnalysisKinds) complex->Store.SetValue(GlobalId(), kind, Indicators[kind].Mean);
}

// ── The cycle ───────────────────────────────────────────────────────────────────────────────────────────────────────

void TCemSiloDemo::Serve() {
    constexpr double secondsInHour = 3600;
    if (!std::exchange(Ok, true)) return SetUp();
    AirOn = AirOnRef.Or(false);
    Load = LoadRef.Or(false);
    UnLoad = UnloadRef.Or(false);
    const bool measured = TakeMeasuredLevel();
    TakeFinalAnalyses();
    MarkInpLock = Wnet > WNetThrHld;
    TakeGrade();
    Dens = GradeDensity();

    const std::optional<double> arrived = ArrivedMass();
    const double left = SecondFlag() && UnLoad ? OutSpeed / secondsInHour : 0;
    if (measured || arrived || SecondFlag()) MoveLevel(arrived.value_or(0), left);
    LCur = LCalc;
    LHH = LCur < Hmin;
    LDH = MeterDisagrees();
    Passing = Load && UnLoad;
    if (const TCemComplexDemo* complex = SecondFlag() ? Complex() : nullptr)
        for (const TAnalysisKind kind : AnalysisKinds) Indicators[kind].Mean = complex->Store.Value(GlobalId(), kind);
}

// The meter only checks the computed level, and only while it measures anything.
bool TCemSiloDemo::MeterDisagrees() const {
    constexpr float mostDifference = 1;  // m
    return HI && HI->Ok && !HI->XALINT && std::abs(HI->XI - LCalc) > mostDifference;
}

bool TCemSiloDemo::TakeMeasuredLevel() {
    const bool measured = TakeEdited(LevInp);
    if (measured) {
        SetVolume(Narrow<double>(VolumeAt(LevInp->EdVal)));
        LCur = LCalc;
    }
    // An entry that its input has yet to announce must not be overwritten.
    if (LevInp && SecondFlag() && !LevInp->InputPending()) LevInp->EdVal = LCur;
    return measured;
}

// The analyses of the whole silo replace the means, and only all three together.
void TCemSiloDemo::TakeFinalAnalyses() {
    for (TIndicator& indicator : Indicators)
        if (TakeEdited(indicator.Input)) indicator.Entered = Narrow<float>(indicator.Input->EdVal);
    FaBtnLock = std::ranges::any_of(Indicators, [](const TIndicator& indicator) { return !indicator.Entered; });
    if (!TakeEdited(FixBTN) || FaBtnLock) return;

    for (const TAnalysisKind kind : AnalysisKinds) {
        TIndicator& indicator = Indicators[kind];
        const float value = *std::exchange(indicator.Entered, std::nullopt);
        if (TCemComplexDemo* complex = Complex()) {
            complex->Store.SetValue(GlobalId(), kind, value);
            indicator.Mean = value;
        }
        // Not by SetFieldValue: the input would take that for a new entry, and a second press would book zeros.
        if (indicator.Input) indicator.Input->EdVal = 0;
    }
}

void TCemSiloDemo::TakeGrade() {
    if (!MarksMenu) {
        gradeLine = 0;
        MarkName.clear();
    }
    if (!HasTable(MarksMenu) || !TakeEdited(MarksMenu) || MarksMenu->Chs == gradeLine) return;
    if (!MarkInpLock) return SelectGrade(MarksMenu->Chs);
    MarksMenu->Chs = gradeLine;
    FieldChangeHook(mustBeEmptied);
}

void TCemSiloDemo::SelectGrade(quint16 line) {
    const auto* grade = dynamic_cast<const TCementMark*>(MenuRow(MarksMenu, line));
    gradeLine = grade ? line : 0;
    MarkName = grade ? grade->Comment : u"Не назначена"_s;
}

float TCemSiloDemo::GradeDensity() const {
    const auto* grade = dynamic_cast<const TCementMark*>(MenuRow(MarksMenu, gradeLine));
    return grade ? grade->Dens : 0;
}

// The portions that mills have finished for this silo in this cycle. The last one comes when the mill has stopped, and
// the signal of the loading may have gone with it two cycles ago.
std::optional<double> TCemSiloDemo::ArrivedMass() {
    constexpr int lastPortionComes = 2;
    cyclesSinceLoad = Load ? 0 : std::min(cyclesSinceLoad + 1, lastPortionComes + 1);
    const TCemComplexDemo* complex = Complex();
    if (!complex) return {};
    std::optional<double> mass;
    for (const TCemMillDemo* mill : complex->Mills()) {
        // A mill that is not served in every cycle shows the same portion for longer.
        const quint32 number = mill->PortionNumber();
        const bool isNew = std::exchange(seenPortions[mill->GlobalId()], number) != number;
        if (isNew && cyclesSinceLoad <= lastPortionComes && mill->SiloIndex == GlobalId())
            mass = mass.value_or(0) + mill->PortionMass();
    }
    return mass;
}

// The level alone would forget a little of each small change.
double TCemSiloDemo::Volume() {
    if (std::exchange(levelOfVolume, LCalc) != LCalc) volume = VolumeAt(LCalc);
    return volume;
}

void TCemSiloDemo::SetVolume(double now) {
    volume = now;
    levelOfVolume = LCalc = LevelByVolume(now);
}

// Without a grade there is no density, and a mass moves nothing. What arrives counts for the means when it is analysed;
// whatever else changes the mass leaves them as they are, but changes their weight.
void TCemSiloDemo::MoveLevel(double arrived, double left) {
    const double before = Wnet;
    const double now = std::max(Volume() + (Dens > 0 ? (arrived - left) / Dens : 0), 0.0);
    Wnet = Narrow<float>(now * Dens);
    SetVolume(Narrow<double>(now));
    if (TCemComplexDemo* complex = Complex())
        complex->Store.ChangeMass(GlobalId(), before + (Dens > 0 ? arrived : 0), Wnet);
}
