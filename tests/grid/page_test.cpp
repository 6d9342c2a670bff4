// Windows with lists: one set of commands that follows the focus, settings, files and the question what is meant.
#include <QApplication>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QVBoxLayout>

#include "base/folders.h"
#include "grid/action_module.h"
#include "support.h"

namespace {

struct TWindow : QWidget {
    std::vector<TItem> Data{{u"М1"_s, 2, 3, {}}, {u"М2"_s, 1, 1, {}}, {u"М3"_s, 0, 2, {}}};
    TTabListGrid* Grid = new TTabListGrid;
    QLineEdit* Other = new QLineEdit;
    TPageHelper* Helper;

    explicit TWindow(const QString& section) {
        auto* body = new QVBoxLayout(this);
        body->addWidget(Other);
        body->addWidget(Grid);
        TItems::Declare(Grid->Items, Data);
        Grid->Items.Column(0).Options |= coInitialSort;
        Grid->SetItemCount(3);
        Helper = new TPageHelper(this, Grid);
        Helper->IniStorage = UserSettings(u"Test");
        Helper->IniSection = section;
        show();
        activateWindow();
    }
};

class Page : public testing::Test {
protected:
    QTemporaryDir dir;
    TActionModule& module = TActionModule::Get();
    Page() { SetSettingsFolder(dir.path()), module.MarkBaseFolder = dir.path(); }
    ~Page() override { module.MarkBaseFolder.clear(); }
    bool Can(TActionId id) const { return module.Action(id)->isEnabled(); }
    static void Focus(QWidget* w) {
        w->activateWindow();
        w->setFocus();
        QApplication::processEvents();
    }
};

}  // namespace

TEST_F(Page, CommandsFollowTheFocus) {
    TWindow a(u"A"_s), b(u"B"_s);
    Focus(a.Grid);
    EXPECT_EQ(module.Bound(), a.Helper);
    EXPECT_FALSE(Can(ActClearMarks));
    EXPECT_FALSE(Can(ActCancelSort));  // the owner's own order
    a.Grid->Items.SortByColumn(a.Grid->Items.Column(2), true);
    a.Grid->SetRowMark(0, true);
    EXPECT_TRUE(Can(ActClearMarks));
    EXPECT_TRUE(Can(ActCancelSort));
    EXPECT_FALSE(Can(ActPasteAllCells));
    a.Grid->SetEditing(true);

    Focus(b.Other);  // stands in the same window as its list
    EXPECT_EQ(module.Bound(), b.Helper);
    EXPECT_FALSE(Can(ActClearMarks));
    module.Action(ActMarkVisible)->trigger();
    EXPECT_EQ(b.Grid->Items.Marks.Count(), 3);
    EXPECT_EQ(a.Grid->Items.Marks.Count(), 1);

    Focus(a.Grid);
    EXPECT_TRUE(Can(ActPasteAllCells));
    module.Action(ActCancelSort)->trigger();
    EXPECT_EQ(a.Grid->Items.VisibleItems(), (std::vector<int>{0, 1, 2}));
    EXPECT_FALSE(Can(ActCancelSort));
}

TEST_F(Page, AsksWhatACommandMeans) {
    TWindow w(u"A"_s);
    w.Grid->GotoCell(2, 0);
    EXPECT_EQ(w.Helper->GetMarkedItems(), (std::vector<TGridData>{2}));
    w.Grid->SetRowMark(0, true);
    w.Grid->SetRowMark(1, true);
    EXPECT_EQ(w.Helper->GetMarkedItems(), (std::vector<TGridData>{0, 1}));
    w.Grid->GotoCell(2, 0);
    TScript script({anForMarked, anForCurrent, anCancel});
    EXPECT_EQ(w.Helper->GetMarkedItems(), (std::vector<TGridData>{0, 1}));
    EXPECT_EQ(w.Helper->GetMarkedItems(), (std::vector<TGridData>{2}));
    EXPECT_EQ(w.Helper->GetMarkedItems(), std::nullopt);
}

TEST_F(Page, KeepsSettingsAndFiles) {
    {
        TWindow w(u"Events"_s);
        w.Grid->Items.Column(1).SetWidth(123);
        EXPECT_FALSE(w.Helper->HasSettings());
        w.Helper->SaveGridSettings();
    }
    TWindow w(u"Events"_s), other(u"Other"_s);
    w.Helper->LoadGridSettings();
    other.Helper->LoadGridSettings();
    EXPECT_EQ(w.Grid->Items.Column(1).Width(), 123);
    EXPECT_NE(other.Grid->Items.Column(1).Width(), 123);
    w.Helper->ResetGridSettings();
    EXPECT_FALSE(w.Helper->HasSettings());

    // The menu offers the files of the window's folder, once there are some.
    w.Helper->MarkSaveSubdir = u"Списки\\Ночь"_s;
    Focus(w.Grid);
    QAction* load = module.MarkGridPopup.actions().at(15);
    emit module.MarkGridPopup.aboutToShow();
    EXPECT_EQ(load->text(), u"Прочитать маркированные...");
    EXPECT_EQ(load->menu(), nullptr);
    w.Grid->SetRowMark(1, true);
    w.Grid->SaveMarksToFile(w.Helper->MarkFolder() + u"/Смена.mrk"_s);
    w.Grid->ClearMarks();
    emit module.MarkGridPopup.aboutToShow();
    EXPECT_EQ(load->text(), u"Прочитать маркированные");
    ASSERT_EQ(load->menu()->actions().size(), 3);
    EXPECT_EQ(load->menu()->actions().last()->text(), u"Прочие...");
    load->menu()->actions().first()->trigger();
    EXPECT_EQ(w.Grid->Items.Marks.Items(), (std::vector<int>{1}));
}
