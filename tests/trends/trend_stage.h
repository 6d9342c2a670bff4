// A small plant whose clock and values a test sets, a frame with one trend on it, and what its operator is told.
#pragma once

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QDialog>
#include <QMenu>

#include "base/folders.h"
#include "blocks/register.h"
#include "exchange/plant_settings.h"
#include "frames/plant_source.h"
#include "frames/stage.h"
#include "plant/plant_text.h"
#include "support/made_archive.h"
#include "support/mouse.h"
#include "support/served_plant.h"
#include "trends/archive_trend.h"
#include "trends/live_trend.h"
#include "trends/register.h"
#include "widgets/screen_locale.h"

class TTrendStage : public testing::Test {
protected:
    TTrendStage() {
        RegisterBlocks();
        RegisterTrends();
        SetSettingsFolder(settings.path());
        PlantSettings.ArcPath = archive.Root();
        session = std::make_shared<TTagSession>(NewProject());
        ServerTime = Now();
    }
    static std::shared_ptr<TProject> NewProject(const std::vector<std::pair<QString, QString>>& changes = {}) {
        QString text =
            uR"(project Works
controller K upper
  aggregate A
    D : PFBData "Узел"
      @field On Bool
      @field Count Int
      @field Sum Float ТЭП
      @field Text Str
      @field Fault Bool Аларм "Авария"
      @field Code Byte Аларм
)"_s;
        for (int i = 1; i <= 6; ++i)
            text += Format(u"    L%d : PIAPoint \"Бункер %d\"\n      .XBmax = %d\n      .EU = \"т\"\n", i, i, i * 100);
        for (const auto& [from, to] : changes) text.replace(from, to);
        auto project = std::make_shared<TProject>();
        const TProjectScope bound(project.get());
        LoadPlantText(*project, text.split(u'\n'), u"works"_s);
        return project;
    }
    ~TTrendStage() override {
        frame.reset();
        QCoreApplication::processEvents();
        PlantSettings = {};
    }

    template <class T>
    T& Show(const QStringList& names, const QByteArray& properties = {}) {
        frame = ReadFrame(QByteArray("object Screen: TForm_TechKadr object Trend: ") + T::Info.Name +
                          " Width = 600 Height = 460 " + properties + " NamesList.Strings = ('" +
                          names.join(u"' '"_s).toLatin1() + "') end end");
        frame->Open(nullptr);
        frame->Widget()->show();
        return Elem<T>(*frame, u"Trend");
    }
    void Put(QStringView path, double value, TDateTime time) {
        const TTagInfo& tag = session->Info(session->Find(path));
        TFieldValue::Of(tag.Kind, value).Write(tag.Address);
        session->Refresh(ServerTime = time, [](int) {});
    }
    void LoseLink() {
        session.reset();
        UnbindAll(*frame);
    }

    static void Choose(TTrend& trend, TTrendChart* under, const QString& caption) {
        QMenu* menu = trend.BuildPopupMenu(under);
        for (QAction* item : menu->actions())
            if (item->text() == caption) item->trigger();
        delete menu;
        QCoreApplication::processEvents();
    }
    static QDialog* OpenDialog(TTrend& trend) {
        for (QDialog* dialog : trend.Widget()->findChildren<QDialog*>())
            if (dialog->isVisible()) return dialog;
        return nullptr;
    }
    static void Press(QWidget& window, const QString& caption) {
        for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
            if (button->text() == caption || button->toolTip() == caption) return button->click();
        FAIL() << "no button " << caption.toStdString();
    }
    static QString Titles(const TTrendChart& chart) {
        QStringList titles;
        for (const TChartSeries& series : chart.View.Content.Series) titles << series.Title;
        return titles.join(u'|');
    }
    static QString Axis(const TTrendChart& chart) {
        return FormatGeneral(chart.View.Content.Values.Min, 9) + u' ' + FormatGeneral(chart.View.Content.Values.Max, 9);
    }
    static QString PointsText(const TGraphDataList& channel, QStringView pattern = u"hh:nn") {
        QStringList points;
        for (size_t i = 0; i < channel.Points->Count(); ++i) {
            const double value = channel.Points->Value(i);
            points << FormatDateTime(pattern, channel.Points->Time(i)) + u' ' +
                          (std::isfinite(value) ? FormatGeneral(value) : u"-"_s);
        }
        return points.join(u", "_s);
    }
    QString Told() {
        QCoreApplication::processEvents();
        return std::exchange(told, {}).join(u'|');
    }

    QTemporaryDir settings;
    TMadeArchive archive;
    std::shared_ptr<TTagSession> session;
    TPlantSource source{session};
    TDataSourceScope sourceScope{&source};
    QStringList told;
    TAskScope asking{[this](TAskKind, const QString& text, int) { return told << text, anOk; }};
    std::unique_ptr<TFrame> frame;
};
