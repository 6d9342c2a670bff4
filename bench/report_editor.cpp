// The editor of report templates in a window of its own:  report_editor [TEMPLATE.frf [DATABASE.sqlite]]
#include <QApplication>

#include "reports/editor/template_editor.h"
#include "support/sqlite_reports.h"
#include "widgets/message_box.h"
#include "widgets/screen_locale.h"

int main(int argc, char** argv) {
    QApplication app(argc, argv);
    const QStringList arguments = QApplication::arguments();
    InstallMessageBoxes();
    ScreenLocale = TLocale::System();
    SetReportQueryService(SqliteReportService(arguments.value(2, u":memory:"_s)));

    TfrQvDesignerForm editor;
    editor.show();
    if (arguments.size() > 1) GuardedReport([&] { editor.OpenFile(arguments[1]); });
    return QApplication::exec();
}
