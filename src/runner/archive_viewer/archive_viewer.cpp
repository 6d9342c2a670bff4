#include "runner/archive_viewer/archive_viewer.h"

#include <QCloseEvent>
#include <QFileDialog>
#include <QLabel>
#include <QPointer>
#include <QScopeGuard>
#include <QStatusBar>
#include <QTimer>
#include <QToolBar>
#include <QToolButton>

#include "archive/arc_reader.h"
#include "archive/archive_project.h"
#include "base/ask.h"
#include "base/disk_file.h"
#include "base/format.h"
#include "exchange/plant_settings.h"
#include "frames/kernel/live_project.h"
#include "frames/window/screen_room.h"
#include "grid/dialogs/dialogs.h"
#include "grid/export/table_export.h"
#include "grid/pages/action_module.h"
#include "widgets/icon.h"
#include "widgets/look.h"
#include "widgets/screen_locale.h"

namespace {

constexpr TDateTime stepWithoutShifts = 1.0 / 24, oneMsec = 1.0 / 86'400'000;
constexpr QStringView viewerSection = u"TFormArchGrid";

QPointer<TFormArchGrid> openViewer;

QString WithInterval(QStringView text, TDateRange span, QStringView format = u"dd-mmm-yyyy hh:nn:ss") {
    return Format(text, FormatDateTime(format, span.From, ScreenLocale), FormatDateTime(format, span.To, ScreenLocale));
}

// The worker's part. Nothing when no file of the span gives a project; throws when the read fails.
std::shared_ptr<TEventTable> ReadEvents(const QString& root, const TArcReadFilter* filter, TDateRange span,
                                        const std::stop_token& stop) {
    if (span.From >= span.To) return {};
    TArcReader reader(root, stop);
    const auto [hour, initSection] = reader.InitSectionAt(aeLast, span);
    reader.Project = LoadProjectFromArchive(initSection);
    reader.KeepsFormer = true;
    TArcReadData data;
    TDateTime initTime = 0;
    if (!reader.ReadData(data, filter, span.From, span.To, initTime) && !reader.ErrorText.isEmpty())
        throw EArcError(reader.ErrorText);
    if (stop.stop_requested() || initTime == 0 || !reader.Project) return {};
    return std::make_shared<TEventTable>(std::move(data), reader.Project, hour, initSection);
}

}  // namespace

TFormArchGrid& ShowArchiveViewer() {
    if (!openViewer) {
        openViewer = new TFormArchGrid;
        openViewer->setAttribute(Qt::WA_DeleteOnClose);
    }
    openViewer->show();
    return *openViewer;
}

void CloseArchiveViewer() {
    delete openViewer;
}

TFormArchGrid::TFormArchGrid() {
    setWindowTitle(u"Технологический архив"_s);
    new TEndAboveList(*this);                 // over the newest rows, it would hide what explains the alarm
    setContextMenuPolicy(Qt::NoContextMenu);  // Qt's own would offer to hide the tool bar
    setCentralWidget(ArchGrid);
    BuildToolBar();
    BuildStatusBar();
    BuildGridMenu();
    LoadLayout();
    Guarded([this] { CheckArchive([this] { StartRead(); }); });
}

TFormArchGrid::~TFormArchGrid() {
    hide();
    Guarded([this] { helper->SaveGridSettings(); });
    TSettings own = ArcViewerSettings().Sub(viewerSection);
    own.SetBytes(u"Placement", saveGeometry());
    ArchGrid->SaveColumns(own);
}

void TFormArchGrid::closeEvent(QCloseEvent* e) {
    e->setAccepted(!readingEvents);
    if (!e->isAccepted()) return;
    read.Abandon();
    reportModule.Report.Cancel();
}

// ── The window's parts ──────────────────────────────────────────────────────────────────────────────────────────────

void TFormArchGrid::BuildToolBar() {
    QToolBar* bar = addToolBar(QString());
    bar->setMovable(false);
    const auto add = [&](const char* name, const char* icon, const QString& caption, std::function<void()> run) {
        QAction* action = bar->addAction(NamedIcon(icon), caption, this, [run = std::move(run)] { Guarded(run); });
        action->setObjectName(QLatin1StringView(name));
        return action;
    };
    const auto withBounds = [this](std::function<void()> then) { return [=, this] { CheckArchive(then); }; };

    bar->addSeparator();
    idleActions << add("ActionCallFilter", "filter", u"Фильтры"_s, withBounds([this] { CallFilter(); }));
    bar->addSeparator();
    idleActions << add("ActionMoveBackWard", "step_back", u"Листать назад"_s, withBounds([this] { Step(drBack); }));
    idleActions << add("ActionMoveForward", "step_forward", u"Листать вперед"_s,
                       withBounds([this] { Step(drForward); }));
    idleActions << add("ActionReRead", "read_again", u"Перечитать архив"_s, withBounds([this] { StartRead(); }));
    bar->addSeparator();
    dataActions << add("ActionExport", "save", u"Экспорт в файл"_s, [this] { AskToExportText(); });
    dataActions.last()->setVisible(false);
    bar->addWidget(NewReportButton());
    add("ActionGridSetting", "sliders", u"Настройка таблицы"_s, [this] { ArchGrid->EditVisibleColumns(); });
    dataActions << add("ActionSavePrj", "save", u"Сохранить проект..."_s, [this] { AskToSaveProject(); });
    dataActions.last()->setToolTip(u"Сохранить проект"_s);
    bar->addSeparator();
    add("ActionClose", "system/close", u"Закрыть"_s, [this] { close(); });
}

