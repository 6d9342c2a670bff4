#include "frames/window/frame_window.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QDir>
#include <QFile>
#include <QMenu>
#include <QScreen>
#include <QScrollBar>
#include <QWindow>

#include "base/ask.h"
#include "base/folders.h"
#include "base/log.h"
#include "base/text.h"
#include "frames/kernel/forms.h"
#include "frames/kernel/order.h"
#include "frames/kernel/streaming.h"
#include "widgets/placement.h"
#include "widgets/slips.h"
#include "widgets/system_pictures.h"

namespace {

std::vector<TForm_TechKadr*> openFrames;

QPointer<TForm_TechKadr> currentFrame;

Qt::WindowFlags Flags(const TFrame& f) {
    Qt::WindowFlags flags = Qt::Window;
    if (f.BorderStyle == bsNone) {
        flags |= Qt::FramelessWindowHint;
    } else {
        flags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint;
        if (f.BorderIcons.Has(biSystemMenu)) flags |= Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
        const bool small = f.BorderStyle == bsDialog || f.BorderStyle == bsToolWindow || f.BorderStyle == bsSizeToolWin;
        if (!small && f.BorderIcons.Has(biMinimize)) flags |= Qt::WindowMinimizeButtonHint;
        if (!small && f.BorderIcons.Has(biMaximize)) flags |= Qt::WindowMaximizeButtonHint;
    }
    if (f.FormStyle == fsStayOnTop) flags |= Qt::WindowStaysOnTopHint;
    return flags;
}

bool IsSizeable(const TFrame& f) {
    return f.BorderStyle == bsSizeable || f.BorderStyle == bsSizeToolWin;
}

// The uppermost one: windowed elements lie above the painted ones.
TControl* ChildAt(const TControl& parent, QPoint at) {
    const auto& children = parent.Children();
    for (const bool windowed : {true, false})
        for (auto c = children.rbegin(); c != children.rend(); ++c) {
            auto* control = As<TControl>(c->get());
            if (control && control->Class().Is(TWindowElem::Info) == windowed && control->Visible &&
                control->Bounds().contains(at))
                return control;
        }
    return nullptr;
}

// The captions are mostly the plant's: no "&" in them marks a key.
QString LineText(const TMenuRow& row) {
    return QString(row.Caption).replace(u'&', u"&&"_s);
}

bool HasCaptions(const QMenu& menu, const TMenuRows& rows) {
    return std::ranges::equal(menu.actions(), rows, {}, &QAction::text, LineText);
}

void ShowRow(QAction& action, const TMenuRow& row) {
    action.setText(LineText(row));
    action.setSeparator(row.Caption == u"-");
    action.setEnabled(row.Enabled);
    action.setVisible(row.Visible);
    action.setCheckable(row.Checked);
    action.setChecked(row.Checked);
}

// Commands that the block allows or forbids meanwhile change in the open menu.
void UpdateRows(const QMenu& menu, const TMenuRows& rows) {
    const QList<QAction*> actions = menu.actions();
    for (qsizetype i = 0; i < std::min(actions.size(), qsizetype(rows.size())); ++i) {
        if (actions[i]->text() != LineText(rows[size_t(i)])) return;
        ShowRow(*actions[i], rows[size_t(i)]);
        if (actions[i]->menu()) UpdateRows(*actions[i]->menu(), rows[size_t(i)].Rows);
    }
}

void AddRows(QMenu& menu, const TMenuRows& rows) {
    for (const TMenuRow& row : rows) {
        QAction* action = menu.addAction(row.Caption);
        ShowRow(*action, row);
        if (row.IsDetail) action->setIcon(SystemPicture(SystemMain, DetailPicture));
        if (row.Action)
            QObject::connect(action, &QAction::triggered,
                             [act = row.Action, began = PresentConnection()] { Operate(act, began); });
        if (row.Rows.empty()) continue;
        action->setMenu(new QMenu(&menu));
        AddRows(*action->menu(), row.Rows);
    }
}

}  // namespace

bool FramesAreTests = false;

// ── The window ──────────────────────────────────────────────────────────────────────────────────────────────────────

