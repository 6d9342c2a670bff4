#include "runner/paperwork/reports_register.h"

#include <QBoxLayout>
#include <QMenu>
#include <QPushButton>
#include <QToolBar>

#include "base/ask.h"
#include "base/disk_file.h"
#include "base/folders.h"
#include "base/format.h"
#include "grid/dialogs/dialogs.h"
#include "reports/database/data_clients.h"

namespace {

constexpr QStringView templateFileKind = u"Файлы отчетов (*.FRF)";

// The name without its folder, up to where its extension first stands.
QString ReportNameFromFile(const QString& fileName) {
    const QFileInfo file(fileName);
    return file.suffix().isEmpty() ? file.fileName() : file.fileName().section(u'.' + file.suffix(), 0, 0);
}

bool ConfirmOlderReport() {
    return Ask(akWarning,
               u"Новый отчет имеет ту же либо более раннюю дату редактирования,\n"
               u"чем отчет находящийся в базе данных. Продолжить?"_s,
               anYes | anNo) == anYes;
}

void SetFileMoment(const QString& fileName, TDateTime moment) {
    QFile file(fileName);
    if (!file.open(QFile::Append) || !file.setFileTime(ClockOfMoment(moment), QFile::FileModificationTime))
        throw EInOutError(Format(u"%s: %s", fileName, file.errorString()));
}

}  // namespace

TReportsRegister::TReportsRegister(QWidget* parent, TRole role) : TDbDialog(parent, u"Регистрация отчетов системы"_s) {
    Grid->AddField(cdtLongString, u"REPORTNAME"_s, u"Наименование отчета"_s, 297, &TStoredReport::Name).Color =
        QColor(0xE2, 0xEC, 0xFC);
    Grid->AddField(
            cdtDateTime, u"DATEEDIT"_s, u"Дата изменения"_s, 140,
            [](const TStoredReport& report) { return report.Edited == 0 ? TCellData() : TCellData(report.Edited); })
        .DateFormat = u"dd.mm.yyyy hh:nn:ss"_s;
    Grid->SetOptions(goRowSelect | goMarking);
    Grid->SetFrozenCols(1);
    body->addWidget(NewCommands());
    body->addWidget(Grid, 1);
    Grid->AutoSave = true;
    Grid->Loaded(u"TReportsRegister"_s);
    Grid->setFocus();

    if (role == rrPick) {
        AddButton(u"&Выбрать"_s, [this] {
            if (Grid->Current()) accept();
        })->setDefault(true);
        AddButton(u"&Отмена"_s, [this] { reject(); });
    } else {
        AddButton(u"Закрыть"_s, [this] { accept(); });
    }
    setMinimumSize(400, 270);
    KeepPlacement(u"TReportsRegister"_s, {620, 400});
}

QWidget* TReportsRegister::NewCommands() {
    QToolBar* bar = NewCommandBar();
    AddNavigator(*bar, *Grid);
    AddCommand(*bar, {"nbRefresh", "read_again", u"Обновить данные"_s}, [this] { RefreshReportsList(); });
    bar->addSeparator();
    QAction* add =
        AddCommand(*bar, {"Action_AddReport", "add", u"&Зарегистрировать отчет"_s}, [this] { AskToSetReport(rsAdd); });
    QAction* remove = AddCommand(*bar, {"Action_DelReport", "remove", u"&Удалить отчет"_s}, [this] { DeleteReport(); });
    QAction* replace = AddCommand(*bar, {"Action_EditReport", "open", u"Изменить отчет"_s, u"Изменить отчет"_s},
                                  [this] { AskToSetReport(Grid->Current() ? rsReplace : rsAdd); });
    replace->setIconText(u"Заменить отчет"_s);
    bar->addSeparator();
    QAction* save =
        AddCommand(*bar, {"Action_SaveReport", "save", u"Сохранение отчета"_s, u"Сохранение отчета на диске"_s},
                   [this] { AskToSaveReport(); });
    AddCommand(*bar,
               {"Action_AutoRefresh", "set_add", u"Обновить из каталога"_s,
                u"Обновить базу данных отчетами из выбранного каталога"_s},
               [this] {
                   if (dirDialog.Execute(this)) RefreshFromFolder(dirDialog.Directory);
               });

    Grid->EnableWithRow(remove);
    Grid->EnableWithRow(save);
    SetGridKey(*Grid, add, Qt::Key_Insert);
    SetGridKey(*Grid, remove, Qt::CTRL | Qt::Key_Delete);
    SetGridKey(*Grid, save, Qt::Key_F2);
    Grid->PopupMenu = new QMenu(this);
    Grid->PopupMenu->addActions({add, replace, remove});
    Grid->PopupMenu->addSeparator();
    Grid->PopupMenu->addAction(save);
    return bar;
}

