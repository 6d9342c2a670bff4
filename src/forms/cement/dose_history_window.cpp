#include "forms/cement/dose_history_window.h"

#include "base/ticks.h"

TFbHistPropsProps::TFbHistPropsProps(TPlantAccessPtr access, TFB& fb)
    : TListWindow(std::move(access), fb, std::tuple_size_v<TDozesHist>, 100),
      history(dynamic_cast<TDosesHistory&>(fb)) {
    AddColumn(cdtString, u"DateTime"_s, u"Время"_s, 166, [this](int item) { return TCellData(Dose(item).Time); });
    AddNumberColumn(u"MassValue"_s, u"Масса"_s, &TMassHistData::Mass, history.MassFormat);
    AddNumberColumn(u"ColumnPercent"_s, u"Процент"_s, &TMassHistData::Percent, history.PercentFormat);
    Grid->SetItemCount(int(history.History.size()));

    AddButton(u"Добавить"_s, [this] { history.AddDose(CachedNow(), 1, 1); });
    AddButton(u"Очистить"_s, [this] { history.Clear(); });
    AddButton(u"Удалить последнюю"_s, [this] { history.DeleteDose(); });
    Footer->setHidden(Access->Level() != smEditor);
}

void TFbHistPropsProps::Refresh() {
    const int level = Access->Level();
    Footer->setHidden(level != smEditor);
    RepaintIfChanged(level >= smSimulate ? history.ChangeCount() : -1);
}

TMassHistData TFbHistPropsProps::Dose(int item) const {
    return Access->Level() >= smSimulate ? history.History.at(size_t(item)) : TMassHistData();
}

void TFbHistPropsProps::AddNumberColumn(const QString& ident, const QString& caption, float TMassHistData::*number,
                                        const QString& pattern) {
    TColumnData& column = AddColumn(cdtDouble, ident, caption, 112, [this, number](int item) {
        const double value = Dose(item).*number;
        return value != 0 ? TCellData(value) : TCellData();
    });
    SetCellPattern(column, [this, &pattern] {
        const auto locked = Access->Lock();
        return pattern;
    });
}