TForm_TechKadr::TForm_TechKadr(std::unique_ptr<TFrame> shown, const QString& fileName)
    : KadrFileName(fileName),
      IsTest(FramesAreTests),
      frame(std::move(shown)),
      askedBy(*frame),
      notify([this](bool connected) { BindData(connected); }),
      menuOf(*frame) {
    openFrames.push_back(this);
    setWindowFlags(Flags(*frame));
    setWindowTitle(frame->Caption);
    setAttribute(Qt::WA_AlwaysShowToolTips);  // of the elements that have them; the keyboard may be elsewhere
    setFrameShape(NoFrame);
    frame->KadrFileName = fileName;
    frame->Host = this;
    frame->Open(viewport());
    setWidget(frame->Widget());
    if (IsTest) setWindowTitle(Format(u"Тест кадра (команды уходят в контроллер): %s", frame->Caption));
    PlaceOnScreen();

    connect(&timer, &QTimer::timeout, this, &TForm_TechKadr::RefreshTimer);
    if (!DataSource()) return;  // nothing will ever change
    BindAll(*frame);
    RefreshTimer();
    int interval = frame->RefreshInterval;
    if (interval <= 0) {  // a frame that stands still would look like a plant that does
        interval = 1000;
        LogMessage(Format(u"%s: RefreshInterval = %d", fileName, frame->RefreshInterval), llWarning);
    }
    timer.start(interval);
}

TForm_TechKadr::~TForm_TechKadr() {
    std::erase(openFrames, this);
    frame->Close();
}

void TForm_TechKadr::PlaceOnScreen() {
    const QSize size(frame->Width, frame->Height);
    const QRect screen = QApplication::primaryScreen()->geometry();
    if (frame->Position == poDesigned || frame->Position == poDefaultSizeOnly)
        move(frame->Left, frame->Top);
    else if (frame->Position >= poScreenCenter)
        move(screen.center() - QRect(QPoint(), size).center());
    resize(size);
    if (!IsSizeable(*frame)) setFixedSize(size);
    MoveOntoScreen(*this);  // it may have been drawn on a larger one
    if (frame->WindowState == wsMaximized) setWindowState(Qt::WindowMaximized);
    if (frame->WindowState == wsMinimized) setWindowState(Qt::WindowMinimized);
    horizontalScrollBar()->setSingleStep(frame->HorzScrollBar.Increment);
    verticalScrollBar()->setSingleStep(frame->VertScrollBar.Increment);
}

// The elements that follow the edges of the frame follow those of the window.
void TForm_TechKadr::resizeEvent(QResizeEvent* e) {
    QScrollArea::resizeEvent(e);
    frame->SetBounds({QPoint(frame->Left, frame->Top), viewport()->size()});
}

bool TForm_TechKadr::event(QEvent* e) {
    if (e->type() == QEvent::WindowActivate) currentFrame = this;
    if ((e->type() == QEvent::Show || e->type() == QEvent::ZOrderChange) && !isActiveWindow()) HasComeUp(*this);
    if (e->type() == QEvent::WindowDeactivate && frame->AutoClose)
        // A question of one of its own elements must not close the frame.
        QTimer::singleShot(0, this, [this] {
            if (!isActiveWindow() && !QApplication::activeModalWidget()) close();
        });
    if (e->type() == QEvent::WindowStateChange || e->type() == QEvent::Show)
        QTimer::singleShot(0, this, [this] { LeaveMainWindowInSight(*this); });
    return QScrollArea::event(e);
}

void TForm_TechKadr::showEvent(QShowEvent* e) {
    currentFrame = this;
    QScrollArea::showEvent(e);
}

// Alt+F4 reaches a window that offers no way to close it.
void TForm_TechKadr::closeEvent(QCloseEvent* e) {
    e->setAccepted(!e->spontaneous() || IsTest || frame->BorderIcons.Has(biSystemMenu));
    if (!e->isAccepted()) return;
    frame->IsClosed = true;
    if (menu) menu->close();
    std::erase(openFrames, this);
    DeleteWhenQuiet();
}

// An element may be waiting for the answer to a question, so the window is deleted only when no box is open.
void TForm_TechKadr::DeleteWhenQuiet() {
    if (QApplication::activeModalWidget())
        QTimer::singleShot(100, this, &TForm_TechKadr::DeleteWhenQuiet);
    else
        deleteLater();
}

void TForm_TechKadr::ToFront() {
    frame->Widget()->setFocus();
    if (isMinimized()) showNormal();
    show();
    raise();
    activateWindow();
}

// ── Its elements ────────────────────────────────────────────────────────────────────────────────────────────────────

void TForm_TechKadr::BindData(bool attach) {
    (attach ? BindAll : UnbindAll)(*frame);
}

void TForm_TechKadr::RefreshTimer() {
    RefreshAll(*frame);
    if (!menu || !menu->isVisible() || !menuOf) return;
    try {
        if (MenuOwnerAt(menuAt) != menuOf.Get()) return void(menu->close());  // what was clicked has been hidden
        const TMenuRows rows = menuOf->MenuRows();
        // The lines of a PopupMenu are the plant's, and with other captions their numbers mean other things.
        if (!As<TControl>(menuOf.Get()) && !HasCaptions(*menu, rows)) menu->close();
        UpdateRows(*menu, rows);
    } catch (const std::exception& e) {
        LogElementFault(u"Ошибка обновления мнемосхемы", menuOf.Get(), e);
    }
}

