#include "forms/monitors/table_monitor_form.h"

#include <QApplication>
#include <QScopeGuard>

#include "base/ask.h"
#include "base/format.h"
#include "blocks/modules/dcon_bus.h"
#include "blocks/modules/dispatcher.h"
#include "forms/fields/edit_rules.h"
#include "forms/fields/ref_picker.h"
#include "forms/fields/small_dialogs.h"
#include "grid/pages/action_module.h"

namespace {

bool IsArchiveMonitor(const TFB& monitor) {
    return dynamic_cast<const TFBArchMon*>(&monitor);
}

// Bit k is set where TDataType k has one of the properties.
quint32 AccessKindsWith(quint32 properties) {
    quint32 mask = 0;
    for (int kind = 0; kind < DataTypeCount; ++kind)
        mask |= quint32((DataTypeProperties[kind] & properties) != 0) << kind;
    return mask;
}

}  // namespace

TGUIMonitorForm::TGUIMonitorForm(TPlantAccessPtr access, TFBFormMon& monitor)
    : TGridMonitorForm(std::move(access), monitor, IsArchiveMonitor(monitor) ? u" (список)"_s : QString()) {
    AddColumns();
    IdentifyRows();
    AddMenu();
    Grid->OnAddRow = [this] {
        const auto locked = Access->Lock();
        return InsertEmptyRow(Monitor.RefCount());
    };
    Grid->OnDelete = [this](std::vector<int> items) {
        const auto locked = Access->Lock();
        for (int& item : items) ++item;
        DeleteRefs(Monitor, items, [this](int n) { Monitor.DeleteColumn(n); });
        SetRefCount(Monitor.RefCount() - int(items.size()));
    };
    Take({TMonitorNews::mnList});
    Helper->LoadGridSettings();
    Tick();
}

void TGUIMonitorForm::Tick() {
    TGridMonitorForm::Tick();
    for (const TGridOption option : {goRowAdding, goRowDeleting})
        if (Grid->Options().testFlag(option) == ListIsFixed()) Grid->SetOption(option, !ListIsFixed());
    // The level decides which values are bold.
    if (const int level = Access->Level(); std::exchange(seenLevel, level) != level) Grid->viewport()->update();
}

bool TGUIMonitorForm::ListIsFixed() const {
    return IsArchiveMonitor(Monitor) && Access->Project().OnlineMode;
}

void TGUIMonitorForm::Take(const TMonitorNews& news) {
    const auto locked = Access->Lock();
    if (Grid->ItemCount() != Monitor.RefCount()) Grid->SetItemCount(Monitor.RefCount());
    if (news.Kind == TMonitorNews::mnValue)
        Grid->InvalidateItemCell(news.Row, *Grid->FindColumn(u"Value"));
    else if (news.Kind == TMonitorNews::mnAlarm)
        Grid->InvalidateItem(news.Row);
    else
        Grid->viewport()->update();
}

// ── Columns ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TFieldPlace TGUIMonitorForm::FieldOf(int item) const {
    const auto locked = Access->Lock();
    return FieldPlaceOf(*Monitor.Device(), Monitor.RefAt(item + 1));
}

void TGUIMonitorForm::AddColumns() {
    const auto refOf = [this](int item) {
        const auto locked = Access->Lock();
        return Monitor.RefAt(item + 1);
    };
    Grid->AddColumn(cdtInt, u"N"_s, u"№"_s, 40).OnGetCellData = [](int item) { return TCellData(item + 1); };

    TColumnData& name = Grid->AddColumn(cdtString, u"Name"_s, u"Имя"_s, 190);
    name.Options |= coKeyColumn | coEditEnable;
    name.EditStyle = cesEllipsis;
    name.OnGetCellData = [=, this](int item) { return RefToCell(Monitor.Device(), refOf(item), &Monitor); };
    name.OnItemHint = [this](int item) { return GetFieldHint(FieldOf(item)); };
    name.OnEditButtonClick = [=, this](int item) {
        if (const auto chosen = ChooseReference(this, Monitor, refOf(item))) SetRef(item, *chosen);
    };
    name.OnSetEditText = [this](int item, const QString& text) {
        if (const auto typed = RefFromCell(Monitor, text)) SetRef(item, *typed);
    };

    TColumnData& value = AddValueColumn(*Grid, *Access, std::bind_front(&TGUIMonitorForm::FieldOf, this));
    value.Options |= coOrder;
    value.SetWidth(190);
    Grid->AddColumn(cdtLongString, u"Comment"_s, u"Комментарий"_s, 255).OnGetCellData = [this](int item) {
        return FieldCaptionToCell(FieldOf(item));
    };
    for (int i = 0; i < Grid->Items.ColumnCount(); ++i) {
        const bool isValue = &Grid->Items.Column(i) == &value;
        Grid->Items.Column(i).OnGetCellAttr = [this, isValue, &value](int item, TDrawState state, TCellLook& look) {
            look.Bold = isValue && value.OnEditShow(item);
            const TCellData level = FieldAlarmLevelToCell(FieldOf(item));
            if (!state.Selected && !level.IsNull()) look.Text = AlarmLevelColor(int(level.Int()));
        };
    }
}

