// A template in the designer's window, filled from the databases of the workstation's settings.
#include <QPlainTextEdit>

#include "reports/database/firebird.h"
#include "reports/database/sql_worker.h"
#include "reports/editor/template_editor.h"
#include "reports/report_desk.h"
#include "reports/windows/pages_view.h"
#include "screenwright/inspector_desk.h"

// What the system does with a key before any widget gets it.
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* to, ulong time, int key, Qt::KeyboardModifiers keys,
                                               const QString& text = {}, bool isRepeated = false, ushort count = 1);

namespace {

struct ReportEditor : TDesk {
    const TScoped<std::chrono::milliseconds> patience{SqlTimeLimit, std::chrono::minutes(1)};  // for a loaded machine
};

TEST_F(ReportEditor, FillsItsPagesFromBothDatabasesAndKeepsTheText) {
    PrepareFirebirdEnvironment();
    const QString settings =
        u"[SOFTWARE\\Velkor\\QMV\\Unserved]\nDefaultPrj=1\nSearchAddress=127.0.0.1\n"
        u"SysDbFileName=%s\nSQLInitStr=driver=QSQLITE;db=%s\n"_s;
    Write(u"machine.conf"_s, Format(settings, Path(u"system.fdb"_s), Path(u"works.sqlite"_s)).toUtf8());
    Start();
    Run(u"Action_EditReports");
    TopWindow<TfrQvDesignerForm>().close();
    Run(u"Action_EditReports");
    auto& editor = TopWindow<TfrQvDesignerForm>();
    editor.Text->selectAll();
    editor.Text->insertPlainText(
        uR"(<report><query name="t">SELECT V FROM LOG</query>
            <query name="s" db="system">SELECT COUNT(*) AS N FROM REPORTS</query>
            <body><rows data="t"><p>[V]</p></rows><rows data="s"><p>[N]</p></rows></body></report>)"_s);
    editor.Refresh();
    EXPECT_TRUE(editor.Fault->text().contains(u"ТЕХНОЛОГИЧЕСКОЙ"_s)) << editor.Fault->text().toStdString();

    RunOnSqlite(Path(u"works.sqlite"_s), {.Sql = u"CREATE TABLE LOG AS SELECT 3.5 AS V"_s, .Values = {}}, false);
    editor.Refresh();
    EXPECT_EQ(editor.Fault->text(), u"");
    EXPECT_EQ(RowsText(editor.Pages->Report()->Filled->Body), u"3.5/0");

    Answers = {anCancel};
    Run(u"Action_FileExit");
    EXPECT_FALSE(HasFinished);
    Answers = {anNo};
    Run(u"Action_FileExit");
    EXPECT_TRUE(HasFinished);
    EXPECT_TRUE(Told.isEmpty());
}

// Both write a file of their own by the same key.
TEST_F(ReportEditor, SavesByItsKeyWhileAFrameIsOpen) {
    Open();
    Place(u"TShape"_s, {10, 10});
    Write(u"Day.frf"_s, "<report/>");
    Run(u"Action_EditReports");
    auto& editor = TopWindow<TfrQvDesignerForm>();
    editor.BeginFile(Path(u"Day.frf"_s));
    editor.Text->insertPlainText(u" "_s);
    const auto pressSave = [](QWidget& window) {
        window.activateWindow();
        EXPECT_TRUE(WaitFor([&] { return window.isActiveWindow(); }));
        qt_sendShortcutOverrideEvent(window.focusWidget() ? window.focusWidget() : &window, 0, Qt::Key_S,
                                     Qt::ControlModifier, u"s"_s);
    };
    pressSave(editor);
    EXPECT_EQ(Read(u"Day.frf"_s).trimmed(), "<report/>");
    EXPECT_TRUE(Read(u"Day.frf"_s).startsWith(' ') && Window().Document().IsModified());
    pressSave(Window());
    EXPECT_FALSE(Window().Document().IsModified());
}

}  // namespace
