// Fields and references as cells of a list: how a value reads, which editor it gets, and what a typed text does. Every
// grid of fields uses these, so that a value looks and behaves the same everywhere. All take the project's lock
// themselves; those that may ask or tell are called without it.
#pragma once

#include "engine/value_names.h"
#include "forms/core/draft.h"
#include "grid/model/column.h"

class QAction;
class QMenu;
class TPageHelper;
class TTabListGrid;
enum TActionId : quint8;

// Shared by all lists of the program.
extern bool ShowValuesAsHex, ShowValuesAsIdent;

// Properties of access kinds (DataTypeProperties) by which lists choose their fields.
constexpr quint32 TuningAccessBits = 1 << dpSetByUpperLevel | 1 << dpDesignOnly, AlarmAccessBits = 1 << dpAlarm;
constexpr quint32 ReportedAccessBits = 1 << 11, StatusAccessBits = ReportedAccessBits | 1 << 12;

// A field of a live block. With a draft its value is the edited one, and what is typed goes there.
struct TFieldPlace {
    TFB* FB = nullptr;  // nil: an empty or broken reference
    int No = 0;
    TFBDraft* Draft = nullptr;
    const TFieldValue* Past = nullptr;  // a value that it once had, shown in the place of the present one
};
TFieldPlace FieldPlaceOf(const TDevice& dev, TFBAddr a);

// ── Reading; never throws
TCellData FieldValueToCell(const TFieldPlace& field);
TCellData FieldCaptionToCell(const TFieldPlace& field);
TCellData FieldAlarmLevelToCell(const TFieldPlace& field);  // empty unless the field is an alarm
QString GetFieldHint(const TFieldPlace& field);
TCellData RefToCell(const TDevice* dev, TFBAddr a, const TFB* seenFrom = nullptr);
QColor AlarmLevelColor(int level);
QStringList AlarmLevelTexts();
constexpr QColor LockedCellColor{0x80, 0x80, 0x80};

// ── Editing
std::vector<TNamedValue> FieldValueNames(const TFieldPlace& field, bool idents);
TInplaceEditStyle GetFieldEditStyle(const TFieldPlace& field);
QStringList GetFieldPicklist(const TFieldPlace& field);
TFieldValue CellTextToFieldData(TColumnData& column, const TFieldPlace& field, const QString& text);  // throws
// Stores the value, or tells why not; the simulator is asked whether to store it all the same.
void SetFieldFromCell(TPlantAccess& access, const TFieldPlace& field, const TFieldValue& value);
void EditSetField(TPlantAccess& access, const TFieldPlace& field, QWidget* parent);  // named bits, in a dialog
// The reference that a typed text means; nothing after a warning when it is wrong. An empty text beeps and clears.
std::optional<TFBAddr> RefFromCell(const TFB& fb, const QString& text, TRefKind kind = rkAny);

// ── Whole parts of a list
using TFieldOfItem = std::function<TFieldPlace(int item)>;
void SetValueTexts(TColumnData& column);  // for any column of FieldValueToCell
// The column "Значение" with all of the above; the caller adds its colours.
TColumnData& AddValueColumn(TTabListGrid& grid, TPlantAccess& access, const TFieldOfItem& fieldOf);
// The items for hexadecimal, identifiers and the table of values; their keys work in the grid.
void AddValueMenuItems(QMenu& menu, TTabListGrid& grid, const TFieldOfItem& fieldOf);
// The shared actions are enabled for all lists alike; this is an item of the menu's own for one of them.
QAction* AddSharedItem(QMenu& menu, TPageHelper& helper, TActionId id);
void AddCopyItems(QMenu& menu, TPageHelper& helper);  // to the clipboard, a text file and a sheet
// What is being typed in the lists of a window. A text that a cell does not take throws, and stays in its editor.
void StoreTypedCells(const QWidget& window);
void DropTypedCells(const QWidget& window);