// The innermost control with a PopupMenu; else the element that stands on the frame itself; else the frame's PopupMenu.
TComponent* TForm_TechKadr::MenuOwnerAt(QPoint at) const {
    TControl* element = ChildAt(*frame, at);
    TComponent* named = nullptr;
    for (TControl* c = element; c; c = ChildAt(*c, at - c->PlaceIn(*frame)))
        if (TComponent* popup = c->PopupMenuAt(at - c->PlaceIn(*frame))) named = popup;
    if (named) return named;
    return frame->PopupMenu && (!element || element->MenuRows().empty()) ? frame->PopupMenu.Get() : element;
}

QMenu* TForm_TechKadr::BuildPopupMenu(QPoint at) {
    if (menu) menu->deleteLater();
    menu = nullptr;
    menuAt = at;
    menuOf = MenuOwnerAt(at);
    if (!menuOf) return nullptr;
    menu = new QMenu(this);
    AddRows(*menu, menuOf->MenuRows());
    return menu->isEmpty() ? nullptr : menu.data();
}

// While no element has the keyboard, the menu key would offer the commands of whatever stands in the frame's middle.
void TForm_TechKadr::contextMenuEvent(QContextMenuEvent* e) {
    const bool isNobodys = e->reason() == QContextMenuEvent::Keyboard && frame->Widget()->hasFocus();
    const QPoint at = isNobodys ? QPoint(-1, -1) : frame->Widget()->mapFromGlobal(e->globalPos());
    Guarded([&] {
        if (QMenu* built = BuildPopupMenu(at)) built->popup(e->globalPos());
    });
}

// The file as it is named, else beside this frame, else among the frames of the system.
void TForm_TechKadr::ShowDetailFrame(TControl& asking) {
    const QString path = asking.DetailFrame().trimmed();
    if (path.isEmpty()) return;
    for (auto w = openFrames.rbegin(); w != openFrames.rend(); ++w)
        if ((*w)->askedBy.Get() == &asking) return (*w)->ToFront();
    QString file = ResolvePath(path, QDir::currentPath());
    if (!QFile::exists(file)) file = ResolvePath(path, QFileInfo(KadrFileName).absolutePath());
    if (!QFile::exists(file)) file = ResolvePath(u"Kadrs\\"_s + path);
    LoadTechKadr(file, true)->askedBy = &asking;
}

// ── All frames ──────────────────────────────────────────────────────────────────────────────────────────────────────

TForm_TechKadr* LoadTechKadr(const QString& fileName, bool show) {
    QFile file(fileName);
    if (!file.open(QFile::ReadOnly)) throw EInOutError(Format(u"Файл %s: %s", fileName, file.errorString()));
    auto frame = New<TFrame>();
    try {
        ReadTree(*frame, ReadForm(file.readAll()));
    } catch (const EError& e) {
        throw EInOutError(Format(u"Файл %s: %s", fileName, e.Message));
    }
    auto* window = new TForm_TechKadr(std::move(frame), fileName);
    if (show) window->ToFront();
    return window;
}

void ArrangeTechKadr(QWidget& window, const QWidget* mainWindow) {
    const auto* frame = qobject_cast<TForm_TechKadr*>(&window);
    const bool fills = !frame || IsSizeable(frame->Frame());
    // KDE would hold a window that comes up as high as the screen at that height, over the main window.
    // Sizing a maximised one would hide that it is maximised, and it would lie there too.
    if (fills && !window.isMaximized()) FillScreenBelow(window, mainWindow);
    if (frame) frame->Frame().Widget()->setFocus();
    if (window.isMinimized()) window.showNormal();
    window.show();
    if (fills) FillScreenBelow(window, mainWindow);  // some desktops choose the place of a new window themselves
    window.raise();
    window.activateWindow();
}

std::vector<TForm_TechKadr*> OpenFrames() {
    return openFrames;
}
TForm_TechKadr* CurrentFrame() {
    return currentFrame;
}

TForm_TechKadr* FindFrameByFileName(const QString& fileName) {
    const auto same = [&](TForm_TechKadr* w) { return SameText(w->KadrFileName, fileName); };
    const auto found = std::find_if(openFrames.begin(), openFrames.end(), same);
    return found == openFrames.end() ? nullptr : *found;
}

void CloseAllFrames() {
    while (!openFrames.empty())
        if (QApplication::activeModalWidget())
            openFrames.back()->close();
        else
            delete openFrames.back();
}
