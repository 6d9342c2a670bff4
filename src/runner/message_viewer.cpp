#include "runner/message_viewer.h"

#include <QBoxLayout>
#include <QGroupBox>
#include <QHideEvent>
#include <QScreen>
#include <QToolButton>

#include "base/ask.h"
#include "base/format.h"
#include "base/settings.h"
#include "exchange/plant_settings.h"
#include "frames/sound_player.h"
#include "frames/window/screen_room.h"
#include "runner/message_levels.h"
#include "widgets/dialogs_on_top.h"
#include "widgets/icon.h"
#include "widgets/placement.h"

using namespace std::chrono_literals;

namespace {

constexpr const char16_t* soundNames[MessLevelCount] = {nullptr,    u"Normal", u"Debug", u"Inform",
                                                        u"Warning", u"Error",  u"Fatal"};

TSettings Places() {
    return UserSettings(u"Software\\Velkor\\MessViewer");
}

}  // namespace

TMessViewer::TMessViewer(TMessCount& counter, TTakeMessage takeMessage)
    : Grid(new TMessGrid(PlantSettings.MsgShowMask)), counter(counter), takeMessage(std::move(takeMessage)) {
    setWindowTitle(u"Просмотр сообщений"_s);
    setWindowFlags(Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint |
                   Qt::WindowCloseButtonHint);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_AlwaysShowToolTips);
    TDialogsOnTop::LetThrough(*this);
    TEndAboveList::SetList(this);

    auto* box = new QGroupBox;
    auto* buttons = new QVBoxLayout;
    const auto add = [&](const char* name, const char* icon, const QString& hint, void (TMessViewer::*run)()) {
        auto* button = new QToolButton;
        button->setObjectName(QLatin1StringView(name));
        button->setIcon(NamedIcon(icon));
        button->setIconSize({24, 24});
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus);
        button->setToolTip(hint);
        connect(button, &QToolButton::clicked, this, run);
        buttons->addWidget(button);
        return button;
    };
    tick = add("btnAckCurMess", "acknowledge", u"Квитировать \nтекущее сообщение"_s, &TMessViewer::AcknowledgeCurrent);
    tickAll = add("btnAckNoActuals", "acknowledge_all", u"Квитировать все \nнеактуальные сообщения"_s,
                  &TMessViewer::AcknowledgeNoActuals);
    buttons->addStretch();
    add("btnSettings", "sliders", u"Настройки"_s, &TMessViewer::EditSettings);
    auto* inside = new QHBoxLayout(box);
    inside->setContentsMargins(6, 6, 6, 6);
    inside->addWidget(Grid);
    inside->addLayout(buttons);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(6, 6, 6, 6);
    layout->addWidget(box);

    Grid->LoadSettings(Places().Sub(u"Grid"), gsLayout);
    Grid->SetBlinkInterval(1000ms);
    counter.SetBlinkInterval(1000ms);
    ApplySettings();

    RefreshTimer.setInterval(1000);
    connect(&RefreshTimer, &QTimer::timeout, this, &TMessViewer::Refresh);
    settled.setSingleShot(true);
    settled.setInterval(300);
    connect(&settled, &QTimer::timeout, this, &TMessViewer::Settle);
    awaitsMonitor.setSingleShot(true);
    connect(&awaitsMonitor, &QTimer::timeout, this, &TMessViewer::ComeByItself);
}

TMessViewer::~TMessViewer() {
    hide();
}

void TMessViewer::LoadPlace() {
    const TSettings places = Places();
    const QRect desk = FreeRoom(*screen());
    resize(places.GetInt(u"Width", 1060), places.GetInt(u"Height", 170));
    // At first at the bottom, where it hides least of the plant, with room for its title bar.
    move(places.GetInt(u"Left", desk.right() - width() - 10), places.GetInt(u"Top", desk.bottom() - height() - 34));
}

// ── New messages ────────────────────────────────────────────────────────────────────────────────────────────────────