// A row is known by its reference. An empty or a repeated one can only go by its position.
void TGUIMonitorForm::IdentifyRows() {
    constexpr TGridData byPosition = TGridData(1) << 32;
    const auto firstWith = [this](TFBAddr a) {
        const auto found = std::ranges::find(Monitor.Refs, a);
        return found != Monitor.Refs.end() ? int(found - Monitor.Refs.begin()) : -1;
    };
    Grid->Items.OnRecordObj = [=, this](int item) {
        const auto locked = Access->Lock();
        const TFBAddr a = Monitor.RefAt(item + 1);
        return a && firstWith(a) == item ? TGridData(a.Raw()) : byPosition + TGridData(item);
    };
    Grid->Items.OnIndexOfItem = [=, this](TGridData object) {
        const auto locked = Access->Lock();
        if (object < byPosition) return firstWith(TFBAddr::FromRaw(quint32(object)));
        const int item = int(object - byPosition);
        return item < Monitor.RefCount() ? item : -1;
    };
}

// ── The list ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TGUIMonitorForm::SetRefCount(int n) {
    Monitor.SetNRefs(n);
    Monitor.InitRefs();
    Access->Project().MarkRefChanged(Monitor, n);
}

void TGUIMonitorForm::InsertRef(int position, TFBAddr target) {
    if (Monitor.RefCount() == TFBMon::MaxWatches) throw EError(u"Слишком много ссылок"_s);
    position = std::min(position, Monitor.RefCount());
    Monitor.InsertColumn(position + 1);
    Monitor.Refs.insert(Monitor.Refs.begin() + position, target);
    SetRefCount(Monitor.RefCount());
}

bool TGUIMonitorForm::InsertEmptyRow(int position) {
    const bool fits = Monitor.RefCount() < TFBMon::MaxWatches;
    if (fits)
        InsertRef(position, {});
    else
        QApplication::beep();
    return fits;
}

void TGUIMonitorForm::SetRef(int item, TFBAddr target) {
    if (target && !target.Field) return void(Ask(akWarning, u"Неверная ссылка или не того типа"_s, anCancel));
    Access->CheckNotLost();
    const auto locked = Access->Lock();
    if (item >= Monitor.RefCount() || Monitor.RefAt(item + 1) == target) return;
    Monitor.Refs[size_t(item)] = target;
    Monitor.ClearColumn(item + 1);
    Monitor.InitRefs();
    Access->Project().MarkRefChanged(Monitor, item + 1);
}

void TGUIMonitorForm::ChangeList(const std::function<void()>& change) {
    Access->CheckNotLost();
    const auto locked = Access->Lock();
    Grid->BeginUpdateItems();
    const auto shown = qScopeGuard([this] {
        Grid->SetItemCount(Monitor.RefCount());
        Grid->EndUpdateItems();
    });
    change();
}

void TGUIMonitorForm::AddRef(const TFB& fb, int field) {
    if (fb.FieldStorageKind(field) == fdtUnknown) return;
    const TFBAddr form = fb.Device() == Monitor.Device() ? TFBAddr() : TFBAddr(TFBAddr::Global, 0);
    InsertRef(insertAt, fb.AddrAs(form, field));
    ++insertAt;
}

QString TGUIMonitorForm::AddNewFields(const TFB& fb, const std::vector<int>& fields) {
    QStringList present;
    for (const int field : fields) {
        const auto isWatched = [&](TFBAddr a) {
            return a && Monitor.Device()->Resolve(a).Value == fb.FieldAddr(field);
        };
        if (std::ranges::any_of(Monitor.Refs, isWatched))
            present << fb.FieldName(field);
        else
            AddRef(fb, field);
    }
    return present.join(u", ");
}

// ── Adding by groups ────────────────────────────────────────────────────────────────────────────────────────────────

void TGUIMonitorForm::AddListed(const TFB& fb, const std::vector<int>& fields, QStringView what) {
    QString warning;
    ChangeList([&] {
        if (const QString present = AddNewFields(fb, fields); !present.isEmpty())
            warning = Format(u"%s %s ФБ %s не добавлены потому, что они уже присутствуют в списке.", what, present,
                             fb.Device()->FBName(&fb));
    });
    if (!warning.isEmpty()) Ask(akWarning, warning);
}

void TGUIMonitorForm::AddFields(const TFB& fb, quint32 mask) {
    std::vector<int> fields;
    {
        const auto locked = Access->Lock();
        for (int n = 1; n <= fb.FieldCount(); ++n)
            if (mask >> fb.FieldDataType(n) & 1) fields.push_back(n);
    }
    AddListed(fb, fields, u"Поля");
}

