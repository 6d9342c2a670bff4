#include "forms/core/fb_props.h"

#include <QApplication>
#include <QBoxLayout>
#include <QContextMenuEvent>
#include <QMenu>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QTabBar>
#include <QTabWidget>

#include "base/ask.h"
#include "base/scoped.h"
#include "forms/check/check_form.h"
#include "forms/core/commands.h"
#include "forms/fields/field_cells.h"
#include "forms/fields/field_grid.h"
#include "forms/fields/refs_grid.h"

namespace {

constexpr QSize smallestForm{485, 419};

// Scrolls only where the screen is too small for the page.
class TPageSheet final : public QScrollArea {
public:
    explicit TPageSheet(QWidget* body) {
        setFrameShape(NoFrame);
        setFocusPolicy(Qt::NoFocus);
        setWidgetResizable(true);
        setWidget(body);
        body->setAutoFillBackground(false);
        viewport()->setAutoFillBackground(false);
    }
    QSize sizeHint() const override {
        const QSize hint = widget()->sizeHint();
        return {hint.width(), std::max(hint.height(), widget()->heightForWidth(hint.width()))};
    }
};

// Until a window is shown, a group does not tell the layout around it that it has grown.
void MeasureAnew(QWidget& widget) {
    for (QWidget* child : widget.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) MeasureAnew(*child);
    if (QLayout* layout = widget.layout()) {
        for (QLayout* inner : layout->findChildren<QLayout*>()) inner->invalidate();
        layout->invalidate();
    }
    widget.updateGeometry();
}

// Most forms are closed without a look at the references or flags, so their grids are made when first shown.
template <class Grid>
void AddLazyGrid(TPropsPage& page, std::function<Grid*()> make) {
    auto* holder = new QWidget;
    (new QVBoxLayout(holder))->setContentsMargins({});
    page.Add(holder, true).OnRefresh([holder, make, grid = static_cast<Grid*>(nullptr)]() mutable {
        if (!holder->isVisibleTo(holder->window())) return;
        if (!grid) holder->layout()->addWidget(grid = make());
        grid->Refresh();
    });
}

}  // namespace

QString DetailTitle(const TFB& fb) {
    return fb.Comment.isEmpty() ? fb.Name() : fb.Name() + u" ("_s + fb.Comment + u')';
}

TPropsPage::TPropsPage(TPlantAccess& access, TFBDraft& draft, const QString& title)
    : TRows(access, draft, nullptr, new QWidget), Title(title), sheet(new TPageSheet(Control)) {}

// ── Making the form ─────────────────────────────────────────────────────────────────────────────────────────────────

TFbProps::TFbProps() : tabs(new QTabWidget), buttons(new QWidget) {
    auto* all = new QVBoxLayout(this);
    all->addWidget(tabs, 1);
    all->addWidget(buttons);
    tabs->setUsesScrollButtons(false);
    connect(&timer, &QTimer::timeout, this, [this] {
        try {
            Tick();
        } catch (const EError&) {  // it would be told three times a second
        }
    });
}

// The controls go first: one that loses the keyboard may still speak to its row.
TFbProps::~TFbProps() {
    tabs->disconnect(this);
    delete tabs;
    if (!access) return;
    const auto locked = Lock();
    pages.clear();
    draft.reset();
}

void TFbProps::AddButtons() {
    auto* line = new QHBoxLayout(buttons);
    line->setContentsMargins({});
    line->addStretch();
    const std::pair<QString, void (TFbProps::*)()> all[] = {{u"Проверить"_s, &TFbProps::CheckClick},
                                                            {u"Сохранить"_s, &TFbProps::SaveClick},
                                                            {u"Применить"_s, &TFbProps::ApplyClick},
                                                            {u"Отмена"_s, &TFbProps::reject}};
    for (const auto& [caption, click] : all) {
        auto* button = new QPushButton(caption);
        button->setAutoDefault(false);
        button->setFocusPolicy(Qt::TabFocus);  // a cell that loses the keyboard stores its text, even to "Отмена"
        connect(button, &QPushButton::clicked, this, click);
        line->addWidget(button);
    }
}

