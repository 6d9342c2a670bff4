#include "grid/pages/page_helper.h"

#include <QDir>

#include "base/ask.h"
#include "base/disk_file.h"
#include "base/folders.h"
#include "base/format.h"
#include "grid/dialogs/dialogs.h"
#include "grid/pages/action_module.h"
#include "widgets/screen_locale.h"

namespace {

const QStringList markFiles{u"Файлы маркировки (*.mrk)"_s, u"Все файлы (*.*)"_s},
    filterFiles{u"Условия фильтрации (*.flt)"_s, u"Все файлы (*.*)"_s};

}  // namespace

TPageHelper::TPageHelper(QWidget* form, TTabListGrid* grid) : TActionHelper(form), Grid(grid) {
    if (!grid->Items.OnGetHistoryIni)
        grid->Items.OnGetHistoryIni = [this](const TColumnData& column,
                                             const QString& section) -> std::optional<TSettings> {
            const auto kept = TActionModule::Get().History;
            if (!IniStorage || kept == TActionModule::hsNone) return std::nullopt;
            return IniStorage->Sub(GetSettingsSection()).Sub(section + u'\\' + column.Ident);
        };
    TActionModule& module = TActionModule::Get();
    module.GridFontHolder.AddClient(grid, [grid, self = QPointer(this)](const QFont&) {
        grid->scrollTo(grid->currentIndex());
        if (self && self->OnApplyFont) self->OnApplyFont();
    });
    // The shared menus serve where the window has set none of its own.
    if (!grid->PopupMenu) grid->PopupMenu = &module.MainGridPopup;
    if (!grid->PopupMenuAux) grid->PopupMenuAux = &module.AuxGridPopup;
    if (!grid->PopupMenuMark) grid->PopupMenuMark = &module.MarkGridPopup;
    if (module.Bound() == this) module.Bind(this);  // a module made just now met this helper without its list
}

// ── As a page ───────────────────────────────────────────────────────────────────────────────────────────────────────

TTopPos TPageHelper::GetTopPos() const {
    TTopPos top{&typeid(*Form)};
    if (OnGetTopPos)
        OnGetTopPos(top);
    else
        top.Place = Grid->SavePosition();
    return top;
}

void TPageHelper::SetTopPos(const TTopPos& top) {
    if (OnSetTopPos)
        OnSetTopPos(top);
    else if (KeepTopPos && top.FormKind && *top.FormKind == typeid(*Form))
        Grid->RestorePosition(top.Place);
    TActionModule::Get().Update();
}

void TPageHelper::Invalidate(int kind) {
    bool needRefreshVisible = true;
    if (OnInvalidate) OnInvalidate(kind, needRefreshVisible);
    if (needRefreshVisible) RefreshVisible();
}

void TPageHelper::RefreshVisible() {
    Grid->RefreshVisible();
    TActionModule::Get().Update();
}

void TPageHelper::SetCommonData(int value) {
    if (std::exchange(Grid->Items.CommonData, value) != value && OnCommonDataChanged) OnCommonDataChanged();
}

// ── Settings ────────────────────────────────────────────────────────────────────────────────────────────────────────

QString TPageHelper::GetSettingsSection() const {
    return TActionModule::Get().History == TActionModule::hsShared ? QString() : OwnSection();
}

QString TPageHelper::OwnSection() const {
    if (!IniSection.isEmpty()) return IniSection;
    const QString name = QString::fromLatin1(Form->metaObject()->className());
    return name.startsWith(u'T') ? name.mid(1) : name;
}

void TPageHelper::LoadGridSettings() {
    if (!IniStorage) return;
    const TSettings store = Store();
    Grid->LoadSettings(store, TActionModule::Get().GridSettings);
    if (Grid->Items.RowCount() > 0) Grid->GotoCell(0, Grid->currentIndex().column());
    if (OnLoadSettings) OnLoadSettings(store);
}

