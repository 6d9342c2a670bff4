// The page "Ссылки": where each reference of the working copy points, its trust mode, and who may change it.
#pragma once

#include "forms/core/draft.h"
#include "grid/view/tab_list_grid.h"

class TFbRefsProp final : public QWidget {
    Q_OBJECT
public:
    TFbRefsProp(TPlantAccess& access, TFBDraft& draft);
    TTabListGrid* const Grid;

    void Refresh();

private:
    TColumnData& AddColumn(TCellDataType type, const QString& ident, const QString& caption, int width,
                           std::function<TCellData(int n, const TRefInfo&)> cell);
    void MakeEditable(TColumnData& column, bool (*mayEdit)(const TFB&, int));
    void AddLinkColumn();
    void AddTrustColumns();
    void SetLink(int n, TFBAddr target);
    void SetTrust(TColumnData& column, int n, const QString& text);
    TRefInfo Info(int n) const;

    TPlantAccess& access;
    TFBDraft& draft;
    std::tuple<std::vector<TFBAddr>, quint32, int> seen;  // references, trust modes, access level
};
