#include "runner/main_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileInfo>
#include <QScreen>

#include "base/ask.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/log.h"
#include "base/pattern.h"
#include "exchange/plant_settings.h"
#include "forms/fields/edit_rules.h"
#include "frames/kernel/live_project.h"
#include "frames/window/frame_files.h"
#include "frames/window/frame_window.h"
#include "reports/database/data_clients.h"
#include "reports/progress.h"
#include "reports/qv_print.h"
#include "runner/alerter.h"
#include "runner/archive_viewer/archive_viewer.h"
#include "runner/menu_commands.h"
#include "runner/strip_bar.h"
#include "runner/trend_sets/look_graph.h"
#include "widgets/dialogs_on_top.h"
#include "widgets/placement.h"
#include "widgets/system_pictures.h"

namespace {

QString FolderOf(const QString& file) {
    return QFileInfo(file).path();
}

// Logs why a file could not be loaded, and keeps the reason for a box.
void TryToLoad(const std::function<void()>& load, QStringList& problems) {
    try {
        load();
    } catch (const EAbort&) {
    } catch (const EError& e) {
        LogMessage(e.Message, llError);
        problems += e.Message;
    }
}

}  // namespace

TProto_RunTime::TProto_RunTime() : QvPrint(New<TQvPrint>()), bar(new TStripBar(this)), queries(QueryDataClients) {
    QvPrint->Report.PrintIfEmpty = true;
    setWindowTitle(u"Система управления"_s);
    setAttribute(Qt::WA_AlwaysShowToolTips);  // a frame has the keyboard while the mouse is here
    new TDialogsOnTop(this);
    KeepInSight(this);
    new TRoomKeeper(*this);
    KeepPlaced(*this, [this](const QRect& room) {
        move(room.topLeft());
        resize(room.width(), 0);
        FitHeight();
    });
    starter.setSingleShot(true);
    connect(&starter, &QTimer::timeout, this, [this] { Guarded([this] { StartWork(); }); });
    timer.setInterval(1000);
    connect(&timer, &QTimer::timeout, this, [this] {
        UpdateCaption();
        ShowLinkState();
    });
    shiftTimer.setInterval(1000);
    connect(&shiftTimer, &QTimer::timeout, this, [this] { Guarded([this] { AskForEmployee(); }); });
}

TProto_RunTime::~TProto_RunTime() {
    StopWork();
}

void TProto_RunTime::showEvent(QShowEvent* e) {
    QWidget::showEvent(e);
    if (std::exchange(started, true)) return;
    starter.start(1000);  // for a strip that is not painted, as behind a locked screen
}

// Frames take the place below the strip, which is known only when the window manager has put the strip on the screen.
void TProto_RunTime::paintEvent(QPaintEvent*) {
    if (starter.isActive()) starter.start(0);
}

void TProto_RunTime::FitHeight() {
    bar->Arrange(width());
    setFixedHeight(bar->height());
}

void TProto_RunTime::resizeEvent(QResizeEvent* e) {
    QWidget::resizeEvent(e);
    FitHeight();
}

// ── Start and stop ──────────────────────────────────────────────────────────────────────────────────────────────────

void TProto_RunTime::StartWork() {
    Assert(!link);
    if (!InitTopLevelSettings()) return;                  // an empty strip: nothing else can be started
    if (!ConfirmMenuFile()) return QApplication::exit();  // quit would close this window, which asks once more
    QStringList problems;
    TryToLoad([this] { LoadMenu(); }, problems);
    SystemDataClient.TakePlantSettings();
    link = std::make_unique<TPlantLink>();
    CreateAlerter(link->Cache);
    ShowAlerter();
    TryToLoad([this] { OpenMainFrame(); }, problems);
    link->Cache.Start();
    timer.start();
    shiftTimer.start();
    UpdateCaption();
    // The boxes come last: the link and the alarms must not wait until somebody answers them.
    for (const QString& problem : problems) Ask(akError, problem);
}

