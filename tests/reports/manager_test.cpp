// The report manager, and what may happen while a report is being made.
#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QPushButton>
#include <QTimer>

#include "base/disk_file.h"
#include "frames/rules.h"
#include "reports/progress.h"
#include "reports/qv_print.h"
#include "reports/report_desk.h"
#include "reports/windows/pages_view.h"
#include "reports/windows/preview_window.h"

namespace {

struct Manager : TReportDesk {
    void Choose(
        TReportChoice mode, const QByteArray& text, std::function<void()> meanwhile = [] {}) {
        manager->OnChoiceReport = [=](int topicId, TParams& chosen, QString& name, int&, QByteArray& body) {
            meanwhile();
            chosen.Set(u"Topic"_s, qint64(topicId));
            name = u"Рапорт"_s;
            body = text.isEmpty() ? text : "<report><body>" + text + "</body></report>";
            return mode;
        };
        GuardedReport([&] { manager->ChooseAndRun(); });
    }

    // Of the preview that is open, which it closes.
    static QString Previewed() {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (const std::unique_ptr<TReportPreview> preview{qobject_cast<TReportPreview*>(window)})
                return preview->View->Report()->Filled->Title + u": "_s +
                       RowsText(preview->View->Report()->Filled->Body);
        return u"no preview"_s;
    }

    std::unique_ptr<TQvPrint> manager = New<TQvPrint>();
};

TEST_F(Manager, ParamsAnswerBeforeTheOwner) {
    manager->TopicId = 7;
    manager->Params.Set(u"DATE1"_s, u"own"_s);
    manager->OnGetValue = [](const QString& name, TReportValue& value) {
        if (name == u"Bad") throw EError(u"swallowed"_s);
        value = u"asked"_s;
    };
    manager->OnUserFunction = [](const QString& name, const TReportValue&, const TReportValue& p2, const TReportValue&,
                                 TReportValue& value) { value = name + ReportValueText(p2); };
    Choose(rcPreview, "[Date1] [Other] [Topic] ([Bad]) [GETID(1, Topic)]");
    EXPECT_EQ(Previewed(), u"Рапорт: own asked 7 () GETID7");
    EXPECT_TRUE(boxes.isEmpty());
}

TEST_F(Manager, TellsWhatCannotRunAndIsQuietAboutWhatWasNotWanted) {
    Choose(rcCancel, "");
    Choose(rcPreview, "");
    Choose(rcPrint, "[Nobody]");
    EXPECT_EQ(boxes.join(u'|'),
              u"Формирование данного отчета невозможно,\nт.к. его шаблон является пустым.|"
              u"Ошибка отчета: строка 1 шаблона: неизвестное имя Nobody");

    Choose(rcPreview, "first", [&] { Choose(rcPreview, "second"); });
    EXPECT_EQ(Previewed(), u"Рапорт: first");
    Choose(rcPreview, "orphan", [&] { manager.reset(); });  // its frame closes under the choice
    EXPECT_EQ(Previewed(), u"no preview");
}

TEST_F(Manager, ComesFromAFrameFileWithItsParameters) {
    RegisterReports();
    const auto frame = ReadFrame(
        "object F: TForm_TechKadr object P: TQvPrint TopicId = 3 PrintIfEmpty = True "
        "PreviewButtons = [pbPrint] Params = <item DataType = ftInteger Name = 'Mill' "
        "ParamType = ptInput Value = 2 end> end end");
    TQvPrint& read = Elem<TQvPrint>(*frame, u"P");
    EXPECT_TRUE(read.Report.PrintIfEmpty);
    EXPECT_EQ(read.Report.PreviewButtons, TPreviewButtons{pbPrint});
    EXPECT_EQ(read.GetReportValue(u"mill"_s), TReportValue(qint64(2)));
    ForEachElementClass(Rules::All, TQvPrint::Info);
}

using Running = TReportDesk;

TEST_F(Running, AnOwnerThatGoesIsNeverAskedAgain) {
    auto owned = std::make_unique<TReport>();
    int lateCalls = 0;
    owned->OnCheckEOF = [&] { return lateCalls += !owned, lateCalls > 0; };  // rows without an end
    owned->OnNext = owned->OnEndDoc = [&] { lateCalls += !owned; };
    owned->LoadTemplate("<report><body><rows><p>a</p></rows></body></report>");
    Load(u"<body>b</body>"_s);
    QTimer::singleShot(0, [&] {
        EXPECT_EQ(report.Prepare(), nullptr);  // one at a time
        owned.reset();
    });
    EXPECT_EQ(owned->Prepare(), nullptr);
    EXPECT_EQ(lateCalls, 0);
}

TEST_F(Running, AQueryThatHangsIsLeftByTheButtonOrByTheProgramsEnd) {
    const QString fileName = folder.filePath(u"old.pdf"_s);
    WriteWholeFile(fileName, "old");
    for (const bool byButton : {true, false}) {
        std::promise<TReportRows> never;
        TReportQuery asked;
        const TReportQueryScope hanging([&](const TReportQuery& query) { return asked = query, never.get_future(); });
        QTimer hand;
        hand.callOnTimeout([&] {
            if (!TReportProgress::IsRunning()) return;
            for (QWidget* window : QApplication::topLevelWidgets()) {
                if (!qobject_cast<QDialog*>(window) || !window->isVisible()) continue;
                EXPECT_FALSE(window->isModal()) << "the plant must be worked meanwhile";
                const auto lines = [window] {
                    return std::ranges::count_if(window->findChildren<QLabel*>(), &QWidget::isVisible);
                };
                EXPECT_EQ(lines(), 1);
                report.Export(fileName);
                EXPECT_EQ(lines(), 2) << "whoever begins another report is told to wait";
                hand.stop();
                byButton ? window->findChild<QPushButton*>()->click() : QCoreApplication::exit();
            }
        });
        hand.start(1);
        LoadNumbers(1);
        report.Export(fileName);
        EXPECT_TRUE(*asked.Cancelled);
        EXPECT_EQ(ReadWholeFile(fileName), "old");
    }
    // Event loops stay refused after the program's end until the main one is entered again.
    QTimer::singleShot(0, [] { QCoreApplication::exit(); });
    QCoreApplication::exec();
}

}  // namespace
