#include "runner/paperwork/reports_select.h"

#include <cmath>

#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QScopeGuard>
#include <QToolBar>

#include "base/disk_file.h"
#include "base/format.h"
#include "frames/kernel/live_project.h"
#include "frames/window/frame_window.h"
#include "grid/dialogs/dialogs.h"
#include "reports/database/data_clients.h"
#include "reports/progress.h"
#include "runner/paperwork/employee_select.h"
#include "widgets/dialog_frame.h"
#include "widgets/placement.h"
#include "widgets/time_span_edit.h"

namespace {

TQvPrint* FindFramePrinter() {
    TQvPrint* first = nullptr;
    if (const TForm_TechKadr* form = CurrentFrame())
        form->Frame().ForEach([&first](TComponent& component) {
            if (!first) first = As<TQvPrint>(&component);
        });
    return first;
}

}  // namespace

// ── The window ──────────────────────────────────────────────────────────────────────────────────────────────────────

TReportsSelect::TReportsSelect(QWidget* parent, TShiftList shifts)
    : TDbDialog(parent, u"Отчеты"_s),
      shiftList(std::move(shifts)),
      edtCopies(new QLineEdit(u"1"_s)),
      status(new QLabel) {
    setWindowFlags(windowFlags() | Qt::CustomizeWindowHint);  // no buttons to minimise and maximise
    Grid->AddField(cdtLongString, u"REPORTNAME"_s, u"Наименование отчета"_s, 300, &TNamedRow::Name);
    Grid->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    Grid->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    Grid->SetPopupMenuInternal(false);
    Grid->Loaded(u"TReportsSelect"_s);
    body->addWidget(NewCommands());
    body->addWidget(NewPeriodCommands());
    body->addWidget(Grid, 1);
    body->addWidget(status);
    Grid->setFocus();
    setMinimumSize(400, 250);
    // The caption holds the period and must be seen whole, and so must the last button in any font.
    resize(std::max(640, sizeHint().width()), 380);
    CenterOnScreen(*this);

    const TDateTime now = PlantNow(), today = std::floor(now);
    shiftList.UpdateCurrent(now);
    ShowPeriod(shiftList.Count() > 0 ? shiftList.CurrentInterval() : TDateRange{today - 1, today});
}

QWidget* TReportsSelect::NewCommands() {
    QToolBar* bar = NewCommandBar(Qt::ToolButtonTextBesideIcon);
    Grid->EnableWithRow(AddCommand(*bar,
                                   {"actPreview", "system/search", u"Просмотр"_s, u"Предварительный просмотр отчета"_s},
                                   [this] { Choose(rcPreview); }));
    Grid->EnableWithRow(
        AddCommand(*bar, {"actPrint", "system/print", u"Печать"_s, u"Печать отчета"_s}, [this] { Choose(rcPrint); }));
    AddCommand(*bar, {"actLoadFromFile", "open", u"Из файла..."_s, u"Загрузка отчета из файла"_s}, [this] {
        const TChosenFile file = AskToOpen(this, u"Выбор файла отчета"_s, u"*.frf"_s, {u"Отчеты (*.frf)"_s});
        if (!file.Name.isEmpty()) AddFile(file.Name);
    });
    bar->addSeparator();
    AddCommand(*bar, {"actClose", "system/close", u"Закрыть"_s, u"Закрыть окно"_s}, [this] { reject(); });
    return bar;
}

QWidget* TReportsSelect::NewPeriodCommands() {
    QToolBar* bar = NewCommandBar(Qt::ToolButtonTextBesideIcon);
    edtCopies->setFixedWidth(48);
    bar->addWidget(new QLabel(u"   Копии : "_s));
    bar->addWidget(edtCopies);
    bar->addSeparator();
    AddCommand(*bar, {"actTimeFilter", "filter", u"Задать отчетный период"_s}, [this] {
        if (TDateRange span = period; SelectInterval(span, this)) ShowPeriod(span);
    });
    bar->addSeparator();
    const bool byShifts = shiftList.Count() > 0;
    AddCommand(*bar, {"actPrevShift", "step_back", byShifts ? u"Предыдущая смена"_s : u"Предыдущие сутки"_s},
               [this] { Step(-1); });
    AddCommand(*bar, {"actNextShift", "step_forward", byShifts ? u"Следующая смена"_s : u"Следующие сутки"_s},
               [this] { Step(1); });
    return bar;
}

void TReportsSelect::Choose(TReportChoice mode) {
    ChoiceMode = mode;
    accept();
}

