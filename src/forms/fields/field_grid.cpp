#include "forms/fields/field_grid.h"

#include <QBoxLayout>

#include "base/ask.h"
#include "base/format.h"
#include "engine/field_vector.h"
#include "engine/naming.h"
#include "forms/fields/edit_rules.h"
#include "grid/pages/action_module.h"
#include "grid/pages/page_helper.h"
#include "widgets/popup_menu.h"

namespace {

QStringList TextsOf(std::span<const char16_t* const> names) {
    QStringList texts;
    for (const char16_t* name : names) texts << QString::fromUtf16(name);
    return texts;
}

quint8& FlagByte(TFieldState& state, int flag) {
    quint8* const bytes[] = {&state.Archive.Byte, &state.Transfer.Byte, &state.Level};
    return *bytes[flag];
}

}  // namespace

TFBGridForm::TFBGridForm(TPlantAccess& access, TFB& fb, TFBDraft* draft)
    : Grid(new TTabListGrid(this)), access(access), fb(fb), draft(draft), helper(new TPageHelper(this, Grid)) {
    (new QVBoxLayout(this))->setContentsMargins({});
    layout()->addWidget(Grid);
    setFocusProxy(Grid);
    helper->IniStorage = UserSettings(u"Software\\Velkor\\QX");
    Grid->SetOptions(goEditing | goMarking | goMarkColumn | goEditDblClick);
    Grid->Items.OnFilterRecord = [this](int item) {
        const auto locked = this->access.Lock();
        return !filterMask || (DataTypeProperties[this->fb.FieldDataType(item + 1)] & filterMask);
    };
    AddColumns();
    AddMenu();
    Refresh();
}

// Most forms are closed as they were opened; those write nothing.
TFBGridForm::~TFBGridForm() {
    if (loadedLayout && *loadedLayout != Layout()) Guarded([this] { helper->SaveGridSettings(); });
}

// Widths are stored by position, and each kind of page and each role shows other columns.
void TFBGridForm::LoadLayout(const QString& kind) {
    helper->IniSection = Format(u"QXFBGrid\\%s.%d", kind, int(access.Role()));
    helper->LoadGridSettings();
    loadedLayout = Layout();
}

std::vector<int> TFBGridForm::Layout() const {
    std::vector<int> numbers = Grid->ShownOrder();
    for (const TColumnData* column : Grid->ShownColumns()) numbers.push_back(column->Width());
    numbers.push_back(Grid->FixedCols());
    return numbers;
}

QSize TFBGridForm::sizeHint() const {
    int width = 45;  // the marks and the scroll bar
    for (const TColumnData* column : Grid->ShownColumns()) width += column->Width();
    return {width, 380};
}

void TFBGridForm::SetFilterMask(quint32 properties) {
    if (std::exchange(filterMask, properties) == properties) return;
    const bool alarms = !filterMask || (filterMask & AlarmAccessBits);
    Grid->FindColumn(u"Level")->SetVisible(alarms);
    // The value of an alarm is a sentence; elsewhere the comment has the room. With the columns of kinds and flags
    // beside them, both make do with less, so that the form still fits a small screen.
    const bool crowded = Grid->FindColumn(u"Type")->Visible();
    Grid->FindColumn(u"Value")->SetWidth(crowded ? (alarms ? 180 : 130) : (alarms ? 300 : 170));
    Grid->FindColumn(u"Comment")->SetWidth(crowded ? (alarms ? 150 : 330) : (alarms ? 290 : 550));
    Grid->RefreshItems();
    LoadLayout(QString::number(filterMask));
}

void TFBGridForm::ShowFlagsLayout() {
    Grid->FindColumn(u"Comment")->SetWidth(280);
    for (const auto* ident : {u"Type", u"Value"}) Grid->FindColumn(ident)->SetVisible(false);
    for (const auto* ident : {u"Access", u"Archive", u"SendUp", u"Permit"}) Grid->FindColumn(ident)->SetVisible(true);
    LoadLayout(u"Flags"_s);
}

// Painting a grid costs far more than reading its values.
void TFBGridForm::Refresh() {
    const auto locked = access.Lock();
    if (Grid->ItemCount() != fb.FieldCount()) Grid->SetItemCount(fb.FieldCount());
    const bool showsValues = Grid->FindColumn(u"Value")->Visible();
    std::vector<TCellData> now;
    for (const int item : Grid->Items.VisibleItems()) {
        now.push_back(showsValues ? FieldValueToCell(FieldOf(item)) : TCellData());
        now.push_back(FieldAlarmLevelToCell(FieldOf(item)));
    }
    now.emplace_back(access.Level());
    if (now.size() != seen.size() || now.back() != seen.back())
        Grid->viewport()->update();
    else
        for (size_t i = 0; i + 1 < now.size(); ++i)
            if (now[i] != seen[i]) Grid->InvalidateItem(Grid->Items.VisibleItems()[i / 2]);
    seen = std::move(now);
}

