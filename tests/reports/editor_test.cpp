// The editor of templates, its plug-ins and its tie to the desktop.
#include <QLabel>
#include <QPlainTextEdit>
#include <QScopeGuard>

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
