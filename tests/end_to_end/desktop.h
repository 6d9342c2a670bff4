// A virtual screen with a window manager, and a program on it before which somebody sits with mouse and keyboard.
// Every step waits until what it needs is shown; one that waits in vain throws, and tells what was shown instead.
#pragma once

#include <functional>

#include <QProcess>
#include <QTemporaryDir>

#include "support/screen.h"

// Serves events until it is done; false after two minutes.
bool Eventually(const std::function<bool()>& done);

// Never outlives the test, not even one that crashes.
class TChildProcess : public QProcess {
public:
    TChildProcess();
    ~TChildProcess() override;
    QByteArray NextLine();
};

class TDesktop {
public:
    TDesktop();

    QProcessEnvironment Environment;  // of an ordinary user without LANG
    void Xdotool(const QStringList& words) const;

private:
    QTemporaryDir home;
    TChildProcess server, windowManager;
};

// "In" is the beginning of a window's title, and empty for any window. "What" is a thing's name or its whole text, in
// which * stands for anything.
struct TSought {
    QString In, What;
};

class TProgramOnScreen {
public:
    TProgramOnScreen(const TDesktop& desktop, const QString& program, const QStringList& arguments);

    TSight See(const TSought& sought, const QString& text = QStringLiteral("*"));
    void SeeNo(const TSought& sought);

    void Click(const TSought& sought, QPoint offset = {}) { Press(sought, offset, leftButton); }
    void Choose(const TSought& owner, const QString& line);  // from the menu under the right button
    void Keys(const QString& keys);                          // "ctrl+a Delete", for whoever has the keyboard
    void Retype(const QString& text);                        // Latin letters only

    // Clicks, and sees the program end with the status 0, which the sanitizers deny to one that leaks.
    void EndBy(const TSought& sought);

private:
    static constexpr int leftButton = 1, rightButton = 3;

    void Look();
    void Await(const QString& what, const std::function<bool()>& isShown);
    const TSight* Find(const TSought& sought, const QString& text = QStringLiteral("*")) const;
    void Aim(const TSought& sought, QPoint offset);
    void PushButton(int button);
    void Press(const TSought& sought, QPoint offset, int button);
    [[noreturn]] void GiveUp(const QString& why);

    const TDesktop& desktop;
    TChildProcess process;
    TScreen screen;
};