void TPageHelper::SaveGridSettings() {
    Assert(IniStorage.has_value(), u"a window that keeps settings needs a store"_s);
    TSettings store = Store();
    Grid->SaveSettings(store, TActionModule::Get().GridSettings);
    if (OnSaveSettings) OnSaveSettings(store);
    store.Save();
}

void TPageHelper::ResetGridSettings() {
    Assert(IniStorage.has_value(), u"a window that keeps settings needs a store"_s);
    TSettings store = Store();
    store.Erase();
    if (OnLoadSettings) OnLoadSettings(store);
    store.Save();
}

// ── Mark and filter files ───────────────────────────────────────────────────────────────────────────────────────────

QString TPageHelper::MarkFolder() const {
    QString folder = MarkSaveSubdir;
    if (OnGetMarkSaveSubdir) OnGetMarkSaveSubdir(folder);
    if (folder.isEmpty()) return {};
    const QString base = TActionModule::Get().MarkBaseFolder;
    folder = ResolvePath(folder, base.isEmpty() ? DataFolders().value(0, SettingsFolder()) : base);
    return QDir().mkpath(folder) ? folder : QString();
}

void TPageHelper::LoadMarks(QString fileName) {
    if (fileName.isEmpty())
        fileName = AskToOpen(Form, u"Прочитать список маркированных"_s, MarkFolder(), markFiles).Name;
    if (fileName.isEmpty()) return;
    Grid->LoadMarksFromFile(fileName);
    const auto then = TActionModule::Get().MarkLoad;
    if (then != TActionModule::mlNothing) Grid->ShowMarkedItems(then == TActionModule::mlShow);
}

void TPageHelper::SaveMarks() {
    const QString name = AskToSave(Form, u"Сохранить список маркированных"_s, MarkFolder(), markFiles).Name;
    if (!name.isEmpty()) Grid->SaveMarksToFile(name);
}

void TPageHelper::LoadFilters(QString fileName) {
    if (fileName.isEmpty())
        fileName = AskToOpen(Form, u"Загрузить условия фильтрации"_s, MarkFolder(), filterFiles).Name;
    if (fileName.isEmpty()) return;
    ReadWholeFile(fileName);  // tells why a file cannot be read, which as settings would just seem empty
    const TSettings file = IniFile(fileName, GetSettingsSection());
    if (!HasFilterSettings(Grid->Items, file))
        throw EGridError(Format(u"В файле %s нет условий фильтрации для этой таблицы", fileName));
    Grid->LoadSettings(file, gsFilters);
}

void TPageHelper::SaveFilters() {
    const QString name = AskToSave(Form, u"Сохранить условия фильтрации"_s, MarkFolder(), filterFiles).Name;
    if (name.isEmpty()) return;
    TSettings file = IniFile(name, GetSettingsSection(), ScreenLocale.Decimal);
    Grid->SaveSettings(file, gsFilters);
    file.Save();
}

// ── What a command means ────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TGridData> TPageHelper::GetSelectedItems() const {
    const int item = Grid->GetCurrentItem();
    if (item < 0) return {};
    return {Grid->Items.GetItemObj(item, Grid->CurrentColumnIndex(), Grid->Items.SubRowOfRow(Grid->CurrentRow()))};
}

std::optional<std::vector<TGridData>> TPageHelper::GetMarkedItems() const {
    std::vector<TGridData> objects;
    if (OnQueryMarkList) {
        OnQueryMarkList(objects);
        return objects;
    }
    if (Grid->Items.Marks.Count() == 0) return GetSelectedItems();
    if (!Grid->IsCurrentInMarks()) {
        const TAnswer answer = Ask(akConfirm,
                                   u"Текущая ячейка не маркирована. Выполнить операцию\n"
                                   u"для маркированных ячеек или для текущей?"_s,
                                   anForMarked | anCancel | (Grid->GetCurrentItem() >= 0 ? anForCurrent : 0));
        if (answer == anForCurrent) return GetSelectedItems();
        if (answer != anForMarked) return std::nullopt;
    }
    for (const TMark& mark : Grid->Items.Marks) objects.push_back(Grid->Items.GetMarkObj(mark));
    return objects;
}
