#include "forms/fields/field_cells.h"

#include <QApplication>
#include <QMenu>

#include "base/ask.h"
#include "base/format.h"
#include "base/scoped.h"
#include "forms/core/codec.h"
#include "forms/core/row.h"
#include "forms/fields/edit_rules.h"
#include "forms/fields/small_dialogs.h"
#include "forms/fields/value_table.h"
#include "grid/pages/action_module.h"
#include "widgets/screen_locale.h"

bool ShowValuesAsHex = false, ShowValuesAsIdent = false;

namespace {

TProjectDataLock LockOf(const TFB& fb) {
    return TProjectDataLock(*fb.Project());
}

TFieldValue PlaceValue(const TFieldPlace& f) {
    if (f.Past) return *f.Past;
    return f.Draft ? f.Draft->Value(f.No) : f.FB->FieldValue(f.No);
}

QString ShownValueName(const TFieldPlace& f, const TFieldValue& value) {
    return ShowValuesAsIdent ? f.FB->ValueIdentHooked(f.No, value) : f.FB->ValueNameHooked(f.No, value);
}

TCellData WholeNumberCell(const TFieldValue& value) {
    const qint64 number = value.Whole();
    if (ShowValuesAsHex && quint32(number) > 9) return {quint32(number), cdtHex};
    return {number, value.Kind == fdtByte || value.Kind == fdtWord ? cdtInt : cdtSignedInt};
}

TCellData ReadValueCell(const TFieldPlace& f) {
    if (!f.FB->FieldAddr(f.No)) return {u"<Nil>"_s, cdtString};
    if (f.FB->FieldStorageKind(f.No) != fdtUnknown && !f.FB->KnowsField(f.No)) return {UnknownValue, cdtString};
    const TFieldValue value = PlaceValue(f);
    if (value.Kind == fdtUnknown) return {f.FB->FieldValueText(f.No), cdtString};
    if (const QString name = ShownValueName(f, value); !name.isEmpty()) return {name, cdtString};
    switch (value.Kind) {
        case fdtBool: return {int(value.Raw != 0), cdtEnum};
        case fdtFloat: return {value.Number(), cdtDouble};
        case fdtStr: return {value.Text, cdtString};
        default: return WholeNumberCell(value);
    }
}

std::vector<TNamedValue> NamedChoices(const TFieldPlace& f) {
    std::vector<TNamedValue> names = FieldValueNames(f, ShowValuesAsIdent);
    std::erase_if(names, [](const TNamedValue& v) { return v.Name.trimmed().isEmpty(); });
    return names;
}

TFieldValue TypedCellNumber(const QString& text, TStorage kind) {
    if (kind == fdtStr || kind == fdtFloat || !text.trimmed().startsWith(u'$')) return TCodec().FromText(text, kind);
    // A negative number shows as its 32 bits.
    return FittedValue(qint32(TextToCell(text.trimmed(), cdtHex, {}).Int()), kind);
}

void StoreTypedCell(TTabListGrid& grid, TCellEditor& editor) {
    TColumnData& column = *grid.CurrentColumn();
    if (column.Options & coOrder)
        throw EBadInput(u"Значение не отправлено: подтвердите его клавишей Enter или отмените клавишей Esc"_s, &editor);
    if (!column.CanEdit(grid.GetCurrentItem()))
        throw EBadInput(u"Значение не записано: эту ячейку сейчас нельзя изменять"_s, &editor);
    try {
        column.SetEditText(grid.GetCurrentItem(), editor.text(), ScreenLocale);
    } catch (const EAbort&) {
        throw;
    } catch (const EError& e) {
        throw EBadInput(Format(u"Неверное значение: %s", e.Message), &editor);
    }
}

}  // namespace

TFieldPlace FieldPlaceOf(const TDevice& dev, TFBAddr a) {
    const auto locked = LockOf(dev);
    return {a ? dev.FBByAddr(a) : nullptr, int(a.Field)};
}

// ── Reading ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TCellData FieldValueToCell(const TFieldPlace& field) {
    if (!field.FB) return {u"<Nil>"_s, cdtString};
    try {
        const auto locked = LockOf(*field.FB);
        return ReadValueCell(field);
    } catch (const EError&) {
        return {u"<Exception>"_s, cdtString};
    }
}

TCellData FieldCaptionToCell(const TFieldPlace& field) {
    if (!field.FB) return {};
    const auto locked = LockOf(*field.FB);
    return field.No <= field.FB->FieldCount() ? TCellData(field.FB->FieldHint(field.No)) : TCellData();
}

TCellData FieldAlarmLevelToCell(const TFieldPlace& field) {
    if (!field.FB) return {};
    try {
        const auto locked = LockOf(*field.FB);
        if (HasProperty(field.FB->FieldDataType(field.No), dpAlarm))
            return {field.FB->KnowsField(field.No) ? field.FB->AlarmLevel(field.No) : quint8(0), cdtEnum};
    } catch (const EError&) {  // the cell of its value tells
    }
    return {};
}

