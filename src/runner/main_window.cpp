#include "runner/main_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileInfo>
#include <QLabel>
#include <QScreen>
#include <QToolBar>
#include <QToolButton>

#include "base/ask.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/pattern.h"
#include "base/shift_list.h"
#include "exchange/plant_settings.h"
#include "frames/window/frame_files.h"
#include "frames/window/frame_window.h"
#include "runner/alerter.h"
#include "runner/project_chooser.h"
#include "runner/services.h"
#include "runner/settings_dialog.h"
#include "widgets/system_pictures.h"

namespace {

constexpr const char16_t* accessLevelNames[] = {u"оператор", u"наладчик", u"администратор", u"симулятор",
                                                u"проектировщик"};

QString FolderOf(const QString& file) {
    return QFileInfo(file).path();
}

QToolBar* NewBar(QMainWindow& window, const QString& name) {
    auto* bar = new QToolBar(name, &window);
    bar->setObjectName(name);
    bar->setMovable(false);
    bar->setFloatable(false);
    bar->setContextMenuPolicy(Qt::PreventContextMenu);
    window.addToolBar(Qt::TopToolBarArea, bar);
    return bar;
}

}  // namespace

TProto_RunTime::TProto_RunTime()
    : menu(new TFileMainMenu), menuBar(NewBar(*this, u"ToolBar"_s)), actionBar(NewBar(*this, u"tb_Actions"_s)) {
    setWindowTitle(u"Система управления"_s);
    setContextMenuPolicy(Qt::NoContextMenu);
    menuBar->setToolButtonStyle(Qt::ToolButtonTextOnly);
    actionBar->setIconSize({20, 20});
    employee = new QLabel;
    employeeShown = NewBar(*this, u"Employee"_s)->addWidget(employee);
    employee->setContentsMargins(12, 0, 12, 0);
    QFont bold = employee->font();
    bold.setBold(true);
    employee->setFont(bold);
    employeeShown->setVisible(false);
    actionBar->hide();

    menu->OnItemClick = [this](TStoredItem& item) { Guarded([&] { MenuCommand(item); }); };
    timer.setInterval(1000);
    connect(&timer, &QTimer::timeout, this, [this] {
        UpdateCaption();
        AskForEmployee();
    });
}

TProto_RunTime::~TProto_RunTime() {
    StopWork();
}

void TProto_RunTime::showEvent(QShowEvent* e) {
    QMainWindow::showEvent(e);
    if (std::exchange(started, true)) return;
    const QRect place = screen()->availableGeometry();
    move(place.topLeft());
    resize(place.width(), 0);
    FitHeight();
    // The window must stand before boxes and frames come up over it.
    QTimer::singleShot(0, this, [this] { Guarded([this] { StartWork(); }); });
}

void TProto_RunTime::FitHeight() {
    setFixedHeight(sizeHint().height());
}

void TProto_RunTime::resizeEvent(QResizeEvent* e) {
    QMainWindow::resizeEvent(e);
    FitHeight();
}

// ── Start and stop ──────────────────────────────────────────────────────────────────────────────────────────────────

void TProto_RunTime::StartWork() {
    Assert(!cache);
    if (!InitTopLevelSettings()) return;  // an empty strip: nothing else can be started
    if (!LoadMenu()) {
        QApplication::quit();
        return;
    }
    cache = std::make_unique<TClientDataCache>(TClientOptions::FromSettings());
    source = std::make_unique<TPlantSource>(*cache);
    SetDataSource(source.get());
    CreateAlerter(*cache);
    ShowAlerter();
    OpenMainFrame();
    cache->Start();
    timer.start();
    UpdateCaption();
}

void TProto_RunTime::StopWork() {
    timer.stop();
    FreeAlerter();
    if (cache) {
        cache->Stop();
        NotifyTags(false);
    }
    SetDataSource(nullptr);
    source.reset();
    cache.reset();
    ClearMenu();
}

void TProto_RunTime::RestartSoon() {
    QTimer::singleShot(0, this, [this] {
        Guarded([this] {
            CloseAllFrames();
            StopWork();
            StartWork();
        });
    });
}

void TProto_RunTime::closeEvent(QCloseEvent* e) {
    if (Ask(akWarning, u"Завершить работу приложения?"_s, anYes | anNo) != anYes) {
        e->ignore();
        return;
    }
    CloseAllFrames();
    StopWork();
    e->accept();
    QApplication::quit();
}

