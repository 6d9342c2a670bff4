// The designer at work in a temporary folder, with a fake plant and a script of answers to its questions.
#pragma once

#include <deque>
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QTemporaryDir>

#include "base/ask.h"
#include "base/disk_file.h"
#include "base/folders.h"
#include "frames/stage.h"
#include "screenwright/main_window.h"
#include "screenwright/palette.h"
#include "startup/program.h"
#include "support/mouse.h"
#include "support/paths.h"

inline void PressKey(QWidget& widget, int key, Qt::KeyboardModifiers keys = {}, const QString& text = {}) {
    QKeyEvent press(QEvent::KeyPress, key, keys, text);
    QCoreApplication::sendEvent(&widget, &press);
}

// Does this in the next dialog that opens.
inline void InNextDialog(const std::function<void(QDialog&)>& work) {
    QTimer::singleShot(0, [work] {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        work(*dialog);
    });
}

inline void PushButton(QWidget& window, QStringView caption) {
    for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
        if (button->text() == caption || button->toolTip() == caption) return button->click();
    ADD_FAILURE() << "No button " << caption.toString().toStdString();
}

class TDesk : public testing::Test {
protected:
    struct TErrors : TDesignObserver {
        void DesignError(const QString& text) override { Lines << text; }
        QStringList Lines;
    };

    void SetUp() override {
        RegisterStandardClasses();
        SetSettingsFolder(Folder.path());
        SetDataFolder(Folder.path());
        ScreenLocale.Decimal = u',';  // as on the engineers' systems
        Write(u"machine.conf"_s, "[SOFTWARE\\Velkor\\QMV\\Unserved]\nDefaultPrj=1\nSearchAddress=127.0.0.1\n");
        Start();
    }

    void TearDown() override {
        EXPECT_TRUE(Answers.empty()) << "A question was not asked";
        End();
    }

    void Start() {
        End();
        Main.emplace();
        Main->OnFinished = [this] { HasFinished = true; };
        Main->StartWork();
        Plant.emplace();
    }

    void End() {
        if (Main) Work().DiscardAll();
        Plant.reset();
        Main.reset();
    }

    QString Path(const QString& name) const { return Folder.filePath(name); }
    QByteArray Read(const QString& name) const { return ReadWholeFile(Path(name)); }
    void Write(const QString& name, const QByteArray& bytes) const {
        QDir().mkpath(QFileInfo(Path(name)).path());
        WriteWholeFile(Path(name), bytes);
    }

    // A project of the one frame "A.dk", 400 by 300, with these objects on it.
    void Open(const QString& objects = {}) {
        Write(u"A.dk"_s,
              To1251(u"object F: TForm_TechKadr ClientWidth = 400 ClientHeight = 300 "_s + objects + u" end"_s));
        Write(u"P.kpr"_s, "[MAIN]\r\nPRJNAME=P\r\n[KADRS]\r\nKADR1=A.dk\r\n");
        ASSERT_TRUE(Work().OpenProject(Path(u"P.kpr"_s)));
        ASSERT_TRUE(Work().OpenFrame(Path(u"A.dk"_s)));
    }

    TWorkspace& Work() { return Main->Workspace(); }
    TForm_ProtoTechKadr& Window() { return *Work().Current(); }
    TSelectionSheet& Sheet() { return Window().Sheet(); }
    TFrame& Frame() { return Window().Frame(); }
    QRect BoundsOf(QStringView name) { return Elem<TControl>(Frame(), name).Bounds(); }
    static QString SelectedName() { return Designer::Selected() ? Designer::Selected()->Name : QString(); }

    void Run(QStringView action) { Main->Action(action).trigger(); }
    void Click(QPoint at, Qt::KeyboardModifiers keys = {}) { ClickMouse(Sheet(), at, keys); }
    void Place(const QString& className, QPoint at) {
        auto* button = Main->ComponentPalette().findChild<QAbstractButton*>(className);
        ASSERT_TRUE(button) << className.toStdString();
        button->click();
        Click(at);
    }

    static bool WaitFor(const std::function<bool()>& done) {
        for (const QDeadlineTimer limit(30'000); !done() && !limit.hasExpired();)
            QApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
        return done();
    }

    QTemporaryDir Folder;
    std::deque<TAnswer> Answers;  // to the next questions; one beyond them is a failure
    QStringList Asked, Told;      // questions, and boxes with nothing but OK
    TErrors Errors;
    bool HasFinished = false;
    TAskScope asking{[this](TAskKind, const QString& text, int buttons) {
        (buttons == anOk ? Told : Asked) << text;
        if (buttons == anOk) return anOk;
        if (Answers.empty()) {
            ADD_FAILURE() << "Asked: " << text.toStdString();
            return CarefulAnswer(buttons);
        }
        const TAnswer answer = Answers.front();
        Answers.pop_front();
        EXPECT_TRUE(answer & buttons) << text.toStdString();
        return answer;
    }};
    std::optional<TForm_MainGen> Main;
    std::optional<TFakePlant> Plant;
};