// ── Columns ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TColumnData& TFBGridForm::AddColumn(TCellDataType type, const QString& ident, const QString& caption, int width,
                                    std::function<TCellData(int n)> cell) {
    TColumnData& column = Grid->AddColumn(type, ident, caption, width);
    column.OnGetCellData = [this, cell](int item) {
        const auto locked = access.Lock();
        return item < fb.FieldCount() ? cell(item + 1) : TCellData();
    };
    column.OnGetCellAttr = std::bind_front(&TFBGridForm::Paint, this);
    return column;
}

void TFBGridForm::AddColumns() {
    TColumnData& name = AddColumn(cdtString, u"Name"_s, u"Название"_s, 125, [this](int n) { return fb.FieldName(n); });
    name.Options |= coKeyColumn;
    name.OnItemHint = [this](int item) { return GetFieldHint(FieldOf(item)); };
    AddColumn(cdtEnum, u"Type"_s, u"Тип"_s, 110, [this](int n) { return int(fb.FieldStorageKind(n)); }).EnumValues =
        TextsOf(StorageNames);
    AddColumn(cdtEnum, u"Access"_s, u"Доступ"_s, 130, [this](int n) { return int(fb.FieldDataType(n)); }).EnumValues =
        TextsOf(DataTypeNames);
    TColumnData& value = AddValueColumn(*Grid, access, std::bind_front(&TFBGridForm::FieldOf, this));
    value.OnGetCellAttr = name.OnGetCellAttr;
    value.Options.setFlag(coOrder, !draft && access.Role() != nrRunner);
    AddFlagColumn(flArchive, u"Archive"_s, u"Архив"_s, u"Архивация"_s);
    AddFlagColumn(flTransfer, u"SendUp"_s, u"ВУ"_s, u"Передача на ВУ"_s);
    AddFlagColumn(flLevel, u"Permit"_s, u"Изм."_s, u"Доступ персонала к изменению полей"_s);
    AddColumn(cdtLongString, u"Comment"_s, u"Комментарий"_s, 330, [this](int n) {
        return FieldCaptionToCell({&fb, n});
    });
    TColumnData& level = AddColumn(cdtEnum, u"Level"_s, u"Уровень"_s, 130, [this](int n) {
        return FieldAlarmLevelToCell({&fb, n});
    });
    level.CaptionHint = u"Уровень аларма"_s;
    level.EnumValues = AlarmLevelTexts();
    for (const auto* ident : {u"Type", u"Access", u"Archive", u"SendUp", u"Permit"})
        Grid->FindColumn(ident)->SetVisible(access.Role() == nrRunner);
}

void TFBGridForm::Paint(int item, TDrawState state, TCellLook& look) const {
    if (state.Selected) return;
    const auto locked = access.Lock();
    if (const TCellData level = FieldAlarmLevelToCell(FieldOf(item)); !level.IsNull()) {
        look.Text = AlarmLevelColor(int(level.Int()));
        look.Bold = true;
    } else if (item < fb.FieldCount() && (!fb.CanOperatorSetField(item + 1) || (draft && draft->IsCommand(item + 1)))) {
        look.Text = LockedCellColor;
    }
}

// ── Flags ───────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TFBGridForm::HasFlag(int n, TFlag flag) const {
    return n <= int(fb.States.size()) && (flag != flLevel || IsOperatorWritableAccess(fb.FieldDataType(n)));
}

void TFBGridForm::AddFlagColumn(TFlag flag, const QString& ident, const QString& caption, const QString& hint) {
    TColumnData& column = AddColumn(cdtEnum, ident, caption, flag == flLevel ? 110 : 55, [this, flag](int n) {
        return HasFlag(n, flag) ? TCellData(FlagByte(fb.States[size_t(n - 1)], flag)) : TCellData();
    });
    const auto isOwn = [this, flag](int item) {
        const auto locked = access.Lock();
        return HasFlag(item + 1, flag) && (fb.States[size_t(item)].StateFlags >> flag & 1);
    };
    const auto inUse = [this, flag](int item) {
        const auto locked = access.Lock();
        return HasFlag(item + 1, flag) && (flag == flLevel || fb.FieldEnabled(item + 1));
    };
    column.CaptionHint = hint;
    column.Options |= coEditEnable;
    column.EnumValues = flag == flLevel ? AccessLevelNames : QStringList{u"Нет"_s, u"Да"_s};
    const qint64 byDefault = column.EnumValues.size();
    column.EnumValues << u"По умолчанию"_s;
    column.OnGetCellAttr = [=](int item, TDrawState state, TCellLook& look) {
        look.Bold = isOwn(item);
        if (!state.Selected && !inUse(item)) look.Text = LockedCellColor;
    };
    if (flag != flLevel)
        column.OnItemHint = [=, &column](int item) {
            return column.GetDisplayText(item, {}) + (isOwn(item) ? u" (принудительно)"_s : u" (умолчание)"_s);
        };
    column.OnEditShow = [=, this](int item) { return access.RunsPlant() && access.Level() == smEditor && inUse(item); };
    column.OnSetEditValue = [=, this](int item, const TCellData& cell) {
        if (!cell.IsNull())
            SetFlag(item + 1, flag, cell.Int() < byDefault ? std::optional(quint8(cell.Int())) : std::nullopt);
    };
}