QString GetFieldHint(const TFieldPlace& field) {
    if (!field.FB) return {};
    const auto locked = LockOf(*field.FB);
    const QString caption = field.FB->FieldHint(field.No);
    return caption.isEmpty() ? field.FB->FieldName(field.No) : caption;
}

TCellData RefToCell(const TDevice* dev, TFBAddr a, const TFB* seenFrom) {
    if (!dev) return {};
    const auto locked = LockOf(*dev);
    return {dev->RefToRelativeText(a, seenFrom), cdtString};
}

QColor AlarmLevelColor(int level) {
    static constexpr QRgb colors[] = {0xC0C0C0, 0x008000, 0x808000, 0x0000FF, 0xFF6A22, 0xFF0000, 0x800000};
    return colors[std::min<size_t>(level & 0x7F, std::size(colors) - 1)];
}

QStringList AlarmLevelTexts() {
    return {AlarmLevels.Texts.begin(), AlarmLevels.Texts.end()};
}

// ── Editing ─────────────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TNamedValue> FieldValueNames(const TFieldPlace& field, bool idents) {
    const auto locked = LockOf(*field.FB);
    return FillFieldValueNames(*field.FB, field.No, idents);
}

TInplaceEditStyle GetFieldEditStyle(const TFieldPlace& field) {
    const auto locked = LockOf(*field.FB);
    const TStorage kind = field.FB->FieldStorageKind(field.No);
    const TFieldInfo* command = field.FB->CommandFieldInfo();
    if (kind == fdtBool || (command && command->Number == field.No)) return esPickList;
    // A number that is merely written with its unit has no names to choose from.
    if (FieldValueToCell(field).DataType != cdtString || NamedChoices(field).empty()) return esSimple;
    return kind == fdtByte ? esPickList : kind == fdtLong ? esEllipsis : esSimple;
}

QStringList GetFieldPicklist(const TFieldPlace& field) {
    QStringList texts;
    for (const TNamedValue& choice : NamedChoices(field)) texts << choice.Name;
    return texts;
}

TFieldValue CellTextToFieldData(TColumnData& column, const TFieldPlace& field, const QString& text) {
    const auto locked = LockOf(*field.FB);
    const TStorage kind = field.FB->FieldStorageKind(field.No);
    const TInplaceEditStyle style = GetFieldEditStyle(field);
    if (style == esSimple) return TypedCellNumber(text, kind);
    const std::vector<TNamedValue> choices = NamedChoices(field);
    if (style == esPickList) {
        const TScoped names(column.EnumValues, GetFieldPicklist(field));
        return {kind, choices[size_t(column.FindEnumValue(text))].Value};
    }
    TFieldValue bits{kind};
    for (const QString& word : SplitWords(text, u" ,"))
        for (const TNamedValue& bit : choices)
            if (SameText(bit.Name, word)) bits.Raw |= bit.Value;
    return bits;
}

void SetFieldFromCell(TPlantAccess& access, const TFieldPlace& field, const TFieldValue& value) {
    QString refusal;
    bool asks = false;
    {
        const auto locked = access.Lock();
        refusal = FieldRefusal(*field.FB, field.No);
        asks = MayOverrideRefusal(*field.FB);
    }
    if (!refusal.isEmpty()) {
        if (!asks) return void(Ask(akError, refusal, anCancel));
        if (Ask(akConfirm, refusal + u"\r\n\r\nИзменить значения поля невзирая на запрет?"_s, anNo | anOk) != anOk)
            return;
    }
    access.CheckNotLost();
    const auto locked = access.Lock();
    if (field.Draft)
        field.Draft->Store(field.No, value, !refusal.isEmpty());
    else
        access.Write(*field.FB, field.No, value);
}

void EditSetField(TPlantAccess& access, const TFieldPlace& field, QWidget* parent) {
    QString title;
    QStringList names;
    quint32 bits = 0;
    {
        const auto locked = access.Lock();
        Assert(field.FB && field.FB->FieldStorageKind(field.No) == fdtLong);
        title = u"Редактирование значения: "_s + field.FB->FieldName(field.No);
        bits = PlaceValue(field).Raw;
        for (int i = 0; i < 32; ++i) names << ShownValueName(field, {fdtLong, 1u << i});
    }
    if (const std::optional<quint32> chosen = ChooseBits(parent, title, names, bits))
        SetFieldFromCell(access, field, {fdtLong, *chosen});
}

std::optional<TFBAddr> RefFromCell(const TFB& fb, const QString& text, TRefKind kind) {
    if (text.trimmed().isEmpty()) QApplication::beep();
    try {
        const auto locked = LockOf(fb);
        return RefFromText(fb, text, kind);
    } catch (const EError& e) {
        Ask(akWarning, e.Message, anCancel);
        return {};
    }
}

// ── Whole parts of a list ───────────────────────────────────────────────────────────────────────────────────────────