void TProto_RunTime::StopWork() {
    timer.stop();
    shiftTimer.stop();
    QvPrint->Report.Cancel();
    CloseLookGraphics();
    CloseArchiveViewer();
    FreeAlerter();
    link.reset();
    ClearMenu();
    bar->ShowLink(linkState = lsUp);
}

void TProto_RunTime::RestartSoon() {
    AfterReports([this] {
        CloseAllFrames();
        StopWork();
        StartWork();
    });
}

// A report under way stands on what is about to go, down to the menu whose click began it. So it is cancelled, and has
// ended before the rest goes.
void TProto_RunTime::AfterReports(std::function<void()> then) {
    TReportProgress::CancelWork();
    QTimer::singleShot(TReportProgress::IsRunning() ? 50 : 0, this, [this, then = std::move(then)] {
        TReportProgress::IsRunning() ? AfterReports(then) : void(Guarded(then));
    });
}

void TProto_RunTime::closeEvent(QCloseEvent* e) {
    e->setAccepted(mayEnd || Ask(akWarning, u"Завершить работу приложения?"_s, anYes | anNo) == anYes);
    if (!e->isAccepted()) return;
    if (TReportProgress::IsRunning()) {
        e->ignore();
        mayEnd = true;
        return AfterReports([this] { close(); });
    }
    CloseAllFrames();
    StopWork();
    QApplication::quit();
}

// ── Menu ────────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TProto_RunTime::ConfirmMenuFile() {
    const QString& stored = PlantSettings.MenuPath;
    if (!stored.isEmpty() && QFileInfo::exists(ResolvePath(stored))) return true;
    const QString question = stored.isEmpty() ? u"Не задан Файл меню. Продолжить?"_s
                                              : Format(u"Файл меню (%s) не найден. Продолжить?", stored);
    return Ask(akWarning, question, anYes | anNo) == anYes;
}

void TProto_RunTime::LoadMenu() {
    if (PlantSettings.MenuPath.isEmpty()) return;
    menu = std::make_unique<TFileMainMenu>();
    menu->OnItemClick = [this](TStoredItem& item) { Guarded([&] { MenuCommand(item); }); };
    menu->FileName = ResolvePath(PlantSettings.MenuPath);
    menu->LoadFromFile();
    BuildToolbars();
}

void TProto_RunTime::BuildToolbars() {
    holder = std::make_unique<QObject>();
    const auto buttons = [this](auto&& self, TMenuItem& item) -> void {
        for (const auto& child : item.Children()) {
            auto* line = dynamic_cast<TMenuItem*>(child.get());
            if (!line) continue;
            auto* stored = dynamic_cast<TStoredItem*>(line);
            if (line->Children().empty() && stored && stored->HasButton) {
                QAction* action = menu->MakeAction(*stored, holder.get());
                action->setIcon(SystemPicture(SystemMain, stored->ImageIndex));
                action->setToolTip(stored->Hint.isEmpty() ? stored->Caption : stored->Hint);
                action->setShortcut({});  // the menu line has the key; Qt ignores a key that two actions claim
                bar->AddButton(action);
            }
            self(self, *line);
        }
    };
    for (const auto& child : menu->Items().Children())
        if (auto* item = dynamic_cast<TMenuItem*>(child.get())) bar->AddMenu(menu->MakeAction(*item, holder.get()));
    buttons(buttons, menu->Items());
    FitHeight();
}

void TProto_RunTime::ClearMenu() {
    bar->Clear();
    FitHeight();
    holder.reset();
    menu.reset();
}

void TProto_RunTime::MenuCommand(TStoredItem& item) {
    if (item.ProcIndex > 0) return RunMenuCommand(item.ProcIndex, *this);
    const QString frame = item.KadrName.trimmed();
    if (frame.isEmpty() && item.ProcIndex == 0) return;
    QStringList problems;
    TryToLoad([&] { OpenFrame(frame); }, problems);
    for (const QString& problem : problems) Ask(akError, problem);
}

// ── Frames ──────────────────────────────────────────────────────────────────────────────────────────────────────────