// Flags go into the live block: they are edited at the designer's level, where a form has no button to apply them.
void TFBGridForm::SetFlag(int n, TFlag flag, std::optional<quint8> value) {
    const auto locked = access.Lock();
    TFieldState state = fb.States.at(size_t(n - 1));
    fb.InitFieldState(n);
    FlagByte(state, flag) = value.value_or(FlagByte(fb.States[size_t(n - 1)], flag));
    state.StateFlags = quint8((state.StateFlags & ~(1 << flag)) | int(value.has_value()) << flag);
    fb.States[size_t(n - 1)] = state;
    fb.FieldExtraInfo(n, flag);
    fb.Device()->SUChanged = true;
}

void TFBGridForm::ClearFlags(std::initializer_list<TFlag> flags) {
    for (const TGridData item : helper->GetMarkedItems().value_or(std::vector<TGridData>()))
        for (const TFlag flag : flags) SetFlag(int(item) + 1, flag, std::nullopt);
    Grid->viewport()->update();
}

// ── The menu ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBGridForm::AddMenu() {
    auto* menu = new TOrvPopupMenu(this);
    Grid->PopupMenu = Grid->PopupMenuAux = Grid->PopupMenuMark = menu;
    const bool ownProject = access.Role() == nrRunner;
    AddCopyItems(*menu, *helper);
    if (ownProject)
        for (const TActionId id : {ActPasteAllCells, ActPasteFromFile}) {
            QAction* item = AddSharedItem(*menu, *helper, id);
            connect(menu, &QMenu::aboutToShow, item, [=, this] { item->setEnabled(access.Level() == smEditor); });
        }
    menu->addSeparator();
    AddValueMenuItems(*menu, *Grid, std::bind_front(&TFBGridForm::FieldOf, this));
    if (!ownProject) return;
    menu->addSeparator();
    AddGraftItems(*menu);
    menu->addSeparator();
    QMenu* clear = menu->addMenu(u"Сбросить флаги полей"_s);
    clear->addAction(u"Все"_s, this, [this] { ClearFlags({flArchive, flTransfer, flLevel}); });
    clear->addSeparator();
    clear->addAction(u"Архивация"_s, this, [this] { ClearFlags({flArchive}); });
    clear->addAction(u"Передача на ВУ"_s, this, [this] { ClearFlags({flTransfer}); });
    clear->addAction(u"Доступ"_s, this, [this] { ClearFlags({flLevel}); });
}

void TFBGridForm::AddGraftItems(QMenu& menu) {
    QMenu* add = menu.addMenu(u"Добавить расширение"_s);
    QAction* remove = menu.addAction(u"Удалить расширение"_s, this,
                                     [this] { Guarded([this] { DeleteExtension(Grid->GetCurrentItem() + 1); }); });
    connect(&menu, &QMenu::aboutToShow, this, [=, this] {
        const auto locked = access.Lock();
        const int n = Grid->GetCurrentItem() + 1;
        OfferVectors(*add, n);
        remove->setVisible(n > fb.OwnFieldCount);
    });
}

void TFBGridForm::OfferVectors(QMenu& menu, int n) {
    menu.clear();
    menu.setTitle(u"Добавить расширение для "_s + fb.FieldName(n));
    if (n >= 1 && n <= fb.OwnFieldCount)
        for (TFBVect* vector : fb.Device()->Extenders())
            if (vector->RefInfo(0)->Kind == RefKindOf(fb.FieldStorageKind(n)))
                menu.addAction(Format(u"%s (%s)", FBTypeText(vector->Key()), fb.Device()->FBName(vector)), this,
                               [=, this] { Guarded([&] { AddExtension(*vector, n); }); });
    menu.menuAction()->setVisible(!menu.isEmpty());
}

void TFBGridForm::AddExtension(TFBVect& vector, int n) {
    if (dynamic_cast<TFBVect*>(&fb))
        return void(Ask(akError, u"Нельзя добавлять виртуальные поля к расширителям"_s, anCancel));
    const auto locked = access.Lock();
    vector.AddElement(fb, n);
    Refresh();
}

void TFBGridForm::DeleteExtension(int n) {
    const auto locked = access.Lock();
    TFBVect* vector = dynamic_cast<TFBVect*>(fb.ExtFieldVector(n, nullptr));
    Assert(vector);
    vector->RemoveElement(fb.ExtFields()[size_t(n - fb.OwnFieldCount - 1)].VectorKey);
    Refresh();
}