void SetValueTexts(TColumnData& column) {
    column.Alignment = caRightTruncJustify;
    column.EnumValues = {u"False"_s, u"True"_s};
    column.OnDataToString = [&column](const TCellData& cell, const TLocale& locale) {
        if (cell.IsNull()) return QString();
        if (cell.DataType == cdtDouble) return FormatFloat(u"####0.000", cell.Float(), locale);
        return column.DataToText(cell, locale);
    };
}

TColumnData& AddValueColumn(TTabListGrid& grid, TPlantAccess& access, const TFieldOfItem& fieldOf) {
    TColumnData& column = grid.AddColumn(cdtOwner, u"Value"_s, u"Значение"_s, 150);
    column.Options |= coEditEnable | coDisableSort | coTextSearch;
    column.EditStyle = cesByValue;
    SetValueTexts(column);
    column.OnGetCellData = [fieldOf](int item) { return FieldValueToCell(fieldOf(item)); };
    column.OnEditShow = [&access, fieldOf](int item) {
        const auto locked = access.Lock();
        const TFieldPlace field = fieldOf(item);
        return CanEditField(field.FB, field.No) && !(field.Draft && field.Draft->IsCommand(field.No));
    };
    column.OnGetEditStyle = [fieldOf](int item, TInplaceEditStyle& style, TCellDataType&) {
        if (const TFieldPlace field = fieldOf(item); field.FB) style = GetFieldEditStyle(field);
    };
    column.OnGetPicklist = [fieldOf](int item) { return GetFieldPicklist(fieldOf(item)); };
    column.OnSetEditText = [&, fieldOf](int item, const QString& text) {
        if (const TFieldPlace field = fieldOf(item); field.FB)
            SetFieldFromCell(access, field, CellTextToFieldData(column, field, text));
        grid.viewport()->update();
    };
    column.OnEditButtonClick = [&, fieldOf](int item) {
        Guarded([&] { EditSetField(access, fieldOf(item), &grid); });
        grid.viewport()->update();
    };
    return column;
}

void AddValueMenuItems(QMenu& menu, TTabListGrid& grid, const TFieldOfItem& fieldOf) {
    const auto add = [&](const QString& caption, Qt::Key key, std::function<void()> run) {
        QAction* item = menu.addAction(caption, &grid, [&grid, run] {
            Guarded(run);
            grid.viewport()->update();
        });
        item->setShortcut(Qt::ALT | key);
        item->setShortcutContext(Qt::WidgetWithChildrenShortcut);
        grid.addAction(item);
        return item;
    };
    const auto tabled = [&grid, fieldOf] {
        const TFieldPlace field = grid.GetCurrentItem() >= 0 ? fieldOf(grid.GetCurrentItem()) : TFieldPlace();
        return HasValueTable(field) ? field : TFieldPlace();
    };
    QAction* hex = add(u"Показывать как &HEX"_s, Qt::Key_H, [] { ShowValuesAsHex = !ShowValuesAsHex; });
    QAction* ident = add(u"Показывать как Ident"_s, Qt::Key_I, [] { ShowValuesAsIdent = !ShowValuesAsIdent; });
    QAction* table = add(u"Свойства поля"_s, Qt::Key_P, [&grid, tabled] {
        if (const TFieldPlace field = tabled(); field.FB) ShowValueTable(field, &grid);
    });
    hex->setCheckable(true);
    ident->setCheckable(true);
    QObject::connect(&menu, &QMenu::aboutToShow, &grid, [=] {
        hex->setChecked(ShowValuesAsHex);
        ident->setChecked(ShowValuesAsIdent);
        table->setEnabled(tabled().FB);
    });
    // Its key must work on the next field too.
    QObject::connect(&grid, &TListGrid::StateChange, table, [table] { table->setEnabled(true); });
}

QAction* AddSharedItem(QMenu& menu, TPageHelper& helper, TActionId id) {
    const QAction* shared = TActionModule::Get().Action(id);
    return menu.addAction(shared->icon(), shared->text(), &helper,
                          [&helper, id] { Guarded([&] { SharedActions()[id].Run(helper); }); });
}

void AddCopyItems(QMenu& menu, TPageHelper& helper) {
    for (const TActionId id : {ActCopyVisibleRows, ActCopyVisibleRowsToFile, ActCopyVisibleRowsToExcel})
        AddSharedItem(menu, helper, id);
}

void StoreTypedCells(const QWidget& window) {
    for (TTabListGrid* grid : window.findChildren<TTabListGrid*>()) {
        if (!grid->IsEditing()) continue;
        // An editor that has just closed is still a child.
        if (TCellEditor* editor = grid->findChildren<TCellEditor*>().last(); editor->isModified())
            StoreTypedCell(*grid, *editor);
        grid->CloseEditor(false);
    }
}

void DropTypedCells(const QWidget& window) {
    for (TTabListGrid* grid : window.findChildren<TTabListGrid*>()) grid->CloseEditor(false);
}
