// Windows with lists: one set of commands that follows the focus, settings, files and the question what is meant.
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QVBoxLayout>

#include "base/disk_file.h"
#include "base/folders.h"
#include "grid/dialogs/lookup.h"
#include "grid/pages/action_module.h"
#include "grid/pages/page_control.h"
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
    EXPECT_TRUE(Can(ActPasteAllCells));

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

TEST_F(Page, SharedHistoriesLeaveEachWindowItsOwnSettings) {
    const TScoped shared(module.History, TActionModule::hsShared);
    TWindow a(u"A"_s), b(u"B"_s);
    b.Helper->IniStorage = a.Helper->IniStorage;
    a.Helper->SaveGridSettings();
    b.Helper->SaveGridSettings();
    a.Grid->Items.HistoryOf(a.Grid->Items.Column(0), u"Searchs"_s)->SetInt(u"N", 1);
    a.Helper->ResetGridSettings();
    EXPECT_FALSE(a.Helper->HasSettings());
    EXPECT_TRUE(b.Helper->HasSettings());
    EXPECT_EQ(b.Grid->Items.HistoryOf(b.Grid->Items.Column(0), u"Searchs"_s)->GetInt(u"N"), 1);
}

TEST_F(Page, AWrongFilterFileLeavesTheFilters) {
    TWindow w(u"A"_s);
    auto& filter = static_cast<TGridRangeFilter&>(*w.Grid->Items.Column(2).GetFilter());
    filter.Apply(u"1-2"_s, false, false);
    const QString name = dir.filePath(u"a.flt"_s);
    EXPECT_THROW(w.Helper->LoadFilters(name), EInOutError);
    for (const char* wrong : {"junk", "[B\\Filters\\Value]\r\nActive=0\r\n"}) {
        WriteWholeFile(name, wrong);
        EXPECT_THROW(w.Helper->LoadFilters(name), EGridError);
    }
    EXPECT_TRUE(filter.Active());
    WriteWholeFile(name, "[A\\Filters\\Value]\r\nActive=0\r\n");
    w.Helper->LoadFilters(name);
    EXPECT_FALSE(filter.Active());
}

TEST_F(Page, PagesOpenCloseAndKeepThePlace) {
    TOrvPageControl pages;
    QStringList heard;
    const auto make = [&] {
        auto* w = new TWindow(u"P"_s);
        w->setWindowTitle(u"Список"_s);
        w->Helper->KeepTopPos = true;
        w->Helper->OnSetData = [&, w](const std::any& data) { w->setObjectName(std::any_cast<QString>(data)); };
        w->Helper->OnGetData = [w] { return std::any(w->objectName() + u'+'); };
        w->Helper->OnEnter = [&, w] { heard += u'>' + w->objectName(); };
        w->Helper->OnExit = [&, w] { heard += u'<' + w->objectName(); };
        return w;
    };
    pages.AddPage(make, QString(u"a"_s), false);
    pages.AddPage(make, QString(u"b"_s));
    pages.AddPage(make, QString(u"c"_s), true, u"Третий"_s);
    pages.show();
    pages.HelperOf(0)->Grid->GotoCell(2, 0);
    pages.setCurrentIndex(2);
    EXPECT_EQ(pages.HelperOf(2)->Grid->CurrentRow(), 2);
    EXPECT_FALSE(pages.HelperOf(0)->OnClosePage);
    pages.HelperOf(2)->OnClosePage();  // the page to the left follows
    EXPECT_EQ(pages.currentIndex(), 1);
    pages.HelperOf(1)->OnClonePage();
    EXPECT_EQ(pages.tabText(2), u"Список");
    pages.setCurrentIndex(0);
    pages.DestroyPage(0);  // and to the right of the first
    EXPECT_EQ(heard.join(u' '), u">a <a >c <c >b <b >a <a >b");
    EXPECT_THROW(pages.AddPage(make, 5), std::bad_any_cast);
    EXPECT_EQ(pages.count(), 2);
    const int fresh = pages.ReplacePage(0, make);
    EXPECT_EQ(pages.widget(fresh)->objectName(), u"b+");
    EXPECT_EQ(pages.count(), 2);
}