void TProto_RunTime::OpenFrame(const QString& kadrName) {
    const auto refuse = [](const QString& text) { Ask(akError, text); };
    const QString project = GetDefaultProjectName();
    if (project.isEmpty()) return refuse(u"Не задан проект по умолчанию."_s);
    // Read again: an engineer may have moved the plant's screens meanwhile.
    const QString menuPath = TPlantSettings::Read(project).MenuPath;
    if (menuPath.isEmpty()) return refuse(u"Не задан файл меню."_s);
    const QString menuFile = ResolvePath(menuPath);
    if (!QFileInfo::exists(menuFile)) return refuse(Format(u"Заданный файл меню (%s) не найден.", menuPath));

    const QString file = ResolvePath(kadrName, FolderOf(menuFile));
    if (TForm_TechKadr* open = FindFrameByFileName(file)) return ArrangeTechKadr(*open, this);
    if (!QFileInfo(file).isFile()) return refuse(Format(u"Файл %s не найден.", file));
    if (TForm_TechKadr* form = LoadTechKadr(file, false)) ArrangeTechKadr(*form, this);
}

void TProto_RunTime::OpenMainFrame() {
    const QString menuFolder =
        PlantSettings.MenuPath.isEmpty() ? QString() : FolderOf(ResolvePath(PlantSettings.MenuPath));
    if (!menuFolder.isEmpty()) AddToSearchPath(menuFolder);
    if (PlantSettings.MainKadr.isEmpty()) return AddToSearchPath(ResolvePath(u"KADRS"));
    const QString file = ResolvePath(PlantSettings.MainKadr);
    if (FolderOf(file) != menuFolder) AddToSearchPath(FolderOf(file));
    if (TForm_TechKadr* form = LoadTechKadr(file, false)) ArrangeTechKadr(*form, this);
}

// ── Each second ─────────────────────────────────────────────────────────────────────────────────────────────────────

void TProto_RunTime::UpdateCaption() {
    const QString state =
        link && link->Cache.Session() ? AccessLevelNames.value(OperatorLevel()) : NoLinkText.toString();
    setWindowTitle(Format(u"Система управления - %s [%s]%s%s", PlantSettings.Project,
                          FormatDateTime(u"dd.mm.yyyy hh:nn:ss", Now()), QString(10, u' '), state));
}

// Frames keep their last values after a loss, so this sign alone tells that they are old: the strip does not stay
// hidden meanwhile. Of values that have not come the frames tell by themselves, and the strip only comes forward once.
void TProto_RunTime::ShowLinkState() {
    const auto& session = link->Cache.Session();
    const TLinkState before = std::exchange(linkState, !session ? lsLost : session->FitsServer() ? lsUp : lsForeign);
    bar->ShowLink(linkState);
    const bool staysInSight = linkState == lsLost && (isMinimized() || QApplication::activeWindow());
    if (staysInSight || (linkState != lsUp && linkState != before)) ShowWithoutKeyboard(*this);
}

void TProto_RunTime::AskForEmployee() {
    if (!IsConnected()) return;  // the employee is still on shift when the link comes back
    const TShiftList shifts = LiveShifts();
    if (shifts.Count() == 0) return bar->ShowEmployee({});
    // A shift is known by its day too, so that a plant with one shift is asked again every day.
    const auto presentShift = [&shifts] { return ShiftAround(shifts, PlantNow()); };
    const TDateTime begin = presentShift().From;
    // Between shifts the whole day stands for one, and only who starts the workstation then is asked.
    const bool isBetween = askedShift != 0 && !shifts.FindShift(PlantNow());
    const bool isNewShift = !isBetween && std::exchange(askedShift, begin) != begin;
    if (isNewShift) bar->ShowEmployee({});
    if (isNewShift || database.IsBack()) {
        database.Await(SelectShiftEmployee(employee, presentShift, this) == dbUnreachable);
        askedShift = presentShift().From;
    }
    bar->ShowEmployee(employee);
}
