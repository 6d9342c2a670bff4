#include <QComboBox>
#include <QDir>
#include <QPrinterInfo>
#include <QSpinBox>
#include <QTableWidget>

#include "support/silent_print_server.h"
#include "trends/print/print_copy.h"
#include "trends/trend_stage.h"
#include "widgets/printers.h"

namespace {

class TrendPrint : public TTrendStage {
protected:
    TrendPrint() { MachineSettings(u"SOFTWARE\\Velkor\\Printers").SetStr(u"PdfFolder", paper.path()); }

    // On the printer that writes files, whichever others this machine has.
    QDialog& Open(TTrend& trend, const QString& item) {
        Choose(trend, trend.Charts()[0].get(), item);
        QDialog& form = *OpenDialog(trend);
        emit form.findChild<QComboBox*>()->textActivated(PrinterNames().last());
        return form;
    }
    QString Printed() const { return QDir(paper.path()).entryList(QDir::Files).join(u'|'); }

    QTemporaryDir paper;
};

}  // namespace

TEST(PrintCopy, MarginsAndColours) {
    EXPECT_EQ(PrintArea({4958, 7016}, {5, 7, 5, 7}), QRect(QPoint(247, 491), QPoint(4710, 6524)));
    TChartContent content;
    content.Series = {{.Color = Qt::red}, {.Color = Qt::green}, {.Color = Qt::white, .Cursor = 1}};
    const auto look = [&](bool inColor) {
        QString text;
        for (const TChartSeries& s : AdaptColours(content, inColor).Series)
            text += Format(u"%s/%d ", s.Color.name(), int(s.Style));
        return text;
    };
    EXPECT_EQ(look(true), "#ff0000/1 #00ff00/1 #000000/1 ");
    EXPECT_EQ(look(false), "#000000/1 #000000/2 #000000/1 ");
}

TEST_F(TrendPrint, ThePreviewKeepsItsMarginsAndOutlivesItsChart) {
    auto& trend = Show<TRTTrend>({"K.A.L1.XT"}, "CaptionsList.Strings = ('../level')");
    QDialog* form = &Open(trend, "Печать");
    const auto margin = [&](const char* name) { return form->findChild<QSpinBox*>(name); };
    EXPECT_EQ(margin("SELeftMa")->value(), 7);
    Press(*form, "Книжная");
    margin("SERightMa")->setValue(60);
    margin("SELeftMa")->setValue(40);
    EXPECT_EQ(margin("SELeftMa")->value(), 5);
    Press(*form, "Сохранить");
    Press(*form, "Закрыть");
    EXPECT_EQ(UserSettings(u"Software\\Brindex\\Screen\\RTTrend\\Trend\\Portrait").GetInt(u"Right"), 60);

    form = &Open(trend, "Печать");
    LoseLink();
    QCoreApplication::processEvents();
    auto* page = form->findChild<QWidget*>("Page");
    const QPoint inside = page->rect().center() - QPoint(page->height() / 5, 0);
    DragMouse(*page, inside, inside + QPoint(40, 0));
    EXPECT_LT(margin("SERightMa")->value(), 60);
    Press(*form, "Восстановить");
    EXPECT_EQ(margin("SERightMa")->value(), 60);
    Press(*form, "Печать");
    EXPECT_TRUE(Printed().endsWith(" График level.pdf")) << Printed().toStdString();
    EXPECT_EQ(Told(), "");
}

TEST_F(TrendPrint, APageHoldsTheMarkedCharts) {
    auto& trend = Show<TRTTrend>({"K.A.L1.XT K.A.D.On K.A.D.Sum K.A.D.Count"});
    QDialog& form = Open(trend, "Печать страницы");
    Press(form, "Снять");
    Press(form, "Печать");
    EXPECT_EQ(Printed(), "");
    Press(form, "Отметить");
    emit form.findChild<QTableWidget*>()->cellClicked(1, 2);
    Press(form, "Печать");
    EXPECT_TRUE(Printed().endsWith(" 3 графиков.pdf"));

    MachineSettings(u"SOFTWARE\\Velkor\\Printers").SetStr(u"PdfFolder", paper.filePath(Printed()));  // no folder
    Press(form, "Печать");
    EXPECT_TRUE(Told().startsWith("Печать не удалась"));
}

TEST_F(TrendPrint, APrinterThatCannotBeAskedIsNotChosen) {
    auto& trend = Show<TRTTrend>({"K.A.L1.XT"});
    auto* printers = Open(trend, "Печать").findChild<QComboBox*>();
    const QString former = printers->currentText();
    printers->addItem(u"Two"_s);
    printers->setCurrentText(u"Two"_s);
    const TSilentPrintServer server;
    emit printers->textActivated(u"Two"_s);
    EXPECT_EQ(Told(), "Сервер печати не отвечает.");
    EXPECT_EQ(printers->currentText(), former);
}

TEST_F(TrendPrint, WithoutAPrinterNoFormOpens) {
    if (!QPrinterInfo::availablePrinterNames().isEmpty()) GTEST_SKIP() << "this machine has printers";
    MachineSettings(u"SOFTWARE\\Velkor\\Printers").Erase();
    auto& trend = Show<TRTTrend>({"K.A.L1.XT"});
    Choose(trend, nullptr, "Печать страницы");
    EXPECT_TRUE(Told().startsWith("В системе нет принтера по умолчанию.\n"));
    EXPECT_FALSE(OpenDialog(trend));
}
