#include "grid/pages/page_control.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QTabBar>

#include "base/ask.h"
#include "grid/pages/action_module.h"

TOrvPageControl::TOrvPageControl(QWidget* parent) : QTabWidget(parent) {
    connect(this, &QTabWidget::currentChanged, this, &TOrvPageControl::Changed);
}

TPageHelper* TOrvPageControl::HelperOf(int page) const {
    const QWidget* form = widget(page);
    return form ? form->findChild<TPageHelper*>(QString(), Qt::FindDirectChildrenOnly) : nullptr;
}

TOrvPageControl::TPage* TOrvPageControl::Find(const QWidget* form) {
    const auto it = std::find_if(pages.begin(), pages.end(), [&](const TPage& p) { return p.Form == form; });
    return it == pages.end() ? nullptr : &*it;
}

int TOrvPageControl::Insert(int at, const TNewForm& make, const std::any& data, bool canClose, const QString& caption) {
    std::unique_ptr<QWidget> form(make());
    if (auto* helper = form->findChild<TPageHelper*>(QString(), Qt::FindDirectChildrenOnly)) {
        helper->SetCommonData(CommonData);
        if (helper->OnSetData) helper->OnSetData(data);
        helper->LoadGridSettings();
        QWidget* page = form.get();
        if (canClose) helper->OnClosePage = [this, page] { CloseByCommand(indexOf(page)); };
        helper->OnClonePage = [this, page] { ClonePage(indexOf(page)); };
    }
    pages.push_back({form.get(), make, canClose});
    const QString text = caption.isEmpty() ? form->windowTitle() : caption;
    return insertTab(at, form.release(), text);
}

int TOrvPageControl::AddPage(const TNewForm& form, const std::any& data, bool canClose, const QString& caption) {
    return Insert(count(), form, data, canClose, caption);
}

int TOrvPageControl::ClonePage(int page) {
    const TPageHelper* helper = HelperOf(page);
    Assert(helper, u"only a page with a helper can be cloned"_s);
    const int copy =
        AddPage(Find(widget(page))->New, helper->OnGetData ? helper->OnGetData() : std::any(), true, tabText(page));
    setTabToolTip(copy, tabToolTip(page));
    return copy;
}

int TOrvPageControl::ReplacePage(int page, const TNewForm& form) {
    const TPageHelper* helper = HelperOf(page);
    Assert(helper, u"only a page with a helper can be replaced"_s);
    QWidget* old = widget(page);
    const bool isActive = page == currentIndex(), ownCaption = tabText(page) == old->windowTitle();
    const std::any data = helper->OnGetData ? helper->OnGetData() : std::any();
    const bool canClose = Find(old)->CanClose;
    const QString caption = ownCaption ? QString() : tabText(page);
    // The old page goes even when the new one fails, as the user asked for another.
    const auto drop = [&] { DestroyPage(indexOf(old)); };
    int fresh = -1;
    try {
        fresh = Insert(page + 1, form, data, canClose, caption);
    } catch (...) {
        drop();
        throw;
    }
    QWidget* now = widget(fresh);
    if (!HelperOf(fresh)) {
        DestroyPage(fresh);
        drop();
        throw EAssert(u"only a page with a helper can replace another"_s);
    }
    if (isActive) setCurrentWidget(now);
    drop();
    return indexOf(now);
}

void TOrvPageControl::DestroyPage(int page) {
    QWidget* form = widget(page);
    Assert(form, u"no such page"_s);
    if (OnDestroyPage) OnDestroyPage(page);
    if (page == currentIndex() && count() > 1) setCurrentIndex(page == 0 ? 1 : page - 1);
    if (auto* helper = HelperOf(page); helper && form == active && helper->OnExit) helper->OnExit();
    if (form == active) active = nullptr;
    std::erase_if(pages, [&](const TPage& p) { return p.Form == form; });
    removeTab(indexOf(form));
    form->deleteLater();  // the call may come from one of the page's own commands
}

// A window that is nothing but its pages goes with the last of them.
void TOrvPageControl::CloseByCommand(int page) {
    DestroyPage(page);
    if (count() == 0 && parentWidget() && parentWidget()->isWindow()) parentWidget()->close();
}

void TOrvPageControl::Changed() {
    QWidget* now = currentWidget();
    if (now == active) return;
    if (auto* left = active ? HelperOf(indexOf(active)) : nullptr) Leave(*left);
    active = now;
    if (TPageHelper* entered = HelperOf(currentIndex())) Enter(*entered);
    TActionModule::Get().Bind(TActionHelper::Of(now ? now : this));
}

void TOrvPageControl::Leave(TPageHelper& helper) {
    const TTopPos before = std::exchange(top, helper.GetTopPos());
    topMoved = top.Place.Current.Object != before.Place.Current.Object;
    if (helper.OnExit) helper.OnExit();
}

// A page that stands on the right item already keeps its own view of it.
void TOrvPageControl::Enter(TPageHelper& helper) {
    if (top.FormKind && (topMoved || helper.GetTopPos().Place.Current.Object != top.Place.Current.Object))
        helper.SetTopPos(top);
    top = helper.GetTopPos();
    if (helper.OnEnter) helper.OnEnter();
}

void TOrvPageControl::InvalidatePages(int kind) {
    if (OnInvalidatePages) OnInvalidatePages(kind);
    for (int page = 0; page < count(); ++page)
        if (TPageHelper* helper = HelperOf(page)) helper->Invalidate(kind);
}

void TOrvPageControl::resizeEvent(QResizeEvent* e) {
    QTabWidget::resizeEvent(e);
    for (int page = 0; page < count(); ++page)
        if (const TPageHelper* helper = HelperOf(page); helper && helper->OnResize) Guarded(helper->OnResize);
}

void TOrvPageControl::contextMenuEvent(QContextMenuEvent* e) {
    if (e->reason() == QContextMenuEvent::Keyboard) return PopupAtTab();
    const int page = tabBar()->tabAt(tabBar()->mapFromParent(e->pos()));
    if (page < 0 || !PopupMenu) return;
    setCurrentIndex(page);
    PopupMenu->popup(e->globalPos());
}

void TOrvPageControl::keyPressEvent(QKeyEvent* e) {
    if (e->key() == Qt::Key_F10 && e->modifiers() == Qt::ShiftModifier)
        PopupAtTab();
    else
        QTabWidget::keyPressEvent(e);
}

void TOrvPageControl::PopupAtTab() {
    if (PopupMenu) PopupMenu->popup(tabBar()->mapToGlobal(tabBar()->tabRect(currentIndex()).topLeft() + QPoint(8, 8)));
}
