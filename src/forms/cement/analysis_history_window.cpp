#include "forms/cement/analysis_history_window.h"

#include <QRandomGenerator>

#include "base/ticks.h"

namespace {

constexpr double largestTrialPortion = 100;

template <auto MakeCache>
TFbCache CacheUnderLock(const TFbAnalysManager& manager) {
    const TProjectDataLock locked(*manager.Project());
    return (manager.*MakeCache)();
}

TCellData NameInCache(const TFbCache& cache, quint16 number) {
    const TFB* fb = number != 0 ? cache.ByNumber(number) : nullptr;
    return fb ? TCellData(fb->Name()) : TCellData();
}

QString AnalysisPercentText(const TCellData& cell, const TLocale& locale) {
    const double percent = cell.Float();
    if (percent == TAnalysRec::NotEntered) return u"<Не введено>"_s;
    if (percent == TAnalysRec::Cancelled) return u"<Отменено>"_s;
    return percent == TAnalysRec::NothingToShow ? u" "_s : FormatFloat(u"0.##", percent, locale);
}

}  // namespace

TAnalysProps::TAnalysProps(TPlantAccessPtr access, TFB& fb)
    : TListWindow(std::move(access), fb, 18, 300),
      manager(dynamic_cast<TFbAnalysManager&>(fb)),
      mills(CacheUnderLock<&TFbAnalysManager::MillCache>(manager)),
      silos(CacheUnderLock<&TFbAnalysManager::SiloCache>(manager)) {
    setMinimumSize(SmallestLongList);
    AddColumns();
    Grid->SetItemCount(int(manager.Analyses.size()));
    AddButton(u"Добавить"_s, [this] { AddTrialAnalysis(); });
    AddButton(u"Очистить"_s, [this] { manager.Clear(); });
}

void TAnalysProps::AddColumns() {
    TColumnData& state = AddColumn(cdtEnum, u"AnalysKind"_s, u"Статус анализа"_s, 130,
                                   [this](int item) { return TCellData(int(Record(item).State)); });
    state.EnumValues = {AnalysisStateNames.Texts.begin(), AnalysisStateNames.Texts.end()};
    ColourByState(state, Qt::darkGray, Qt::darkGreen);
    AddColumn(cdtString, u"Mill"_s, u"Мельница"_s, 99,
              [this](int item) { return NameInCache(mills, Record(item).Mill()); });
    AddColumn(cdtString, u"Silo"_s, u"Силос"_s, 99,
              [this](int item) { return NameInCache(silos, Record(item).Silo()); });
    AddColumn(cdtDateTime, u"Time"_s, u"Время"_s, 110, [this](int item) {
        const TDateTime time = Record(item).Time();
        return time != 0 ? TCellData(time) : TCellData();
    }).DateFormat = u"dd.mm.yy hh:nn"_s;
    AddColumn(cdtEnum, u"AnalysType"_s, u"Анализ"_s, 105, [this](int item) {
        return TCellData(int(Record(item).Type));
    }).EnumValues = {AnalysisTypeNames.Texts.begin(), AnalysisTypeNames.Texts.end()};

    TColumnData& portion = AddColumn(cdtDouble, u"Portion"_s, u"Порция"_s, 70, [this](int item) {
        const double mass = Record(item).Mass;
        return mass != TAnalysRec::NoMass ? TCellData(mass) : TCellData();
    });
    SetCellPattern(portion, [] { return u"0.##"_s; });
    TColumnData& percent = AddColumn(cdtDouble, u"Percent"_s, u"%"_s, 110,
                                     [this](int item) { return TCellData(double(Record(item).Percent)); });
    percent.OnDataToString = AnalysisPercentText;
    ColourByState(percent, Qt::darkGreen, Grid->palette().color(QPalette::Text));
}

void TAnalysProps::ColourByState(TColumnData& column, const QColor& fresh, const QColor& confirmed) {
    column.OnGetCellAttr = [this, fresh, confirmed](int item, TDrawState drawn, TCellLook& look) {
        if (drawn.Selected) return;
        const auto locked = Access->Lock();
        switch (Record(item).State) {
            case TAnalysRec::fresh: look.Text = fresh; break;
            case TAnalysRec::confirmed: look.Text = confirmed; break;
            case TAnalysRec::cancelled: look.Text = Qt::red; break;
            case TAnalysRec::unused: break;
        }
    };
}

void TAnalysProps::AddTrialAnalysis() {
    const TFB *mill = mills.FirstFB(), *silo = silos.FirstFB();
    if (!mill || !silo) throw EError(u"Для анализа нужны цементная мельница и цементный силос."_s);
    manager.AddAnalysis(mill->GlobalId(), silo->GlobalId(), CachedNow(),
                        float(QRandomGenerator::global()->bounded(largestTrialPortion)));
}