void TMessViewer::Refresh() {
    const TMessageLog& log = Grid->MessList;
    TMessageLog::TMessPtr newest;
    const bool news = ProcessNewMessages(newest);
    if (Cleanup() || newest) {
        Grid->ShowMessages();
        // The cursor stays on the message that is just being answered, whether others come or go. Once that is done, a
        // mouse that was left on the tick keeps no alarm out of sight.
        const bool isAnswering = isVisible() && (tick->underMouse() || tickAll->underMouse()) && log.Current >= 0 &&
                                 !log[log.Current]->Acknowledged;
        if (newest && PlantSettings.SetNewPos && !isAnswering) Grid->GotoMessage(log.IndexOf(newest));
    } else if (news) {
        Grid->viewport()->update();
    }
}

bool TMessViewer::ProcessNewMessages(TMessageLog::TMessPtr& newest) {
    bool any = false;
    for (std::optional<TMessInfo> next; (next = takeMessage()); any = true) {
        const auto message = std::make_shared<TMessInfo>(std::move(*next));
        const TMessageLog::TVerdict verdict = Grid->MessList.Add(message);
        // A new connection reports the standing alarms again, which must not stop their sound.
        if (verdict != TMessageLog::mvKnown && SoundPlayer()) SoundPlayer()->StopIfSame(*message);
        if (verdict != TMessageLog::mvTaken) continue;
        newest = message;
        if (message->Active()) PlaySound(message);
    }
    if (newest && PlantSettings.AutoPopup) ComeByItself();
    return any;
}

void TMessViewer::EndOrphans(const std::function<bool(const TMessInfo&)>& hasSource, TDateTime time) {
    TMessageLog& log = Grid->MessList;
    for (int i = 0; i < log.Count(); ++i) {
        if (!log[i]->Active() || hasSource(*log[i])) continue;
        log.End(i, time);
        if (SoundPlayer()) SoundPlayer()->RemoveMessage(log[i]);
    }
    Grid->viewport()->update();
}

void TMessViewer::PlaySound(const TMessageLog::TMessPtr& message) {
    const int level = message->Level;
    if (!SoundPlayer() || level >= MessLevelCount || !(PlantSettings.MsgSoundMask >> level & 1)) return;
    message->SoundFile = Format(u"Sound\\%s.wav", soundNames[level]);
    message->Loop = PlantSettings.MsgLoopMask >> level & 1;
    SoundPlayer()->AddMessage(message);
}

bool TMessViewer::Cleanup() {
    TMessageLog& log = Grid->MessList;
    const bool changed = log.Cleanup();
    counter.SetCount(log.ActiveCount());
    counter.SetBlinking(log.HasUnacknowledged());
    return changed;
}

// ── Answers ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TMessViewer::Acknowledge(int i) {
    const TMessageLog::TMessPtr& message = Grid->MessList[i];
    message->Acknowledged = true;
    if (message->Active() && SoundPlayer()) SoundPlayer()->RemoveMessage(message);  // an ended one is silent already
}

void TMessViewer::AcknowledgeCurrent() {
    const TMessageLog& log = Grid->MessList;
    if (log.Current < 0 || !Grid->IsCurrentRead()) return;
    Acknowledge(log.Current);
    if (Cleanup()) Grid->ShowMessages();
    const int next = log.FindUnacknowledged(log.Current);
    Grid->GotoMessage(next < 0 ? log.Current : next);
    Grid->Expected();
    Grid->viewport()->update();
}

void TMessViewer::AcknowledgeNoActuals() {
    for (int i = 0; i < Grid->MessList.Count(); ++i)
        if (!Grid->MessList[i]->Active()) Acknowledge(i);
    if (Cleanup()) Grid->ShowMessages();
}

// ── The window ──────────────────────────────────────────────────────────────────────────────────────────────────────

void TMessViewer::PopupViewer() {
    ComeForward();
    windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus, false);
    activateWindow();
}