TEST_F(Page, AnotherListGivesTheValue) {
    TWindow w(u"A"_s);
    TColumnData& machine = w.Grid->AddColumn(cdtLongEnum, u"M"_s, u"Машина"_s);
    TWindow* open = nullptr;
    machine.Lookup = [&] { return open = new TWindow(u"L"_s); };
    TCellData value;
    EXPECT_THROW(ShowLookupForm(machine, value), EError);  // that window does not serve
    machine.Lookup = [&] {
        open = new TWindow(u"L"_s);
        open->Helper->OnSetLookup = [&](const TColumnData&, int, const std::vector<int>*) {
            return open->Helper->CommonData() == 7;
        };
        QMetaObject::invokeMethod(
            open,
            [&] {
                open->Grid->GotoCell(1, 0);
                QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
                QApplication::sendEvent(open->Grid, &enter);
            },
            Qt::QueuedConnection);
        return open;
    };
    w.Helper->SetCommonData(7);
    std::vector<int> marked{0, 2};
    EXPECT_TRUE(ShowLookupForm(machine, value, &marked));
    EXPECT_EQ(value, TCellData(1, cdtLongEnum));
    EXPECT_EQ(marked, (std::vector<int>{0, 2}));
}

TEST_F(Page, TheLastPageTakesItsWindowAlong) {
    QWidget window;
    auto* pages = new TOrvPageControl(&window);
    for (int i = 0; i < 2; ++i) pages->AddPage([] { return new TWindow(u"P"_s); });
    window.show();
    EXPECT_THROW(pages->ReplacePage(0, [] { return new QWidget; }), EAssert);
    ASSERT_EQ(pages->count(), 1);
    EXPECT_TRUE(window.isVisible());
    pages->HelperOf(0)->OnClosePage();
    EXPECT_FALSE(window.isVisible());
}

TEST_F(Page, LinksOfOuterHelpersHoldOverInnerOnesButNotOverAList) {
    QWidget window;
    auto* around = new TActionHelper(&window);
    auto* page = new TWindow(u"A"_s);
    (new QVBoxLayout(&window))->addWidget(page);
    window.show();
    QString ran;
    const auto inner = [&] { ran += u"inner"_s; };
    const auto outer = [&] { ran += u"outer"_s; };
    const auto never = [](QAction& action) { action.setEnabled(false); };
    const struct {
        TPageActionLink Inner, Outer;
        bool Visible;
        QString Ran;
    } cases[] = {
        {{ActClosePage, visShow, inner}, {ActClosePage, visShow, outer}, true, u"outer"_s},
        {{ActClosePage, visShow, inner}, {ActClosePage, visDefault}, true, u"inner"_s},
        {{ActClosePage, visShow, inner}, {ActClosePage, visHide}, false, {}},
        {{ActClosePage, visShow, inner}, {ActClosePage, visDefault, {}, never}, true, {}},
        {{ActClosePage, visDefault, inner}, {ActClonePage, visShow, outer}, false, {}},
        {{ActMarkVisible, visShow, inner}, {ActMarkVisible, visHide, outer}, true, {}},
    };
    Focus(page->Grid);
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        page->Helper->ActionLinks = {c.Inner};
        around->ActionLinks = {c.Outer};
        module.Update();
        ran.clear();
        module.Action(c.Inner.Action)->trigger();
        EXPECT_EQ(module.Action(c.Inner.Action)->isVisible(), c.Visible);
        EXPECT_EQ(ran, c.Ran);
    }
    EXPECT_EQ(page->Grid->Items.Marks.Count(), 3);
}

