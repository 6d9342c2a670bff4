// The editor of templates, its plug-ins and its tie to the desktop.
#include <QApplication>
#include <QDeadlineTimer>
#include <QLabel>
#include <QPlainTextEdit>
#include <QScopeGuard>
#include <QTimer>

#include "base/disk_file.h"
#include "reports/editor/template_editor.h"
#include "reports/report_desk.h"
#include "reports/windows/pages_view.h"

namespace {

struct Editor : TReportDesk {
    Editor() { SetDataFolder(folder.path()); }
    ~Editor() override { SetDataFolder({}); }
};

TEST_F(Editor, GoesToTheLineOfAFaultAndAsksBeforeTextIsLost) {
    const QString fileName = folder.filePath(u"a.frf"_s);
    WriteWholeFile(fileName, "<report>\n<body>\n[Nobody]</body></report>");
    TfrQvDesignerForm editor;
    editor.OpenFile(fileName);
    EXPECT_EQ(editor.Fault->text(), u"строка 3 шаблона: неизвестное имя Nobody");

    QTextCursor line = editor.Text->textCursor();
    line.select(QTextCursor::LineUnderCursor);
    line.insertText(u"Итог</body></report>"_s);
    editor.Refresh();
    EXPECT_EQ(editor.Fault->text(), u"");
    EXPECT_EQ(RowsText(editor.Pages->Report()->Filled->Body), u"Итог");

    answer = anCancel;
    EXPECT_FALSE(editor.close());
    answer = anYes;
    EXPECT_TRUE(editor.close());
    EXPECT_EQ(ReadWholeFile(fileName), "<report>\n<body>\nИтог</body></report>");
}

TEST_F(Editor, ATextThatIsOpenedDuringAQueryGetsItsOwnPages) {
    const QString slow = folder.filePath(u"slow.frf"_s), other = folder.filePath(u"other.frf"_s);
    WriteWholeFile(slow,
                   "<report><query name='q'>SELECT 1</query><body><rows data='q'><p>1</p></rows></body></report>");
    WriteWholeFile(other, "<report><body><p>Other</p></body></report>");
    TfrQvDesignerForm editor;
    std::promise<TReportRows> answer;
    const TReportQueryScope never([&](const TReportQuery&) {
        QTimer::singleShot(0, &editor, [&] { editor.OpenFile(other); });
        return answer.get_future();
    });
    editor.OpenFile(slow);
    for (const QDeadlineTimer limit(10'000); !editor.Pages->Report() && !limit.hasExpired();)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
    ASSERT_TRUE(editor.Pages->Report());
    EXPECT_EQ(RowsText(editor.Pages->Report()->Filled->Body), u"Other");
}

TEST_F(Editor, ClosedDuringAQueryItEndsTheProgram) {
    const QString fileName = folder.filePath(u"a.frf"_s);
    WriteWholeFile(fileName, "<report><query name='q'>SELECT 1</query><body><rows data='q'/></body></report>");
    TfrQvDesignerForm editor;
    editor.show();
    std::promise<TReportRows> answer;
    const TReportQueryScope never([&](const TReportQuery&) { return answer.get_future(); });
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        const auto isProgress = [&](const QWidget* w) { return w != &editor && w->isVisible(); };
        if (std::ranges::any_of(QApplication::topLevelWidgets(), isProgress)) editor.close();
    });
    timer.start(10);
    QTimer::singleShot(0, &editor, [&] { editor.OpenFile(fileName); });
    QTimer::singleShot(20'000, &editor, [] { QApplication::exit(1); });
    EXPECT_EQ(QApplication::exec(), 0);
}

TEST_F(Editor, AFaultLeavesTheCursorToWhoeverTypes) {
    const QString fileName = folder.filePath(u"a.frf"_s);
    WriteWholeFile(fileName, "<report>\n<query name='q'>SELECT 1</query>\n<body><rows data='q'/></body></report>");
    for (const bool types : {false, true}) {
        TfrQvDesignerForm editor;
        std::promise<TReportRows> answer;
        const TReportQueryScope failing([&](const TReportQuery&) {
            QTimer::singleShot(0, &editor, [&] {
                if (types) editor.Text->insertPlainText(u" "_s);
                answer.set_exception(std::make_exception_ptr(EError(u"no"_s)));
            });
            return answer.get_future();
        });
        editor.OpenFile(fileName);
        EXPECT_FALSE(editor.Fault->text().isEmpty());
        EXPECT_EQ(editor.Text->textCursor().blockNumber() == 0, types);
        editor.Text->document()->setModified(false);
    }
}

TEST_F(Editor, TheListOfPluginsDoesNotGrow) {
    const QString fileName = folder.filePath(u"QvRepGen.ini"_s);
    WriteWholeFile(fileName, "[Plugins]\r\na=missing.so\r\nb=other.so\r\n");
    for (int opening = 0; opening < 2; ++opening) EXPECT_EQ(TReportPlugins().Packages().size(), 2u);
    EXPECT_EQ(ReadWholeFile(fileName).simplified(), "[Plugins] 0=missing.so 1=other.so");
    EXPECT_TRUE(boxes.isEmpty());
}

TEST_F(Editor, AFileTypeLeadsToTheRunningProgram) {
    qputenv("XDG_DATA_HOME", QFile::encodeName(folder.path()));
    const auto restore = qScopeGuard([] { qunsetenv("XDG_DATA_HOME"); });
    EXPECT_FALSE(IsFileTypeRegistered(u"report"_s));
    RegisterFileType(u".frf"_s, u"report"_s, u"Отчеты"_s);
    EXPECT_TRUE(IsFileTypeRegistered(u"report"_s));
    const QByteArray entry = ReadWholeFile(folder.filePath(u"applications/report.desktop"_s));
    EXPECT_TRUE(entry.contains("/reports_test\" %f\nMimeType=application/x-report;")) << entry.constData();
}

}  // namespace