QWidget* TFormArchGrid::NewReportButton() {
    auto* menu = new TOrvPopupMenu(this);
    // The window may be closed during a run, so the run begins when the menu and its button have done their work.
    const auto add = [&](const char* name, const QString& caption, std::function<void()> run) {
        QAction* action = menu->addAction(caption);
        action->setObjectName(QLatin1StringView(name));
        connect(
            action, &QAction::triggered, this, [run] { GuardedReport(run); }, Qt::QueuedConnection);
        return action;
    };
    idleActions << add("ActionLookReport", u"Просмотр"_s, [this] { reportModule.Report.Show(); });
    dataActions << add("ActionPrintReport", u"Печать"_s, [this] { reportModule.Report.Print(); });

    auto* button = new QToolButton;
    button->setIcon(NamedIcon("system/print"));
    button->setText(u"Печать отчета"_s);
    button->setToolTip(button->text());
    button->setAutoRaise(true);
    button->setMenu(menu);
    button->setPopupMode(QToolButton::InstantPopup);
    return button;
}

void TFormArchGrid::BuildStatusBar() {
    const auto addPanel = [this](int width, int stretch = 0) {
        auto* panel = new QLabel;
        panel->setTextFormat(Qt::PlainText);
        panel->setMinimumWidth(width);
        statusBar()->addWidget(panel, stretch);
        return panel;
    };
    countPanel = addPanel(200);
    addPanel(25);
    clockPanel = addPanel(110);
    setPanel = addPanel(50, 1);
    setPanel->setIndent(25);
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, &TFormArchGrid::UpdateStatus);
    timer->start(1000);
}

void TFormArchGrid::BuildGridMenu() {
    auto* menu = new TOrvPopupMenu(this);
    menu->addAction(u"Копировать в буфер обмена"_s, this, [this] { Guarded([this] { CopyGridRows(*ArchGrid); }); });
    menu->addAction(u"Сохранить в файл"_s, this, [this] { Guarded([this] { ExportGridToFile(*ArchGrid); }); });
    ArchGrid->PopupMenu = ArchGrid->PopupMenuAux = ArchGrid->PopupMenuMark = menu;
}

void TFormArchGrid::LoadLayout() {
    resize(1100, 600);
    // At the very first opening the columns keep the widths that fit their texts.
    if (const TSettings own = ArcViewerSettings().Sub(viewerSection); own.Exists()) {
        restoreGeometry(own.GetBytes(u"Placement"));
        ArchGrid->RestoreColumns(own);
    }
    helper = new TPageHelper(this, ArchGrid);
    helper->IniStorage = ArcViewerSettings();
    helper->IniSection = u"ArchGrid"_s;
    helper->OnLoadSettings = [this](const TSettings& from) {
        if (HasFilterSettings(ArchGrid->Items, from)) ArchGrid->LoadSettings(from, gsSorting | gsFilters);
        ArchGrid->ForgetTimeFilter();
    };
    helper->OnSaveSettings = [this](TSettings& to) { ArchGrid->SaveSettings(to, gsSorting | gsFilters); };
    helper->LoadGridSettings();
}

void TFormArchGrid::UpdateStatus() {
    const int shown = ArchGrid->Items.VisibleItemCount(), hidden = ArchGrid->Items.ItemCount() - shown;
    countPanel->setText(Format(u"  Количество записей %d", shown) +
                        (hidden > 0 ? Format(u", скрыто фильтрами %d", hidden) : QString()));
    clockPanel->setText(FormatDateTime(u"dd.mm.yyyy hh:mm:ss", Now()));
}

// The busy state follows from the read itself, so a read that could not be started leaves none behind.
void TFormArchGrid::UpdateActions() {
    for (QAction* action : std::as_const(idleActions)) action->setEnabled(!Busy());
    for (QAction* action : std::as_const(dataActions)) action->setEnabled(!Busy() && ArchGrid->Events());
    readingEvents = readingEvents && Busy();
    ArchGrid->setEnabled(!readingEvents);
    setCursor(Busy() ? Qt::WaitCursor : Qt::ArrowCursor);
    if (!Busy()) ArchGrid->setFocus();
    UpdateStatus();
}

// ── Choosing the interval ───────────────────────────────────────────────────────────────────────────────────────────

