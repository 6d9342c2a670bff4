#include "runner/paperwork/reports_manager.h"

#include <QBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QSplitter>
#include <QToolBar>

#include "base/ask.h"
#include "base/format.h"
#include "reports/database/data_clients.h"
#include "runner/paperwork/reports_register.h"
#include "widgets/system_pictures.h"

TReportsMgr::TReportsMgr(QWidget* parent) : TDbDialog(parent, u"Менеджер отчетов"_s), status(new QLabel) {
    auto* splitter = new QSplitter;
    splitter->setHandleWidth(6);
    splitter->setChildrenCollapsible(false);
    splitter->addWidget(NewGroupList());
    splitter->addWidget(NewReportList());
    splitter->setStretchFactor(1, 1);
    splitter->setSizes({220, 500});
    body->addWidget(splitter, 1);
    body->addWidget(status);
    setMinimumSize(530, 280);
    KeepPlacement(u"TReportsMgr"_s, {760, 400});
    // Not from inside the list's own handling of the click: reading serves events meanwhile.
    connect(Groups, &TListGrid::StateChange, this, &TReportsMgr::FollowGroup, Qt::QueuedConnection);
}

QWidget* TReportsMgr::NewGroupList() {
    Groups->AddField(cdtLongString, u"TOPICNAME"_s, {}, 200, &TNamedRow::Name);
    Groups->horizontalHeader()->hide();
    Groups->verticalHeader()->hide();
    Groups->setMinimumWidth(80);
    Groups->Loaded(u"TReportsMgr"_s);
    return Groups;
}

QWidget* TReportsMgr::NewReportList() {
    TColumnData& mark = Reports->AddField(cdtInt, u"ISDEFAULT"_s, {}, 20, &TReportInGroup::IsDefault);
    mark.OnDrawItem = [this](int item, int, QPainter& painter, const QRect& cell, TDrawState) {
        SystemPicture(SystemCheckBox, Reports->Rows()[item].IsDefault).paint(&painter, cell.adjusted(2, 2, -2, -2));
    };
    Reports->AddField(cdtLongString, u"REPORTNAME"_s, u"Наименование отчета"_s, 287, &TReportInGroup::Name);
    Reports->AddField(cdtSignedInt, u"NCOPIES"_s, u"Кол-во копий"_s, 79, &TReportInGroup::Copies);
    Reports->SetFrozenCols(2);
    Reports->OnItemDblClick = [this](int, int, int) { ToggleDefault(); };

    auto* panel = new QWidget;
    panel->setMinimumWidth(200);
    auto* column = new QVBoxLayout(panel);
    column->setContentsMargins({});
    column->addWidget(NewCommands());
    column->addWidget(Reports, 1);
    Reports->AutoSave = true;
    Reports->Loaded(u"TReportsMgr"_s);
    return panel;
}

QWidget* TReportsMgr::NewCommands() {
    QToolBar* bar = NewCommandBar();
    QAction* add = AddCommand(*bar, {"Action_AddReport", "add", u"&Добавить отчет"_s},
                              [this] { AddReportsToGroup(ChooseReports(this)); });
    QAction* remove =
        AddCommand(*bar, {"Action_DelReport", "remove", u"&Удалить отчет"_s}, [this] { DeleteReportFromGroup(); });
    Reports->EnableWithRow(AddCommand(
        *bar, {"Action_Default", "system/box_set", u"Отчет \"по умолчанию\""_s, u"Установить отчет по умолчанию"_s},
        [this] { ToggleDefault(); }));
    bar->addSeparator();
    AddNavigator(*bar, *Reports);
    AddCommand(*bar, {"nbRefresh", "read_again", u"Обновить данные"_s}, [this] { LoadReports(); });

    Groups->EnableWithRow(add);
    Reports->EnableWithRow(remove);
    SetGridKey(*Reports, add, Qt::Key_Insert);
    SetGridKey(*Reports, remove, Qt::CTRL | Qt::Key_Delete);
    Reports->PopupMenu = new QMenu(this);
    Reports->PopupMenu->addActions({add, remove});
    return bar;
}

bool TReportsMgr::RefreshReportGroups() {
    if (!SystemDataClient.Connect()) return false;
    std::vector<TNamedRow> groups;
    if (TryDb({u"Ошибка обновления списка групп отчетов '%s'.", u"TReportsMgr.RefreshReportGroups"},
              [&] { groups = DbReportGroups(); }) != dbDone)
        return false;
    Groups->ShowRows(std::move(groups));
    FollowGroup();
    return true;
}

// The reports of the group before go first: should the reading fail, they would pass for this group's.
void TReportsMgr::FollowGroup() {
    const std::optional<TNamedRow> current = Groups->Current();
    if (!current || current->Id == group) return;
    group = current->Id;
    status->setText(Format(u"Код: %d", *group));
    Reports->ShowRows({});
    LoadReports();
}

void TReportsMgr::LoadReports() {
    TryDb({u"Ошибка получения перечня отчетов группы: '%s'."},
          [this] { Reports->ShowRows(DbGroupReports(group.value())); });
}

void TReportsMgr::AddReportsToGroup(const std::vector<TStoredReport>& reports) {
    for (const TStoredReport& report : reports) {
        const auto add = [&] {
            if (Reports->IndexOfId(report.Id) >= 0) throw EError(Format(u"%s уже входит в группу", report.Name));
            DbAddReportToGroup(group.value(), report.Id);
        };
        if (ChangeDb({u"Ошибка добавления отчета в группу: '%s'."}, add, [this] { LoadReports(); }) == dbUnreachable)
            return;
        Reports->GotoId(report.Id);
    }
}

void TReportsMgr::DeleteReportFromGroup() {
    const int report = Reports->Current().value().Id;
    if (Ask(akConfirm, u"Удалить отчет из группы?"_s, anYes | anNo) != anYes) return;
    const auto remove = [&] { DbDeleteReportFromGroup(group.value(), report); };
    ChangeDb({u"Ошибка удаления отчета из группы: '%s'."}, remove, [this] { LoadReports(); });
}

void TReportsMgr::ToggleDefault() {
    const std::optional<TReportInGroup> report = Reports->Current();
    if (!report) return;
    const auto mark = [&] { DbSetDefaultReport(group.value(), report->Id, !report->IsDefault); };
    ChangeDb({u"Ошибка установки отчета по умолчанию: '%s'."}, mark, [this] { LoadReports(); });
}

void ShowReportGroups(QWidget* parent) {
    TryDb({u"Ошибка при показе менеджера отчетов: '%s'."}, [parent] {
        TReportsMgr window(parent);
        if (!window.RefreshReportGroups()) return;
        if (window.Groups->Rows().empty())
            Ask(akWarning, u"Не задано ни одной группы отчетов."_s);
        else
            window.exec();
    });
}
