// A typed column of a list. It holds no values: it asks the owner for the value of an item and knows how such a value
// is shown, sorted, found, filtered and edited. Whatever the owner leaves out follows from the type.
//
//   TColumnData& level = grid->AddColumn(cdtEnum, u"Level"_s, u"Уровень"_s, 80);
//   level.EnumValues = AlarmLevelNames();
//   level.OnGetCellData = [this](int item) { return TCellData(Messages[item].Level); };
#pragma once

#include <functional>
#include <memory>

#include <QColor>
#include <QStringList>

#include "grid/model/cell.h"

class QPainter;
class QRect;
class QWidget;
class TGridFilter;
class TItemOrder;
struct TSearchStatus;

enum TColumnOption : quint32 {
    coDisableSort = 1 << 0,
    coDisableFilter = 1 << 1,
    coDisableSearch = 1 << 2,
    coKeyColumn = 1 << 3,       // its values name an item in mark files and in pasted rows
    coSortDescending = 1 << 4,  // the first click sorts downwards; with coInitialSort the owner's order does
    coInitialSort = 1 << 5,     // the owner delivers its items sorted by this column
    coAsymmetricSort = 1 << 6,  // the reverse order is not the reversed list
    coEditEnable = 1 << 7,
    coEditAutoOpen = 1 << 8,       // opening the editor drops its list or presses its button at once
    coEditAutoClose = 1 << 9,      // choosing from the list ends the edit
    coEditAllowNumbers = 1 << 10,  // an enumeration's value may be typed as its number
    coZeroAsEmpty = 1 << 11,       // the first text of an enumeration means "nothing"
    // Storing a value is an order: Enter or a choice from the list gives it, and no move, pasted row or undo.
    coOrder = 1 << 12,
    coWordWrap = 1 << 14,
    coTextSearch = 1 << 15,        // searched by the cells' texts, not by their values
    coSaveEnumAsString = 1 << 16,  // files keep the texts, so that the enumeration may change its order
    coVertCaption = 1 << 17,
    coRightCaption = 1 << 18,  // a caption too long to be centred shows its end
};
Q_DECLARE_FLAGS(TColumnOptions, TColumnOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(TColumnOptions)

enum TColumnEditStyle : quint8 { cesDefault, cesByValue, cesString, cesEllipsis, cesPickList };
enum TInplaceEditStyle : quint8 { esSimple, esEllipsis, esPickList };

enum TColumnAlignment : quint8 {
    caDefault,  // by the type of the value
    caLeftJustify,
    caRightJustify,
    caRightTruncJustify,  // right, but what does not fit shows its beginning
    caCenter,
    caPoint  // right, and whole numbers stand over the whole part of the others
};
enum TVertAlignment : quint8 { vaTopJustify, vaCenter, vaBottomJustify };

struct TDrawState {
    bool Selected = false, Focused = false, Marked = false;
};

// How one cell looks. OnGetCellAttr gets the usual look for the cell's state and may change it.
struct TCellLook {
    QColor Text, Back;
    bool Bold = false, Italic = false;
};

class TColumnData {
public:
    explicit TColumnData(TItemOrder& order);
    ~TColumnData();
    TColumnData(const TColumnData&) = delete;

    QString Ident;  // names the column in settings and files
    QString Caption, CaptionHint;
    TCellDataType DataType = cdtOwner;
    TColumnOptions Options = coEditAutoOpen | coEditAutoClose;
    TColumnEditStyle EditStyle = cesDefault;
    int EditLimit = 0;
    QString EditMask;
    int DropDownRows = 14, DropDownWidth = 0;  // of its pick list; no width: as the texts need
    TColumnAlignment Alignment = caDefault;
    TVertAlignment VertAlignment = vaCenter;
    QColor Color;            // behind the cells; none: the usual one
    QString DateFormat;      // empty: the system's
    QStringList EnumValues;  // the text of value i stands at i
    bool Ascending = true;   // direction of the last sort

    bool Visible() const { return visible; }
    int Width() const { return width; }
    void SetVisible(bool on);
    void SetWidth(int pixels);

    // The owner's handlers. Only the first is needed; a handler may give a value of another type than the column's.
    std::function<TCellData(int item)> OnGetCellData;
    std::function<void(int item, TDrawState, TCellLook&)> OnGetCellAttr;
    std::function<void(int item, int subRow, QPainter&, const QRect&, TDrawState)> OnDrawItem;
    std::function<QString(int item)> OnItemHint;
    std::function<int(int item1, int item2)> OnDataCompare;
    std::function<int(int item)> OnSortRank;  // the same as a number for each item, which sorts much faster
    std::function<bool(int item)> OnFilterItem;
    std::function<QString(const TCellData&, const TLocale&)> OnDataToString;
    std::function<TCellData(const QString&, TCellDataType, const TLocale&)> OnStringToData;
    std::function<QString(int value)> OnGetEnumValue;
    std::function<int()> OnGetEnumValueCount;

    std::function<bool(int item)> OnEditShow;
    std::function<void(int item)> OnEditButtonClick;
    std::function<QWidget*()> Lookup;  // the window in which a value is chosen (grid/dialogs/lookup.h)
    std::function<void(int item, const TCellData&)> OnSetEditValue;
    std::function<void(int item, const QString&)> OnSetEditText;  // used in place of OnSetEditValue
    std::function<QStringList(int item)> OnGetPicklist;
    std::function<int(int item)> OnGetEditLimit;
    std::function<void(int item, TInplaceEditStyle&, TCellDataType&)> OnGetEditStyle;

    std::function<void(TSearchStatus&)> OnBeginSearch;
    std::function<bool(int item, TSearchStatus&)> OnSearchCompare;
    std::function<void(int found, TSearchStatus&)> OnEndSearch;  // -1: not found

    // Values and texts
    TCellData GetCellData(int item) const;
    QString GetCellText(const TCellData& cell, const TLocale& locale) const;
    QString GetDisplayText(int item, const TLocale& locale) const;
    QString GetTextOrError(int item, const TLocale& locale) const;  // "<message>" for a cell that cannot be read
    TCellData StringToData(const QString& text, TCellDataType type, const TLocale& locale) const;
    TCellData TextToData(const QString& text, const TLocale& locale) const {
        return StringToData(text, DataType, locale);
    }
    // The standard conversions, for OnDataToString and OnStringToData handlers that treat only some values themselves.
    QString DataToText(const TCellData& cell, const TLocale& locale) const;
    TCellData TextToDataOfType(const QString& text, TCellDataType type, const TLocale& locale) const;
    int FindEnumValue(const QString& text, bool allowNumbers = false) const;
    int EnumCount() const;
    QString EnumText(int value) const;
    QString CellDataToKeyText(const TCellData& cell) const;
    TCellData KeyTextToCellData(const QString& key) const;

    int CompareItems(int item1, int item2) const;  // with the column's direction
    [[noreturn]] void ThrowNoCompare() const;
    Qt::Alignment TextAlignment(TCellDataType type) const;
    TColumnAlignment EffectiveAlignment(TCellDataType type) const;

    // Editing
    bool CanEdit(int item) const;
    TInplaceEditStyle GetEditStyle(int item) const;
    int GetEditLimit(int item) const;
    QStringList GetPicklist(int item) const;
    void SetEditText(int item, const QString& text, const TLocale& locale);  // throws what cannot be read or stored
    TCellState GetCellState(int item, const TLocale& locale) const;
    void RestoreCell(int item, const TCellState& state, const TLocale& locale);  // stores an earlier value again

    // The filter is made on first use, by the type; a column of the owner's own type has none unless NewFilter says so.
    std::function<std::unique_ptr<TGridFilter>(TColumnData&)> NewFilter;
    void SetFilterClass(decltype(NewFilter) make);  // the present filter goes
    TGridFilter* GetFilter();
    TGridFilter* Filter() const { return filter.get(); }
    bool IsFilterActive() const;
    bool FilterItem(int item) const;

    TSearchStatus& SearchStatus();
    bool HasSearchText() const;
    bool HasSearchHistory() const;

    TItemOrder& Order;

private:
    TCellDataType EditType(int item) const;
    TCellDataType SetterType(int item) const;  // EditType as OnGetEditStyle changes it

    bool visible = true;
    int width = 64;
    std::unique_ptr<TGridFilter> filter;
    std::unique_ptr<TSearchStatus> search;
};