// The list comes up without taking the keyboard: somebody may be typing a set point elsewhere.
void TMessViewer::ComeForward() {
    if (!isVisible()) {
        if (!testAttribute(Qt::WA_Resized)) LoadPlace();  // only now a monitor is surely on
        ApplySettings();
        move(pos());  // Qt would give the corner of the contents for that of the title bar
    }
    MoveOntoScreen(*this);
    ShowWithoutKeyboard(*this);
}

// Without a monitor the desktop would squeeze the list, and so it would stay.
void TMessViewer::ComeByItself() {
    if (IsOn(*screen())) return ComeForward();
    awaitsMonitor.start(1000);
}

void TMessViewer::EditSettings() {
    THighLevel dialog(this);
    dialog.LoadSettings();
    dialog.CompactLayout();
    dialog.setWindowTitle(u"Настройка просмотра сообщений"_s);
    CenterOnScreen(dialog);
    if (dialog.exec() != QDialog::Accepted) return;
    Guarded([&dialog] { dialog.SaveSettings(); });  // what could not be stored still holds for this run
    ApplySettings();
}

void TMessViewer::ApplySettings() {
    Grid->SetBlink(PlantSettings.EnableBlink);
    fixedAt.reset();
    settled.start();
    if (windowFlags().testFlag(Qt::WindowStaysOnTopHint) == PlantSettings.ShowOnTop) return;
    const QPoint at = pos();
    const bool shown = isVisible();
    setWindowFlag(Qt::WindowStaysOnTopHint, PlantSettings.ShowOnTop);  // hides it
    move(at);
    if (shown) show();
}

void TMessViewer::Settle() {
    if (!isVisible() || isMinimized() || (fixedAt && !PlantSettings.FixedWndPos)) return;
    if (!IsOn(*screen())) {
        // The desktop may have squeezed it before it stood still: then it is placed anew when a monitor is on.
        if (!fixedAt) setAttribute(Qt::WA_Resized, false);
        return settled.start();
    }
    // Some desktops tell the border only after the list has been placed, and Qt asks for it anew with the next move.
    // Until then pos() lacks the title bar, and the list would come up lower by it each time.
    QMoveEvent told(pos(), pos());
    QCoreApplication::sendEvent(windowHandle(), &told);
    if (!testAttribute(Qt::WA_Resized)) {
        LoadPlace();
        return settled.start();
    }
    setMinimumSize(0, 0);
    setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    const QScreen* own = fixedAt ? QGuiApplication::screenAt(fixedAt->center()) : nullptr;
    if (own && FreeRoom(*own).contains(*fixedAt)) {
        resize(fixedAt->size() - (frameSize() - size()));
        move(fixedAt->topLeft());
    } else {
        MoveOntoScreen(*this);  // also when its own screen is off, or smaller now
    }
    if (!fixedAt) fixedAt = frameGeometry();
    if (PlantSettings.FixedWndPos) setFixedSize(size());
}

// No window manager can be told to keep a window where it is, so a fixed window moves back when it has settled.
void TMessViewer::moveEvent(QMoveEvent* e) {
    QWidget::moveEvent(e);
    if (isVisible()) settled.start();
}

void TMessViewer::hideEvent(QHideEvent* e) {
    QWidget::hideEvent(e);
    if (e->spontaneous()) return;
    TSettings places = Places();
    if (!IsOn(*screen())) {
        setAttribute(Qt::WA_Resized, false);  // the desktop may have squeezed it, so the stored place holds
    } else if (!isMaximized()) {
        // Not saveGeometry: what that restores is off by the title bar until the window has been shown.
        places.SetInt(u"Left", x());
        places.SetInt(u"Top", y());
        places.SetInt(u"Width", width());
        places.SetInt(u"Height", height());
    }
    Grid->ReturnWidth();
    TSettings grid = places.Sub(u"Grid");
    Grid->SaveSettings(grid, gsLayout);
}
