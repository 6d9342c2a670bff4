// The fields of one block in a list: names, kinds, values, and the flags that say what is archived, what is sent up and
// who may edit. Where the program runs the project alone, fields are also grafted and taken off here.
#pragma once

#include "forms/fields/field_cells.h"
#include "grid/view/tab_list_grid.h"

class TFBVect;
class TPageHelper;

class TFBGridForm final : public QWidget {
    Q_OBJECT
public:
    // With a draft the values are the edited ones; without, those of the live block, which an edit changes at once.
    TFBGridForm(TPlantAccess& access, TFB& fb, TFBDraft* draft = nullptr);
    ~TFBGridForm() override;
    TTabListGrid* const Grid;

    void SetFilterMask(quint32 properties);  // fields whose access kind has one of them; 0: all
    void ShowFlagsLayout();
    void Refresh();  // paints what has changed
    QSize sizeHint() const override;

private:
    enum TFlag { flArchive, flTransfer, flLevel };  // each is also its bit in TFieldState::StateFlags

    TFieldPlace FieldOf(int item) const { return {&fb, item + 1, draft}; }
    TColumnData& AddColumn(TCellDataType type, const QString& ident, const QString& caption, int width,
                           std::function<TCellData(int n)> cell);
    void AddColumns();
    void LoadLayout(const QString& kind);
    std::vector<int> Layout() const;
    void AddFlagColumn(TFlag flag, const QString& ident, const QString& caption, const QString& hint);
    void Paint(int item, TDrawState state, TCellLook& look) const;
    bool HasFlag(int n, TFlag flag) const;
    void SetFlag(int n, TFlag flag, std::optional<quint8> value);  // nothing: the default of the type
    void ClearFlags(std::initializer_list<TFlag> flags);
    void AddMenu();
    void AddGraftItems(QMenu& menu);
    void OfferVectors(QMenu& menu, int n);
    void AddExtension(TFBVect& vector, int n);
    void DeleteExtension(int n);

    TPlantAccess& access;
    TFB& fb;
    TFBDraft* const draft;
    TPageHelper* const helper;
    quint32 filterMask = 0;
    std::optional<std::vector<int>> loadedLayout;
    std::vector<TCellData> seen;  // what was painted: value and level of each field, then the access level
};
