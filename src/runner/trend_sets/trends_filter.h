// The dialog in which sets of trends are made and chosen. A set lives in the system database and names its curves by
// numbers, so it outlasts a renamed block, and the dialog a lost link.
#pragma once

#include "frames/kernel/data_source.h"
#include "reports/database/system_tables.h"
#include "runner/database/db_window.h"

class QComboBox;
class QRadioButton;

// A chosen set, on its way to the window that shows it.
struct TGraphObj {
    QString Name = {};
    QStringList Items = {};  // "K1.Mill.Load.XT"
    bool IsHistory = true;
};

class TTrendsFilter final : public TDbDialog {
public:
    TTrendsFilter(QWidget* parent, const TGraphObj& last);

    // Goes to the set of this number, else to the first of this name; without either, to the first of all.
    void RefreshGroupList(const QString& name, int id = 0);
    void AddSet(const QString& name);
    void RenameSet(const QString& name);
    void InsertTrend(const QString& fieldPath);
    void EditTrend(const QString& fieldPath);
    TGraphObj Chosen() const;  // without the curves that the project lacks

    TRowsGrid<TCurveRow>* const Curves = new TRowsGrid<TCurveRow>(u"grid_TrendCurves"_s);

private:
    QLayout* NewSetRow();
    QLayout* NewCurveRow();
    void FollowSet();
    void LoadCurves();
    void ChangeCurves(const TDbFailure& failure, const std::function<void()>& change);
    void DeleteSet();
    void DeleteTrend();
    QString ChooseField();  // empty when the user leaves

    QComboBox* const cmbTrendGroups;
    QRadioButton* const history;
    QList<QAction*> setActions;  // enabled while a set is selected
    std::optional<int> set;      // whose curves are listed
    TTagNotify notify;
};

bool Edit_GraphList(TGraphObj& graph, QWidget* parent);
bool CheckLinkForTrends();  // warns when there is none
