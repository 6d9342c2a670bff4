#include "end_to_end/desktop.h"

#include <csignal>
#include <sys/prctl.h>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QRegularExpression>
#include <QThread>

#include "base/errors.h"
#include "base/format.h"
#include "base/text.h"
#include "support/paths.h"

namespace {

constexpr int patienceMs = 120'000;
constexpr int pauseMs = 30;

bool Fits(const QString& text, const QString& pattern) {
    const QString expression = QRegularExpression::escape(pattern).replace(u"\\*"_s, u".*"_s);
    return text.contains(QRegularExpression(QRegularExpression::anchoredPattern(expression),
                                            QRegularExpression::DotMatchesEverythingOption));
}

}  // namespace

bool Eventually(const std::function<bool()>& done) {
    for (const QDeadlineTimer limit(patienceMs); !limit.hasExpired(); QThread::msleep(pauseMs)) {
        QCoreApplication::processEvents();
        if (done()) return true;
    }
    return false;
}

TChildProcess::TChildProcess() {
    setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGTERM); });
}

TChildProcess::~TChildProcess() {
    terminate();  // an X server that is killed leaves its socket behind
    waitForFinished();
}

QByteArray TChildProcess::NextLine() {
    while (!canReadLine())
        if (!waitForReadyRead(patienceMs))
            throw EError(Format(u"%s says nothing: %s\n%s", program(), errorString(),
                                QString::fromUtf8(readAllStandardError())));
    return readLine().trimmed();
}

// ── The screen ──────────────────────────────────────────────────────────────────────────────────────────────────────

TDesktop::TDesktop() {
    for (const QString& name : {u"PATH"_s, u"TZ"_s, u"ASAN_OPTIONS"_s, u"LSAN_OPTIONS"_s, u"UBSAN_OPTIONS"_s})
        if (qEnvironmentVariableIsSet(qPrintable(name)))
            Environment.insert(name, qEnvironmentVariable(qPrintable(name)));
    for (const QString& name : {u"HOME"_s, u"XDG_RUNTIME_DIR"_s}) Environment.insert(name, home.path());
    Environment.insert(u"CUPS_SERVER"_s, home.filePath(u"none"_s));  // or the report would go to the machine's printer

    // It finds a free number by itself. Keys do not repeat (-r): on a loaded machine one may be down for long.
    server.start(u"Xvfb"_s, QProcess::splitCommand(u"-displayfd 1 -screen 0 1920x1200x24 -nolisten tcp -noreset -r"));
    Environment.insert(u"DISPLAY"_s, u':' + QString::fromLatin1(server.NextLine()));
    windowManager.setProcessEnvironment(Environment);
    windowManager.start(u"openbox"_s, {u"--sm-disable"_s, u"--startup"_s, u"echo ready"_s});
    while (windowManager.NextLine() != "ready") continue;
}

void TDesktop::Xdotool(const QStringList& words) const {
    TChildProcess tool;
    tool.setProcessEnvironment(Environment);
    tool.start(u"xdotool"_s, words);
    if (!tool.waitForFinished(patienceMs)) throw EError(u"xdotool: "_s + tool.errorString());
}

// ── The eyes ────────────────────────────────────────────────────────────────────────────────────────────────────────

TProgramOnScreen::TProgramOnScreen(const TDesktop& desktop, const QString& program, const QStringList& arguments)
    : desktop(desktop) {
    QProcessEnvironment environment = desktop.Environment;
    environment.insert(u"QT_PLUGIN_PATH"_s, ProgramPath(u"tests"_s));
    environment.insert(u"QT_QPA_GENERIC_PLUGINS"_s, u"screen_reader"_s);
    process.setProcessEnvironment(environment);
    process.start(ProgramPath(program), arguments);
}

void TProgramOnScreen::Look() {
    process.write("?");
    QDataStream in(QByteArray::fromBase64(process.NextLine()));
    in >> screen;
}

