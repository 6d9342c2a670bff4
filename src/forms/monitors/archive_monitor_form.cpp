#include "forms/monitors/archive_monitor_form.h"

#include "grid/pages/action_module.h"

TArchMonitorForm::TArchMonitorForm(TPlantAccessPtr access, TFBFormMon& monitor)
    : TGridMonitorForm(std::move(access), monitor), history(dynamic_cast<TFBArchMon&>(monitor).History()) {
    TColumnData& time = Grid->AddColumn(cdtDateTime, u"Time"_s, u"Время"_s, 110);
    time.DateFormat = u"hh:nn:ss.zzz"_s;
    time.Options |= coInitialSort;
    time.OnGetCellData = [this](int item) {
        constexpr double ticksADay = 24 * 360'000;
        const auto locked = Access->Lock();
        return item < int(history.size()) ? TCellData(history[size_t(item)].Time / ticksADay) : TCellData();
    };
    // The standard text of the moment 0 is empty.
    time.OnDataToString = [&time](const TCellData& cell, const TLocale& locale) {
        return cell.IsNull() ? QString() : FormatDateTime(time.DateFormat, cell.Float(), locale);
    };
    AddValueMenuItems(*Menu, *Grid, [this](int) { return FieldOfColumn(Grid->CurrentColumnIndex()); });
    Menu->addSeparator();
    AddCopyItems(*Menu, *Helper);
    Take({TMonitorNews::mnList});
    Helper->LoadGridSettings();
}

// Any changed reference of the project binds the monitor anew; that must not cost the reader his place.
void TArchMonitorForm::Take(const TMonitorNews& news) {
    const auto locked = Access->Lock();
    if (shownRefs != Monitor.Refs) BuildColumns();
    if (const int added = int(history.size()) - Grid->ItemCount(); added > 0)
        Grid->AddItems(added);
    else if (added < 0)
        Grid->SetItemCount(int(history.size()));
    if (news.Kind == TMonitorNews::mnList) Grid->viewport()->update();
}

void TArchMonitorForm::BuildColumns() {
    shownRefs = Monitor.Refs;
    Grid->SetItemCount(0);
    if (Grid->Items.ColumnCount() > 1) Grid->Items.RemoveColumns(1);
    for (int n = 1; n <= Monitor.RefCount(); ++n) {
        const QString name = RefToCell(Monitor.Device(), Monitor.RefAt(n), &Monitor).Text();
        TColumnData& column = Grid->AddColumn(cdtOwner, name, name, 130);
        column.Options |= coDisableSort | coTextSearch | coRightCaption;
        column.CaptionHint = GetFieldHint(FieldOfColumn(n));
        column.OnGetCellData = [this, n](int item) { return ValueCell(item, n); };
        SetValueTexts(column);
    }
}

TFieldPlace TArchMonitorForm::FieldOfColumn(int n) const {
    const auto locked = Access->Lock();
    return FieldPlaceOf(*Monitor.Device(), Monitor.RefAt(n));
}

TCellData TArchMonitorForm::ValueCell(int item, int n) const {
    const auto locked = Access->Lock();
    const TFieldValue* value = item < int(history.size()) ? history[size_t(item)].Find(n) : nullptr;
    TFieldPlace field = FieldOfColumn(n);
    if (!value || !field.FB || field.FB->FieldStorageKind(field.No) != value->Kind) return {};
    if (value->Kind == fdtFB)
        return {Monitor.Device()->RefToText(value->Raw ? TFBAddr(TFBAddr::Global, int(value->Raw)) : TFBAddr()),
                cdtString};
    field.Past = value;
    return FieldValueToCell(field);
}