void TFbProps::Open(TPlantAccessPtr plant, TFB& fb) {
    access = std::move(plant);
    const auto locked = Lock();
    Assert(Level() <= smEditor);
    draft = std::make_unique<TFBDraft>(*access, fb);
    setWindowTitle(DetailTitle(fb));
    AddStandardPages();
    Build();
    AddGridPages();
    AddButtons();  // last, so that Tab comes to them after the pages
    for (const auto& page : pages) tabs->setTabText(tabs->indexOf(page->sheet), page->Title);
    LoadPages();
    UpdatePages();
    for (const TPropsPageId id : {pgStatus, pgTunings, FirstPage()})
        if (IsShown(Page(id))) tabs->setCurrentWidget(Page(id).sheet);
    // Every page is filled once, so that the window gets the size that their texts need.
    for (const auto& page : pages)
        if (IsShown(*page) && page->sheet != tabs->currentWidget()) {
            page->Refresh();
            page->UpdateState();
        }
    Enter(pages[size_t(std::max(tabs->currentIndex(), 0))].get());
    FitToScreen();
    tabs->setFocus();
    connect(tabs, &QTabWidget::currentChanged, this, &TFbProps::PageChanged);
    connect(access.get(), &TPlantAccess::Lost, this, &TFbProps::LinkLost);
}

TPropsPage& TFbProps::AddPage(const QString& title) {
    TPropsPage& page = *pages.emplace_back(std::make_unique<TPropsPage>(*access, *draft, title));
    tabs->addTab(page.sheet, title);
    return page;
}

void TFbProps::AddStandardPages() {
    AddPage(u"Основные"_s).Hide();
    AddPage(u"Настройки"_s);
    AddPage(u"Состояние"_s);
    AddPage(u"Тревоги"_s);
    AddPage(u"Управление"_s).ShownIf = [this] { return Level() > smOper; };
    AddPage(u"Флаги"_s).ShownIf = [this] { return access->Role() == nrServer && Level() >= smAdmin; };
    AddPage(u"Имитатор"_s).ShownIf = [this] { return Level() == smAdmin ? FB().SimPrj() : Level() > smOper; };
    AddPage(u"Ссылки"_s).ShownIf = [this] { return FB().RefCount() > 0 && access->Role() != nrRunner; };
}

void TFbProps::AddGridPages() {
    AddLazyGrid<TFBGridForm>(Page(pgFlags), [this] {
        auto* grid = new TFBGridForm(*access, FB());
        grid->ShowFlagsLayout();
        return grid;
    });
    AddLazyGrid<TFbRefsProp>(Page(pgRefs), [this] { return new TFbRefsProp(*access, *draft); });
}

void TFbProps::AddCommandPage() {
    Page(pgControl).Add(new TFbControlProp(*access, FB()));
}

TPropsPageId TFbProps::FirstPage() const {
    return Level() == smOper ? pgStatus : Level() == smSimulate ? pgSimulate : pgTunings;
}

void TFbProps::FitToScreen() {
    const QSize room = screen()->availableSize() - QSize(20, 50);  // the window's frame needs the rest
    MeasureAnew(*tabs);
    // The grids of these two pages are not made yet.
    QSize page(IsShown(Page(pgFlags)) ? 960 : IsShown(Page(pgRefs)) ? 660 : 0, 0);
    for (const auto& p : pages)
        if (!p->IsEmpty()) page = page.expandedTo(p->sheet->sizeHint());
    const QMargins margins = layout()->contentsMargins();
    const int below = buttons->sizeHint().height() + layout()->spacing();
    page += QSize(8, tabs->tabBar()->sizeHint().height() + 8 + below);
    setMinimumSize(smallestForm.boundedTo(room));
    resize(page.grownBy(margins).expandedTo(smallestForm).boundedTo(room));
}

// ── Pages ───────────────────────────────────────────────────────────────────────────────────────────────────────────

bool TFbProps::IsShown(const TPropsPage& page) const {
    return !page.IsEmpty() && (!page.ShownIf || page.ShownIf());
}

void TFbProps::UpdatePages() {
    const TScoped quiet(switching, true);
    for (int i = 0; i < int(pages.size()); ++i)
        if (const bool shown = IsShown(*pages[size_t(i)]); shown != tabs->isTabVisible(i)) {
            tabs->setTabVisible(i, shown);
            tabs->setTabEnabled(i, shown);  // Ctrl+Tab passes over a disabled page, but stops before a hidden one
        }
    for (int i = 0; i < tabs->count() && !tabs->isTabVisible(tabs->currentIndex()); ++i)
        if (tabs->isTabVisible(i)) tabs->setCurrentIndex(i);
    buttons->setHidden(Level() >= smEditor);
}

void TFbProps::LoadPages() {
    for (const auto& page : pages) {
        page->Load();
        page->UpdateState();
    }
}