void TProgramOnScreen::Await(const QString& what, const std::function<bool()>& isShown) {
    const auto looksSo = [&] {
        Look();
        return isShown();
    };
    if (!Eventually(looksSo)) GiveUp(u"Waited in vain for "_s + what);
}

void TProgramOnScreen::GiveUp(const QString& why) {
    QStringList lines{why};
    quint64 window = 0;
    for (const TSight& s : screen.Sights) {
        if (std::exchange(window, s.WindowId) != s.WindowId)
            lines << u'[' + s.Window + u']' + (window == screen.KeyboardWindow ? u" keyboard"_s : QString()) +
                         (window == screen.PointerWindow ? u" pointer"_s : QString());
        lines << Format(u"  %s: %s%s", s.Name, s.Text, s.IsEnabled ? QString() : u" (disabled)"_s);
    }
    throw EError(lines.join(u'\n') + u"\nThe log:\n"_s + QString::fromUtf8(process.readAllStandardError()));
}

const TSight* TProgramOnScreen::Find(const TSought& sought, const QString& text) const {
    for (const TSight& s : screen.Sights)
        if (s.IsEnabled && s.Window.startsWith(sought.In) && (s.Name == sought.What || Fits(s.Text, sought.What)) &&
            Fits(s.Text, text))
            return &s;
    return nullptr;
}

TSight TProgramOnScreen::See(const TSought& sought, const QString& text) {
    Await(Format(u"[%s] %s: %s", sought.In, sought.What, text), [&] { return Find(sought, text) != nullptr; });
    return *Find(sought, text);
}

void TProgramOnScreen::SeeNo(const TSought& sought) {
    Await(Format(u"the end of [%s] %s", sought.In, sought.What), [&] { return !Find(sought); });
}

// ── The hands ───────────────────────────────────────────────────────────────────────────────────────────────────────

// A window that has just opened may still move, grow or be covered. So the button goes down only when the window has
// the keyboard, lies under the pointer, and shows the thing where the pointer was put.
void TProgramOnScreen::Aim(const TSought& sought, QPoint offset) {
    TSight aimedAt;
    Await(Format(u"the pointer on [%s] %s", sought.In, sought.What), [&] {
        const TSight* target = Find(sought);
        if (!target) return false;
        const QString window = QString::number(target->WindowId);
        if (screen.KeyboardWindow != target->WindowId) {
            desktop.Xdotool({u"windowactivate"_s, window});
            return false;
        }
        if (screen.PointerWindow == target->WindowId && aimedAt.WindowId == target->WindowId &&
            aimedAt.Middle == target->Middle)
            return true;
        aimedAt = *target;
        const QPoint at = target->Middle + offset;
        desktop.Xdotool({u"mousemove"_s, u"--window"_s, window, QString::number(at.x()), QString::number(at.y())});
        return false;
    });
}

void TProgramOnScreen::PushButton(int button) {
    desktop.Xdotool({u"click"_s, QString::number(button)});
}

// The window manager holds a click for a moment, in which keys or the next look would overtake it.
void TProgramOnScreen::Press(const TSought& sought, QPoint offset, int button) {
    Aim(sought, offset);
    const int before = screen.Clicks;
    PushButton(button);
    Await(Format(u"the click on [%s] %s", sought.In, sought.What), [&] { return screen.Clicks > before; });
}

void TProgramOnScreen::Choose(const TSought& owner, const QString& line) {
    Press(owner, {}, rightButton);
    Click({{}, line});
}

void TProgramOnScreen::Keys(const QString& keys) {
    desktop.Xdotool(QStringList{u"key"_s} + keys.split(u' '));
}

void TProgramOnScreen::Retype(const QString& text) {
    Keys(u"End shift+Home"_s);
    desktop.Xdotool({u"type"_s, text});
}

void TProgramOnScreen::EndBy(const TSought& sought) {
    Aim(sought, {});
    PushButton(leftButton);
    if (!Eventually([this] { return process.state() == QProcess::NotRunning; })) {
        Look();
        GiveUp(u"The program does not end"_s);
    }
    if (process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0) GiveUp(u"The program ended badly"_s);
}
