#include "screenwright/main_window.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCloseEvent>
#include <QDeadlineTimer>
#include <QFileInfo>
#include <QMainWindow>
#include <QMenuBar>
#include <QScreen>
#include <QWindow>

#include "base/ask.h"
#include "exchange/plant_settings.h"
#include "frames/window/frame_window.h"
#include "reports/editor/template_editor.h"
#include "screenwright/editors/bindings_dialog.h"
#include "screenwright/editors/design_errors.h"
#include "screenwright/inspector/inspector.h"
#include "screenwright/palette.h"
#include "screenwright/windows/frame_check.h"
#include "screenwright/windows/project_manager.h"
#include "startup/plant_link.h"
#include "widgets/dialogs_on_top.h"
#include "widgets/placement.h"

namespace {

constexpr int toolColumnWidth = 270;
constexpr int leastFrameRoom = 200;  // tools that leave less than this are not kept clear of

TSettings PlacesOfTools() {
    return UserSettings(u"Software\\Velkor\\Screenwright");
}

// The other windows take their places from the strip's, which is known only when the window manager has shown it, has
// given it a border and has done with moving it.
void WaitUntilShown(QWidget& window) {
    const QWindow& native = *window.windowHandle();
    QDeadlineTimer limit(2000), still(100);
    for (QRect seen; !(native.isExposed() && still.hasExpired()) && !limit.hasExpired();) {
        if (std::exchange(seen, native.frameGeometry()) != native.frameGeometry()) still.setRemainingTime(100);
        QEventLoop moment;
        QTimer::singleShot(10, &moment, &QEventLoop::quit);
        moment.exec(QEventLoop::ExcludeUserInputEvents);
    }
}

}  // namespace

TForm_MainGen::TForm_MainGen()
    : testing(FramesAreTests, true),
      plainNumbers(ScreenLocale, TLocale()),
      workspace([this](const QRect& wanted) { return RoomFor(wanted); }),
      inspector(std::make_unique<TQvObjectInspector>()),
      designErrors(std::make_unique<TFormDesignErrors>()),
      manager(std::make_unique<TForm_PrjManager>(workspace)),
      componentPalette(new TComponentPalette),
      frameMenu(new QMenu(this)) {
    new TDialogsOnTop(this);
    setAttribute(Qt::WA_AlwaysShowToolTips);
    for (const auto& group : {FileCommands(), EditCommands(), ToolCommands()})
        for (const TCommand& command : group) AddCommand(command);
    auto* bar = new QMenuBar;
    bar->setNativeMenuBar(false);
    BuildMenus(*bar);
    bar->setFixedWidth(bar->sizeHint().width());
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(bar, 0, Qt::AlignTop);
    row->addWidget(componentPalette, 1);

    // The windows of reports have the same keys for files of their own.
    connect(qApp, &QGuiApplication::focusWindowChanged, this, [this](QWindow* active) {
        const bool hasOwn = active && qobject_cast<QMainWindow*>(QWidget::find(active->winId()));
        for (QStringView name : {u"Action_Save", u"Action_OpenProject"})
            Action(name).setShortcutContext(hasOwn ? Qt::WindowShortcut : Qt::ApplicationShortcut);
    });
    workspace.OnChange = [this] { ShowState(); };
    workspace.OnFrameOpened = [this](TForm_ProtoTechKadr& window) { TakeFrameWindow(window); };
    ShowState();
}

TForm_MainGen::~TForm_MainGen() {
    CloseAllFrames();
    workspace.OnChange = {};
    workspace.DiscardAll();
}

// ── Start and end ───────────────────────────────────────────────────────────────────────────────────────────────────

void TForm_MainGen::StartWork(const QString& projectFile) {
    const QStringList problems = LoadPlugins();
    const QRect desk = FreeRoom(*screen());
    move(desk.topLeft());
    resize(desk.width(), 0);
    show();
    WaitUntilShown(*this);
    resize(desk.marginsRemoved(windowHandle()->frameMargins()).width(), height());
    KeepInSight(this);
    PlaceTools();
    ShowTool(*inspector);

    for (const QString& problem : problems) Ask(akError, problem);
    InitTopLevelSettings();
    link = std::make_unique<TPlantLink>();
    link->Cache.Start();
    if (projectFile.isEmpty() || !workspace.OpenProject(projectFile)) return;
    const QString mainFrame = workspace.Project()->AutoCreatedForm();
    if (!mainFrame.isEmpty() && FrameFileExists(mainFrame)) workspace.OpenFrame(mainFrame);
}

QStringList TForm_MainGen::LoadPlugins() {
    const QStringList problems = plugins.Load();
    componentPalette->BuildPalette();
    componentPalette->setFixedHeight(componentPalette->minimumSizeHint().height());
    setFixedHeight(componentPalette->maximumHeight());
    return problems;
}