TEST_F(Page, AnOuterListServesWhatTheInnerOneLacks) {
    TWindow outer(u"A"_s), elsewhere(u"C"_s);
    auto* inner = new TWindow(u"B"_s);
    outer.layout()->addWidget(inner);
    inner->show();
    inner->Helper->IniStorage.reset();
    Focus(elsewhere.Grid);
    QString heard;
    outer.Helper->OnActionsChanged = [&] { heard += u'O'; };
    inner->Helper->OnActionsChanged = [&] { heard += u'I'; };
    module.Bind(inner->Helper);
    module.Bind(inner->Helper);
    EXPECT_EQ(heard, u"OI");

    for (TActionId id : {ActMarkVisible, ActSaveSettings}) module.Action(id)->trigger();
    EXPECT_EQ(inner->Grid->Items.Marks.Count(), 3);
    EXPECT_EQ(outer.Grid->Items.Marks.Count(), 0);
    EXPECT_TRUE(outer.Helper->HasSettings());
    inner->Helper->OnSetDynamicAction = [&] { module.Action(ActClearMarks)->setEnabled(false); };
    outer.Grid->hide();
    module.Update();
    EXPECT_FALSE(Can(ActSaveSettings));
    EXPECT_FALSE(Can(ActClearMarks));
    module.Bind(nullptr);
}

TEST_F(Page, PagesHearTheirControl) {
    QStringList heard;
    TOrvPageControl pages;
    pages.CommonData = 7;
    for (const int n : {1, 2})
        pages.AddPage([&, n] {
            auto* w = new TWindow(u"P"_s);
            TPageHelper* h = w->Helper;
            h->OnCommonDataChanged = [&, h] { heard += Format(u"data%d", h->CommonData()); };
            h->OnResize = [&, n] { heard += Format(u"size%d", n); };
            h->OnInvalidate = [n](int kind, bool& needRefresh) { needRefresh = kind == n; };
            w->Grid->OnRefreshVisible = [&, n](int item) {
                if (item == 0) heard += Format(u"refresh%d", n);
            };
            h->OnGetTopPos = [n](TTopPos& top) { top.Place.Current.Object = n, top.Extra = 10 * n; };
            h->OnSetTopPos = [&](const TTopPos& top) { heard += Format(u"top%d", top.Extra); };
            return w;
        });
    pages.show();
    pages.InvalidatePages(2);
    pages.setCurrentIndex(1);
    EXPECT_EQ(heard.join(u' '), u"data7 data7 size1 size2 refresh2 top10");
}

TEST_F(Page, CommandsGetTheObjectsOfCells) {
    TWindow w(u"A"_s);
    TItemOrder& items = w.Grid->Items;
    items.OnItemObj = [&](int item, int column, int) { return TGridData(10 * w.Data[item].Value + column); };
    EXPECT_THROW(items.SetItemCount(3), EGridError);
    items.OnIndexOfItem = [&](TGridData object) {
        return int(std::ranges::find(w.Data, double(object / 10), &TItem::Value) - w.Data.begin());
    };
    w.Grid->GotoCell(0, 2);
    EXPECT_EQ(w.Helper->GetMarkedItems(), (std::vector<TGridData>{32}));
    items.AddMark(0, 1);
    std::ranges::reverse(w.Data);
    items.SetItemCount(3);
    w.Grid->GotoItem(2);
    EXPECT_EQ(w.Helper->GetMarkedItems(), (std::vector<TGridData>{31}));
}

TEST_F(Page, ListsTakeTheFaceAndSizeOfCaptions) {
    TWindow w(u"A"_s);
    int heard = 0;
    w.Helper->OnApplyFont = [&] { heard = w.Grid->font().pointSize(); };
    QApplication::setFont(QFont(u"DejaVu Serif"_s, 17, QFont::Bold), "QTitleBar");
    ApplyCaptionFont();
    EXPECT_EQ(FontToText(w.Grid->font()).section(u',', 0, 2), u"DejaVu Serif,17,");
    EXPECT_EQ(heard, 17);
    QApplication::setFont(QApplication::font(), "QTitleBar");
    module.GridFontHolder.SetFont({});
}