void TFormArchGrid::CheckArchive(std::function<void()> then) {
    const auto update = qScopeGuard([this] { UpdateActions(); });
    read.Start(
        [place = TArchivePlace::Present()](std::stop_token stop) {
            const QString root = place.Find();
            return std::pair(root, TArcReader(root, std::move(stop)).GetArcBounds());
        },
        [this, then = std::move(then)](auto result) {
            UpdateActions();
            const auto [root, found] = result.get();
            bounds = found;
            if (bounds.From == 0 || bounds.To == 0) throw EArcError(NoArchiveText(root));
            if (const TDateTime end = EndOfPast(bounds, PlantNow(), IsConnected()); interval.To == 0)  // at first
                SetInterval({end - stepWithoutShifts, end});
            then();
        });
}

void TFormArchGrid::SetInterval(TDateRange span) {
    interval = span;
    setWindowTitle(WithInterval(u"Технологический архив с %s по %s ", span, u"dd.mm.yyyy hh:nn"));
}

void TFormArchGrid::ReadIfInArchive(TDateRange span) {
    SetInterval(span);
    if (span.From <= bounds.To && span.To >= bounds.From) return StartRead();
    Ask(akWarning, WithInterval(u"Указанный временной интервал (с %s до %s) находится за границами архива.", span));
}

void TFormArchGrid::Step(TDirection direction) {
    if (shifts.Count() == 0) {
        const TDateTime step = int(direction) * stepWithoutShifts;
        return ReadIfInArchive({interval.From + step, interval.To + step});
    }
    shifts.UpdateCurrent(lastRead.To - oneMsec);  // an interval that ends with a shift ends in that one
    // From a part of a shift, like the hour that is shown at first, a step forward leads to the whole of it.
    if (direction == drBack)
        shifts.PrevShift();
    else if (shifts.CurrentInterval().To <= lastRead.To + oneMsec)
        shifts.NextShift();
    ReadIfInArchive(shifts.CurrentInterval());
}

void TFormArchGrid::CallFilter() {
    TDateRange span = interval;
    if (ExecuteArcFilter(this, span, activeFilter, project ? project : std::make_shared<TProject>()))
        ReadIfInArchive(span);
}

// ── Reading ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFormArchGrid::StartRead() {
    const auto update = qScopeGuard([this] { UpdateActions(); });
    reportModule.Report.Cancel();
    ArchGrid->ShowEvents(nullptr);
    project.reset();
    lastRead = interval;
    setPanel->setText(activeFilter ? activeFilter->SetName : QString());
    readingEvents = true;
    read.Start(
        [place = TArchivePlace::Present(), filter = activeFilter, span = interval](const std::stop_token& stop) {
            return ReadEvents(place.Find(), filter ? &filter->Fields : nullptr, span, stop);
        },
        [this](auto result) {
            UpdateActions();
            std::shared_ptr<TEventTable> events;
            try {
                events = result.get();
            } catch (const std::exception& e) {
                throw EArcError(u"Ошибка чтения архива:"_s + QString::fromUtf8(e.what()));
            }
            ReadingFinished(std::move(events));
        });
}

// Without a project the shifts stay as they were, so that stepping goes on shift by shift through a gap.
void TFormArchGrid::ReadingFinished(std::shared_ptr<TEventTable> events) {
    if (!events) {
        Ask(akInfo,
            WithInterval(u"За указанный временной интервал (с %s до %s) отсутствуют архивные файлы.", interval));
        return;
    }
    project = events->Project;
    shifts = project->Shifts ? *project->Shifts : TShiftList();
    if (events->Count() == 0) {
        Ask(akInfo,
            WithInterval(u"За указанный временной интервал (с %s до %s) события в архиве отсутствуют.", interval));
        return;
    }
    ArchGrid->ShowEvents(std::move(events));
    UpdateActions();
}

// ── Files ───────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFormArchGrid::AskToSaveProject() {
    const QString proposed = QFileInfo(GetArcName(ArchGrid->Events()->InitTime)).completeBaseName() + u".QXP"_s;
    const TChosenFile file =
        AskToSave(this, u"Сохранить проект"_s, QDir::current().filePath(proposed), {u"Файлы проекта (*.qxp)"_s});
    if (!file.Name.isEmpty()) SaveProject(file.Name);
}

// The image as it stands in the archive: the loaded project holds the values of whichever rows were painted.
void TFormArchGrid::SaveProject(const QString& fileName) const {
    WriteWholeFile(fileName, ArchGrid->Events()->ProjectImage());
}

void TFormArchGrid::AskToExportText() {
    QFileDialog dialog(this, u"Экспорт в файл"_s);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.setDefaultSuffix(u"txt"_s);
    if (dialog.exec() != QDialog::Accepted) return;
    const QString name = dialog.selectedFiles().value(0);
    if (!QFile::exists(name) || Ask(akWarning, Format(u"Файл %s существует, переписать?", name), anYes | anNo) == anYes)
        ExportText(name);
}

void TFormArchGrid::ExportText(const QString& fileName) const {
    const TShownCursor wait(Qt::WaitCursor);
    WriteWholeFile(fileName, TextFileBytes(EventsAsText(*ArchGrid->Events(), ArchGrid->Items.VisibleItems())));
}