void TForm_MainGen::closeEvent(QCloseEvent* e) {
    const auto leave = [](QWidget* tool) { return !tool || !tool->isVisible() || tool->close(); };
    e->setAccepted(leave(reportEditor.get()) && leave(bindings.get()) && workspace.CloseFrames() &&
                   workspace.CloseProject());
    if (!e->isAccepted()) return;
    KeepPlacesOfTools();
    if (OnFinished) OnFinished();
}

// ── What it shows ───────────────────────────────────────────────────────────────────────────────────────────────────

void TForm_MainGen::ShowState() {
    const TKadrsProject* project = workspace.Project();
    QString title = u"Генератор технологических кадров"_s;
    if (project) title += Format(u"-%s", project->Name());
    if (const auto* current = workspace.Current(); project && current)
        title += Format(u" [%s]", QFileInfo(current->Document().FileName()).fileName());
    setWindowTitle(title);

    manager->ShowProject();
    if (std::exchange(shownProject, project) != project) project ? ShowTool(*manager) : manager->hide();
    UpdateCommands();
}

void TForm_MainGen::TakeFrameWindow(TForm_ProtoTechKadr& window) {
    for (const auto& [action, need] : commands)
        if (!action->shortcut().isEmpty()) window.addAction(action);
    window.Sheet().TakeArmedClass = [this] { return componentPalette->TakeArmedClass(); };
    window.Sheet().OnMenu = [this, &window](QPoint at) {
        const TScoped opened(menuOpenedAt, at);
        Guarded([&] { BuildFrameMenu(window).exec(at); });
    };
}

// ── The desk ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TForm_MainGen::ShowTool(QWidget& tool) {
    tool.setWindowState(tool.windowState() & ~Qt::WindowMinimized);
    tool.show();
    MoveOntoScreen(tool);  // the one that it stood on may be gone
    tool.raise();
    tool.activateWindow();
}

// Where the engineer left them; at the first start down the left edge.
void TForm_MainGen::PlaceTools() {
    const QMargins border = windowHandle()->frameMargins();
    QRect column = FreeRoom(*screen());
    column.setTop(frameGeometry().bottom() + 1);
    column.setWidth(toolColumnWidth);
    const int managerHeight = std::max(column.height() / 3, manager->minimumSizeHint().grownBy(border).height());
    const auto place = [&](QWidget& tool, QStringView key, const QRect& first) {
        if (tool.restoreGeometry(PlacesOfTools().GetBytes(key))) return;
        tool.resize(first.size().shrunkBy(border));
        tool.move(first.topLeft());
    };
    place(*manager, u"ProjectManager", {column.topLeft(), QSize(column.width(), managerHeight)});
    place(*inspector, u"Inspector", column.adjusted(0, managerHeight, 0, 0));
}

// A window that was never shown doesn't know its border yet, and would come back too high by that much.
void TForm_MainGen::KeepPlacesOfTools() const {
    TSettings places = PlacesOfTools();
    if (manager->windowHandle()) places.SetBytes(u"ProjectManager", manager->saveGeometry());
    if (inspector->windowHandle()) places.SetBytes(u"Inspector", inspector->saveGeometry());
}

TDeskRoom TForm_MainGen::RoomFor(const QRect& wanted) const {
    TDeskRoom room{FreeRoom(*screen()), windowHandle() ? windowHandle()->frameMargins() : QMargins()};
    const auto keepClearOf = [&](const QWidget& window, Qt::Orientation side) {
        QRect left = room.Free, stands(wanted.topLeft(), wanted.size().grownBy(room.Border).boundedTo(left.size()));
        stands.moveTo(std::clamp(stands.left(), left.left(), left.right() + 1 - stands.width()),
                      std::clamp(stands.top(), left.top(), left.bottom() + 1 - stands.height()));
        const QRect in = window.frameGeometry();
        if (!window.isVisible() || window.isMinimized() || !in.intersects(stands)) return;
        if (side == Qt::Vertical)
            in.center().y() < left.center().y() ? left.setTop(in.bottom() + 1) : left.setBottom(in.top() - 1);
        else
            in.center().x() < left.center().x() ? left.setLeft(in.right() + 1) : left.setRight(in.left() - 1);
        if (std::min(left.width(), left.height()) >= leastFrameRoom) room.Free = left;
    };
    for (int round = 0; round < 2; ++round) {  // pushed away from one, it may come to cover another
        keepClearOf(*this, Qt::Vertical);
        keepClearOf(*manager, Qt::Horizontal);
        keepClearOf(*inspector, Qt::Horizontal);
    }
    return room;
}

TClientDataCache* TForm_MainGen::Cache() const {
    return link ? &link->Cache : nullptr;
}