bool TReportsRegister::RefreshReportsList() {
    return SystemDataClient.Connect() && ReloadList();
}

bool TReportsRegister::ReloadList() {
    return TryDb({u"Ошибка обновления списка отчетов '%s'.", u"TReportsRegister.RefreshReportsList"},
                 [this] { Grid->ShowRows(DbReports()); }) == dbDone;
}

void TReportsRegister::AskToSetReport(TStoreMode mode) {
    const TChosenFile file = AskToOpen(this, u"Файлы отчетов"_s, DataFolders().value(0), {templateFileKind.toString()});
    if (!file.Name.isEmpty()) SetReport(file.Name, mode);
}

TDbOutcome TReportsRegister::SetReport(const QString& fileName, TStoreMode mode) {
    const QFileInfo file(fileName);
    if (!file.isFile()) {
        Ask(akError, fileName.isEmpty() ? u"Файл отчета не задан."_s : u"Файл отчета не найден."_s);
        return dbRefused;
    }
    TStoredReport report{.Name = ReportNameFromFile(fileName), .Edited = MomentOfClock(file.lastModified())};
    if (report.Name.isEmpty()) return dbRefused;
    if (mode == rsReplace) {
        const TStoredReport stored = Grid->Current().value();
        if (stored.Edited >= report.Edited && !ConfirmOlderReport()) return dbRefused;
        report.Id = stored.Id;
    }
    const auto store = [&] {
        report.Body = ReadWholeFile(fileName);
        mode == rsReplace ? DbReplaceReport(report) : void(report.Id = DbAddReport(report));
    };
    const TDbOutcome outcome = ChangeDb({u"%s", u"TReportsRegister.SetReport"}, store, [this] { ReloadList(); });
    Grid->GotoId(report.Id);
    return outcome;
}

void TReportsRegister::RefreshFromFolder(const QString& folder) {
    // Every row must be within the cursor's reach, and none may be missing that another workstation has added.
    Grid->Items.ShowAll();
    Grid->Items.ClearAllFilters();
    if (!ReloadList()) return;
    for (const QFileInfo& file : QDir(folder).entryInfoList({u"*.frf"_s}, QDir::Files)) {
        const auto known = std::ranges::find(Grid->Rows(), ReportNameFromFile(file.fileName()), &TStoredReport::Name);
        const TStoreMode mode = known == Grid->Rows().end() ? rsAdd : rsReplace;
        if (mode == rsReplace) Grid->GotoId(known->Id);
        if (SetReport(file.filePath(), mode) == dbUnreachable) return;
    }
}

void TReportsRegister::DeleteReport() {
    const int id = Grid->Current().value().Id;
    if (Ask(akWarning, u"Вы действительно хотите удалить отчет?"_s, anYes | anNo) != anYes) return;
    ChangeDb(
        {u"%s", u"Action_DelReportExecute"}, [id] { DbDeleteReport(id); }, [this] { ReloadList(); });
}

void TReportsRegister::AskToSaveReport() {
    const QString name = Grid->Current().value().Name.replace(u'/', u'_') + u".frf"_s;
    const TChosenFile file = AskToSave(this, u"Сохранение отчета на диске"_s,
                                       QDir(DataFolders().value(0)).filePath(name), {templateFileKind.toString()});
    if (!file.Name.isEmpty()) SaveReport(file.Name);
}

void TReportsRegister::SaveReport(const QString& fileName) {
    TryDb({u"%s", u"Action_SaveReportExecute"}, [&] {
        const TStoredReport report = DbReport(Grid->Current().value().Id);
        WriteWholeFile(fileName, report.Body);
        if (report.Edited != 0) SetFileMoment(fileName, report.Edited);
    });
}

std::vector<TStoredReport> TReportsRegister::Picked() const {
    std::vector<TStoredReport> picked;
    const auto take = [&](int item) {
        const TStoredReport& report = Grid->Rows()[item];
        if (std::ranges::count(picked, report.Id, &TStoredReport::Id) == 0) picked.push_back(report);
    };
    for (const TMark& mark : Grid->Items.Marks) take(mark.Item);
    if (Grid->Current()) take(Grid->GetCurrentItem());
    return picked;
}

void ShowReportsRegister(QWidget* parent) {
    TryDb({u"Ошибка чтения перечня отчетов системы '%s'.", u"ShowReportsRegister"}, [parent] {
        TReportsRegister window(parent, TReportsRegister::rrManage);
        if (window.RefreshReportsList()) window.exec();
    });
}

std::vector<TStoredReport> ChooseReports(QWidget* parent) {
    TReportsRegister window(parent, TReportsRegister::rrPick);
    if (!window.RefreshReportsList() || window.exec() != QDialog::Accepted) return {};
    return window.Picked();
}