void TFbProps::Enter(TPropsPage* page) {
    if (page == active) return;
    if (TPropsPage* left = std::exchange(active, page))
        for (const auto& handler : left->onHide) handler();
    if (!page) return timer.stop();
    timer.start(page->Interval);
    for (const auto& handler : page->onShow) handler();
    page->Refresh();
    page->UpdateState();
}

// A page with a text that does not convert is not left.
void TFbProps::PageChanged() {
    if (switching || !active) return;
    Attempt([this] {
        const auto locked = Lock();
        active->Store(false);
    });
    Guarded([this] {
        const auto locked = Lock();
        if (active) Enter(pages[size_t(tabs->currentIndex())].get());
    });
}

void TFbProps::Tick() {
    if (!active) return;
    const auto locked = Lock();
    UpdatePages();
    draft->Refresh();
    Refresh();
    if (TPropsPage* current = pages[size_t(tabs->currentIndex())].get(); current != active) return Enter(current);
    active->Refresh();
    active->UpdateState();
}

void TFbProps::contextMenuEvent(QContextMenuEvent* e) {
    QMenu menu(this);
    Guarded([&] { BuildFBCommandMenu(menu, *access, FB()); });
    if (!menu.isEmpty()) menu.exec(e->globalPos());
}

// ── The buttons ─────────────────────────────────────────────────────────────────────────────────────────────────────

bool TFbProps::Attempt(const std::function<void()>& work) {
    return Guarded([&] {
        try {
            access->CheckNotLost();
            work();
        } catch (const EBadInput& e) {
            const TScoped quiet(switching, true);
            RevealControl(*e.Control);
            throw;
        }
    });
}

void TFbProps::CommitPages(bool checking) {
    StoreTypedCells(*tabs);
    const auto locked = Lock();
    for (const auto& page : pages) page->Store(!checking);
    draft->Refresh();
}

bool TFbProps::Check(bool showAlways) {
    return CheckAndShow(this, access->Project(), &EditFB(), showAlways);
}

void TFbProps::CheckClick() {
    Attempt([this] {
        CommitPages(true);
        Check(true);
    });
}

void TFbProps::Submit(bool save) {
    if (waiting) return;
    const bool applied = Attempt([&] {
        CommitPages(false);
        access->CheckNotLost();  // it may have asked something, and the link gone meanwhile
        const auto locked = Lock();
        draft->CheckEdits();
        if (access->Server() && !access->RunsPlant()) {
            // The answer may outlive the form, and a failure must be told all the same.
            draft->Send(save, {qApp, [form = QPointer(this), save](const TWriteResult& result) {
                                   if (form) form->Answered(save, result);
                                   if (!result.Confirmed) Ask(akError, result.Problem);
                               }});
            return SetWaiting(true);
        }
        ApplyToBlock();
        draft->Applied();
        LoadPages();
        if (save && !draft->IsBlockItself()) access->Project().SavePrj = true;
    });
    if (applied && save && !waiting) accept();
}

void TFbProps::Answered(bool save, const TWriteResult& result) {
    SetWaiting(false);
    if (access->IsLost() || !result.Confirmed) return;
    Guarded([&] {
        const auto locked = Lock();
        draft->Applied();
        LoadPages();
    });
    if (save) accept();
}

// The pages wait too: what was typed now would count as sent.
void TFbProps::SetWaiting(bool on) {
    if (on) focused = focusWidget();
    waiting = on;
    tabs->setEnabled(!on);
    buttons->setEnabled(!on);
    if (!on && focused) focused->setFocus();
}

void TFbProps::LinkLost() {
    waiting = false;
    CloseWindowsAbove(*this);
    reject();
}

void TFbProps::done(int result) {
    if (waiting) return;
    DropTypedCells(*tabs);
    Guarded([this] {
        const auto locked = Lock();
        Enter(nullptr);
    });
    QDialog::done(result);
}

// ── The form of all other types ─────────────────────────────────────────────────────────────────────────────────────

void TDefaultFbProps::Build() {
    const std::pair<TPropsPageId, quint32> all[] = {
        {pgTunings, TuningAccessBits}, {pgStatus, StatusAccessBits}, {pgAlarms, AlarmAccessBits}};
    for (const auto& [id, mask] : all) {
        auto* grid = new TFBGridForm(Access(), FB(), id == pgTunings ? &Draft() : nullptr);
        grid->SetFilterMask(mask);
        Page(id).Add(grid, true).OnRefresh([grid] { grid->Refresh(); });
    }
}