void TGUIMonitorForm::AddChannels(const TFB& module) {
    std::vector<int> channels;
    {
        const auto locked = Access->Lock();
        for (int i = 1; i <= dynamic_cast<const TFBIO&>(module).ChannelCount(); ++i)
            channels.push_back(TFBIO::ChanNoToFieldNo(i));
    }
    AddListed(module, channels, u"Каналы");
}

void TGUIMonitorForm::AddDispatcherFields(const TFB& dispatcher) {
    std::vector<const TFB*> heads{&dispatcher};
    std::vector<TFBIO*> modules;
    {
        const auto locked = Access->Lock();
        if (const auto* bus = dynamic_cast<const TFBDisp7188*>(&dispatcher); bus && bus->Port)
            heads.push_back(bus->Port);
        modules = dynamic_cast<const TFBDisp&>(dispatcher).Modules();
    }
    // The warnings of all these blocks make one box.
    QString warnings;
    {
        const TAskScope collect([&warnings](TAskKind, const QString& text, int) {
            AddLine(warnings, text);
            return anOk;
        });
        for (const TFB* fb : heads) AddFields(*fb, AccessKindsWith(AlarmAccessBits | ReportedAccessBits));
        for (const TFB* fb : modules) AddFields(*fb, AccessKindsWith(AlarmAccessBits));
    }
    if (!warnings.isEmpty()) Ask(akWarning, warnings);
}

void TGUIMonitorForm::AddTargets(const TFB& fb) {
    ChangeList([&] {
        // A copy, since the block may be the monitor itself.
        for (const TFBAddr a : std::vector(fb.Refs))
            if (const TTarget target = fb.Device()->Resolve(a); target.Value) AddNewFields(*target.FB, {int(a.Field)});
    });
}

void TGUIMonitorForm::AddChosenField() {
    TFBAddr present;
    {
        const auto locked = Access->Lock();
        present = Monitor.RefAt(insertAt + 1);
    }
    if (const auto chosen = ChooseReference(this, Monitor, present))
        ChangeList([&] {
            if (const TFB* fb = Monitor.Device()->FBByAddr(*chosen)) AddRef(*fb, chosen->Field);
        });
}

// ── The menu ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TGUIMonitorForm::AddMenu() {
    const auto change = [this](std::function<void()> work) {
        return [=, this] { Guarded([&] { ChangeList(work); }); };
    };
    Menu->addAction(u"Вставить строку"_s, this,
                    change([this] { InsertEmptyRow(std::max(Grid->GetCurrentItem(), 0)); }));
    QAction* clear = Menu->addAction(u"Удалить все"_s, this, change([this] { SetRefCount(0); }));
    Menu->addSeparator();
    AddValueMenuItems(*Menu, *Grid, std::bind_front(&TGUIMonitorForm::FieldOf, this));
    Menu->addSeparator();
    AddCopyItems(*Menu, *Helper);
    for (QAction* item :
         {clear, AddSharedItem(*Menu, *Helper, ActPasteAllCells), AddSharedItem(*Menu, *Helper, ActPasteFromFile)})
        connect(Menu, &QMenu::aboutToShow, item, [this, item] { item->setVisible(!ListIsFixed()); });
    Menu->addSeparator();
    AddListCommands();
}

void TGUIMonitorForm::AddListCommands() {
    Menu->addAction(u"Добавить поле"_s, this, [this] { Guarded([this] { AddChosenField(); }); });
    const auto forBlock = [this](const QString& caption, quint16 kind, std::function<void(const TFB&)> add) {
        Menu->addAction(caption, this, [=, this] {
            Guarded([&] {
                insertAt = Grid->GetCurrentItem() + 1;
                const auto chosen = ChooseReference(this, Monitor, {}, {rkFB, {}, {}, kind});
                if (const TFB* fb = FieldPlaceOf(*Monitor.Device(), chosen.value_or(TFBAddr())).FB)
                    add(*fb);
                else
                    QApplication::beep();
            });
            insertAt = 0;
        });
    };
    constexpr quint16 anyKind = 0;
    forBlock(u"Добавить поля ФБ"_s, anyKind, [this](const TFB& fb) {
        if (const quint32 kinds = SelectAccessKinds(this))
            AddFields(fb, kinds);
        else
            QApplication::beep();
    });
    forBlock(u"Добавить алармы"_s, anyKind, [this](const TFB& fb) { AddFields(fb, AccessKindsWith(AlarmAccessBits)); });
    forBlock(u"Добавить статусы"_s, anyKind,
             [this](const TFB& fb) { AddFields(fb, AccessKindsWith(ReportedAccessBits)); });
    forBlock(u"Добавить алармы и статусы диспетчера"_s, fkDispatcher,
             std::bind_front(&TGUIMonitorForm::AddDispatcherFields, this));
    forBlock(u"Добавить каналы УСО"_s, fkModule, std::bind_front(&TGUIMonitorForm::AddChannels, this));
    forBlock(u"Добавить ссылки ФБ"_s, anyKind, std::bind_front(&TGUIMonitorForm::AddTargets, this));
}