void TReportsSelect::Step(int direction) {
    if (shiftList.Count() == 0) return ShowPeriod({period.From + direction, period.To + direction});
    direction > 0 ? shiftList.NextShift() : shiftList.PrevShift();
    ShowPeriod(shiftList.CurrentInterval());
}

void TReportsSelect::ShowPeriod(TDateRange span) {
    constexpr QStringView pattern = u"dd.mm.yyyy hh:nn:ss";
    period = span;
    setWindowTitle(
        Format(u"Отчетный период с %s по %s", FormatDateTime(pattern, span.From), FormatDateTime(pattern, span.To)));
}

void TReportsSelect::LoadReports(int topicId) {
    std::vector<TNamedRow> rows;
    const auto take = [&rows](const auto& reports) {
        for (const auto& report : reports) rows.push_back({report.Id, report.Name});
    };
    if (topicId == AllReportsTopic)
        TryDb({u"Ошибка получения перечня отчетов: '%s'."}, [&] { take(DbReports()); });
    else
        TryDb({u"Ошибка получения перечня отчетов группы: '%s'."}, [&] { take(DbGroupReports(topicId)); });
    ShowRows(std::move(rows));
}

// The database counts from 1, so a number below 0 marks a file.
void TReportsSelect::AddFile(const QString& fileName) {
    std::vector<TNamedRow> rows = Grid->Rows();
    const int id = -1 - int(rows.size());
    rows.push_back({id, fileName});
    ShowRows(std::move(rows));
    Grid->GotoId(id);
}

void TReportsSelect::ShowRows(std::vector<TNamedRow> rows) {
    status->setText(RecordCountText(int(rows.size())));
    Grid->ShowRows(std::move(rows));
}

int TReportsSelect::Copies() const {
    const int copies = edtCopies->text().trimmed().toInt();
    if (copies < 1) throw EConvertError(Format(u"'%s' не является числом копий", edtCopies->text()));
    return copies;
}

QByteArray TReportsSelect::ReadReportBody() const {
    const TNamedRow row = Grid->Current().value();
    if (row.Id < 0) return ReadWholeFile(row.Name);
    QByteArray text;
    if (TryDb({u"Ошибка чтения тела отчета из БД: '%s'."}, [&] { text = DbReport(row.Id).Body; }) != dbDone)
        throw EAbort();
    return text;
}

QString RecordCountText(int count) {
    const int k = count > 20 ? count % 20 : count;
    return QString::number(count) + (k == 1 ? u" запись"_s : k >= 2 && k <= 4 ? u" записи"_s : u" записей"_s);
}

bool SelectInterval(TDateRange& span, QWidget* parent) {
    TDialogFrame dialog(parent, u"Установка интервалов"_s, u"&Установить"_s, u"&Отменить"_s);
    auto* edit = new TTimeSpanEdit(new QLabel(u"Начало периода"_s), new QLabel(u"Конец периода"_s));
    edit->SetSpan(span);
    dialog.Body->addWidget(edit);
    dialog.OnApply = [&] {
        if (edit->Span().To < edit->Span().From) throw EError(u"Дата начала интервала больше даты его окончания"_s);
        span = edit->Span();
    };
    return dialog.exec() == QDialog::Accepted;
}

// ── The print command ───────────────────────────────────────────────────────────────────────────────────────────────

TReportChoice SelectReport(QWidget* parent, int topicId, TParams& params, QString& reportName, int& copies,
                           QByteArray& body) {
    TReportsSelect window(parent, LiveShifts());
    window.LoadReports(topicId);
    if (window.exec() != QDialog::Accepted) return rcCancel;
    params.Set(u"Date1"_s, TReportMoment{window.Period().From});
    params.Set(u"Date2"_s, TReportMoment{window.Period().To});
    copies = window.Copies();
    reportName = window.Grid->Current().value().Name;
    body = window.ReadReportBody();
    return window.ChoiceMode;
}

void PrintCurrentFrame(TQvPrint& own, QWidget* parent) {
    static bool isPrinting = false;  // a second command would disconnect the database under the first
    if (TReportProgress::MustWait() || isPrinting) return;
    const TScoped printing(isPrinting, true);
    if (!TechDataClient.Connect()) return;
    const auto disconnect = qScopeGuard([] { TechDataClient.Disconnect(); });

    TQvPrint* printer = FindFramePrinter();
    if (!printer) {
        printer = &own;
        own.TopicId = AllReportsTopic;
    }
    printer->OnChoiceReport = std::bind_front(SelectReport, parent);
    GuardedReport([printer] { printer->ChooseAndRun(); });
}