// ── Menu ────────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TProto_RunTime::LoadMenu() {
    const QString& stored = PlantSettings.MenuPath;
    const QString file = ResolvePath(stored);
    QString question;
    if (stored.isEmpty())
        question = u"Не задан Файл меню. Продолжить?"_s;
    else if (!QFileInfo::exists(file))
        question = Format(u"Файл меню (%s) не найден. Продолжить?", stored);
    if (!question.isEmpty()) return Ask(akWarning, question, anYes | anNo) == anYes;
    menu->FileName = file;
    Guarded([this] { menu->LoadFromFile(); });
    BuildToolbars();
    return true;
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
                action->setShortcut({});  // its menu line has it; two of one key would silence both
                actionBar->addAction(action);
            }
            self(self, *line);
        }
    };
    for (const auto& child : menu->Items().Children())
        if (auto* item = dynamic_cast<TMenuItem*>(child.get())) {
            QAction* action = menu->MakeAction(*item, holder.get());
            menuBar->addAction(action);
            if (auto* button = qobject_cast<QToolButton*>(menuBar->widgetForAction(action)))
                button->setPopupMode(QToolButton::InstantPopup);
        }
    buttons(buttons, menu->Items());
    actionBar->setVisible(!actionBar->actions().isEmpty());
    // The bars learn their size only from events, and frames take the place below them.
    QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    FitHeight();
}

void TProto_RunTime::ClearMenu() {
    menuBar->clear();
    actionBar->clear();
    actionBar->hide();
    holder.reset();
    menu = std::make_unique<TFileMainMenu>();
    menu->OnItemClick = [this](TStoredItem& item) { Guarded([&] { MenuCommand(item); }); };
}

void TProto_RunTime::MenuCommand(TStoredItem& item) {
    const QString frame = item.KadrName.trimmed();
    if (item.ProcIndex <= 0) {
        if (!frame.isEmpty() || item.ProcIndex != 0) OpenFrame(frame);
        return;
    }
    // The codes that engineers choose from in the designer; services that this system lacks stay silent.
    switch (item.ProcIndex) {
        case 910:
            if (ChooseProject(this)) RestartSoon();
            break;
        case 950: ShowSettingsDialog(this); break;
        case 1000: close(); break;
    }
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
    if (TForm_TechKadr* form = LoadTechKadr(file, true)) ArrangeTechKadr(*form, this);
}

void TProto_RunTime::OpenMainFrame() {
    const QString menuFolder =
        PlantSettings.MenuPath.isEmpty() ? QString() : FolderOf(ResolvePath(PlantSettings.MenuPath));
    if (!menuFolder.isEmpty()) AddToSearchPath(menuFolder);
    if (PlantSettings.MainKadr.isEmpty()) return AddToSearchPath(ResolvePath(u"KADRS"));
    const QString file = ResolvePath(PlantSettings.MainKadr);
    if (FolderOf(file) != menuFolder) AddToSearchPath(FolderOf(file));
    Guarded([&] {
        if (TForm_TechKadr* form = LoadTechKadr(file, true)) ArrangeTechKadr(*form, this);
    });
}

// ── Each second ─────────────────────────────────────────────────────────────────────────────────────────────────────

void TProto_RunTime::UpdateCaption() {
    const QString state =
        cache && cache->Session() ? QString::fromUtf16(accessLevelNames[OperatorLevel()]) : u"НЕТ СВЯЗИ С СЕРВЕРОМ"_s;
    setWindowTitle(Format(u"Система управления - %s [%s]%s%s", PlantSettings.Project,
                          FormatDateTime(u"dd.mm.yyyy hh:nn:ss", Now()), QString(10, u' '), state));
}

void TProto_RunTime::AskForEmployee() {
    const TClientDataCache::TSessionPtr session = cache ? cache->Session() : nullptr;
    const TShiftList* shifts = session ? session->Project().Shifts : nullptr;
    if (!shifts || asking || shifts->Count() == 0) {
        employeeShown->setVisible(false);
        return;
    }
    const TScoped busy(asking, true);
    const TDateTime now = Now();
    const TShift wholeDay{0, 0.99999};
    const TShift* found = shifts->FindShift(now);
    const TShift shift = found ? *found : wholeDay;
    // The day on which it began is part of it: a plant with one shift is asked again every day.
    const double day = std::floor(now), time = now - day;
    const TDateTime begin = day + shift.Begin - (time < shift.Begin ? 1 : 0);
    if (begin == askedShift) return;
    QString name;
    const bool known = SelectShiftEmployee(shift, name);
    employee->setText(name);
    employeeShown->setVisible(known);
    askedShift = begin;
}
