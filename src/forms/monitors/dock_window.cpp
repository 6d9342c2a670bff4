#include "forms/monitors/dock_window.h"

#include <QApplication>
#include <QBoxLayout>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QTabBar>
#include <QTabWidget>

#include "base/text.h"
#include "forms/core/window_place.h"
#include "widgets/placement.h"

namespace {

// The title bar is the window manager's, which tells nobody where a window is dropped.
class TDockGrip final : public QWidget {
public:
    TDockGrip() {
        setFixedHeight(10);
        setCursor(Qt::OpenHandCursor);
        setToolTip(u"Перетащите в окно другого монитора, чтобы сделать его страницей"_s);
    }

private:
    void paintEvent(QPaintEvent*) override {
        constexpr int length = 48;
        QPainter painter(this);
        painter.setPen(QPen(palette().color(QPalette::Dark), 2, Qt::DotLine));
        for (const int y : {3, 7}) painter.drawLine((width() - length) / 2, y, (width() + length) / 2, y);
    }
};

}  // namespace

TDockWindow::TDockWindow(const QString& name) : Name(name), grip(new TDockGrip), tabs(new QTabWidget) {
    setWindowTitle(name);
    setAttribute(Qt::WA_QuitOnClose, false);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->setSpacing(0);
    all->addWidget(grip);
    all->addWidget(tabs);
    tabs->setDocumentMode(true);
    tabs->setTabBarAutoHide(true);
    grip->installEventFilter(this);
    tabs->tabBar()->installEventFilter(this);
}

TDockWindow::~TDockWindow() {
    std::erase(Presented(), this);
}

TSettings TDockWindow::AllSettings() {
    return UserSettings(u"Software\\Velkor\\QX\\MonitorForms");
}

std::vector<TDockWindow*>& TDockWindow::Presented() {
    static std::vector<TDockWindow*> windows;
    return windows;
}

void TDockWindow::SetContent(QWidget* content) {
    tabs->setTabToolTip(tabs->addTab(content, Name), Name);
    setFocusProxy(content);
}

void TDockWindow::Present() {
    if (!std::ranges::count(Presented(), this))
        Restore();
    else if (host)
        host->tabs->setCurrentWidget(this);
    else
        tabs->setCurrentWidget(focusProxy());
    TDockWindow& outer = Outermost();
    outer.setWindowState(outer.windowState() & ~Qt::WindowMinimized);
    outer.show();
    outer.raise();
    outer.activateWindow();
    outer.tabs->currentWidget()->setFocus();
}

void TDockWindow::Close() {
    if (closed) return;
    const std::vector<TDockWindow*> pages = Pages();
    for (TDockWindow* page : pages)
        if (std::erase(Presented(), page)) page->Save();
    for (TDockWindow* page : pages) {
        page->closed = true;
        page->Closing();
        page->LeaveHost();
        page->hide();
    }
}

// ── Pages ───────────────────────────────────────────────────────────────────────────────────────────────────────────

std::vector<TDockWindow*> TDockWindow::Pages() const {
    std::vector<TDockWindow*> pages;
    for (int i = 0; i < tabs->count(); ++i) {
        auto* guest = qobject_cast<TDockWindow*>(tabs->widget(i));
        pages.push_back(guest ? guest : const_cast<TDockWindow*>(this));
    }
    return pages;
}

QStringList TDockWindow::PageNames() const {
    QStringList names;
    for (const TDockWindow* page : Pages()) names << page->Name;
    return names;
}

QString TDockWindow::ActivePageName() const {
    return PageNames().value(tabs->currentIndex());
}

// A guest has no guests of its own: they come along as pages beside it.
void TDockWindow::TakeGuest(TDockWindow& guest) {
    const std::vector<TDockWindow*> pages = guest.Pages();
    for (TDockWindow* page : pages) page->LeaveHost();
    for (TDockWindow* page : pages) {
        page->host = this;
        page->wantedHost.clear();
        page->grip->hide();
        page->setWindowState(Qt::WindowNoState);
        tabs->setTabToolTip(tabs->addTab(page, page->Name), page->Name);
    }
    grip->hide();
    tabs->setCurrentWidget(&guest);
}

void TDockWindow::LeaveHost() {
    TDockWindow* left = std::exchange(host, nullptr);
    if (!left) return;
    left->tabs->removeTab(left->tabs->indexOf(this));
    left->grip->setVisible(left->tabs->count() == 1);
    left->dragged = nullptr;
    setParent(nullptr);
    grip->show();
}

void TDockWindow::DockInto(TDockWindow& window) {
    TDockWindow& target = window.Outermost();
    if (&target == &Outermost() || closed || target.closed) return;
    target.storedPages.clear();
    target.storedActivePage.clear();
    target.TakeGuest(*this);
}

void TDockWindow::Float() {
    if (!host) return;
    const QRect place = host->geometry().translated(30, 30);
    LeaveHost();
    setGeometry(place);
    MoveOntoScreen(*this);
    show();
}

// ── What is kept ────────────────────────────────────────────────────────────────────────────────────────────────────

void TDockWindow::Save() {
    TSettings own = AllSettings().Sub(Name);
    SavePlacement(Outermost(), own);
    own.SetStr(u"HostDockSite", host ? host->Name : QString());
    own.SetStrings(u"PageList", tabs->count() > 1 ? PageNames() : QStringList());
    own.SetStr(u"ActivePage", ActivePageName());
}

void TDockWindow::Restore() {
    const TSettings own = AllSettings().Sub(Name);
    // Left to the window manager it would open over the menu and the clock.
    if (!RestorePlacement(*this, own)) move(screen()->availableGeometry().center() - rect().center());
    wantedHost = own.GetStr(u"HostDockSite");
    storedPages = own.GetStrings(u"PageList");
    storedActivePage = own.GetStr(u"ActivePage");
    Presented().push_back(this);
    for (TDockWindow* guest : Presented())
        for (TDockWindow* wanted : Presented())
            if (SameText(guest->wantedHost, wanted->Name) && &wanted->Outermost() != guest) {
                wanted->Outermost().TakeGuest(*guest);
                wanted->Outermost().RestoreOrder();
            }
}

void TDockWindow::RestoreOrder() {
    const auto pageNamed = [this](const QString& name) {
        const QStringList names = PageNames();
        for (int i = 0; i < names.size(); ++i)
            if (SameText(names[i], name)) return i;
        return -1;
    };
    int place = 0;
    for (const QString& name : storedPages)
        if (const int page = pageNamed(name); page >= place) tabs->tabBar()->moveTab(page, place++);
    if (const int page = pageNamed(storedActivePage); page >= 0) tabs->setCurrentIndex(page);
}

// ── The mouse ───────────────────────────────────────────────────────────────────────────────────────────────────────

bool TDockWindow::eventFilter(QObject* handle, QEvent* e) {
    const auto pageAt = [&](const QPoint& at) {
        const int tab = handle == grip ? 0 : tabs->tabBar()->tabAt(at);
        return tab >= 0 ? Pages()[size_t(tab)] : nullptr;
    };
    if (e->type() == QEvent::ContextMenu) {
        const auto* click = static_cast<QContextMenuEvent*>(e);
        if (TDockWindow* page = pageAt(click->pos())) page->OfferDocking(click->globalPos());
        return true;
    }
    if (e->type() == QEvent::MouseButtonPress && static_cast<QMouseEvent*>(e)->button() == Qt::LeftButton) {
        dragged = pageAt(static_cast<QMouseEvent*>(e)->position().toPoint());
        return handle == grip;
    }
    if (e->type() == QEvent::MouseMove && dragged) setCursor(Qt::DragMoveCursor);
    if (e->type() == QEvent::MouseButtonRelease) {
        unsetCursor();
        if (TDockWindow* page = std::exchange(dragged, nullptr))
            page->Drop(static_cast<QMouseEvent*>(e)->globalPosition().toPoint());
    }
    return false;
}

void TDockWindow::Drop(const QPoint& at) {
    if (auto* target = qobject_cast<TDockWindow*>(QApplication::topLevelAt(at))) return DockInto(*target);
    if (!host || host->frameGeometry().contains(at)) return;
    Float();
    move(at);
    MoveOntoScreen(*this);
}

void TDockWindow::OfferDocking(const QPoint& at) {
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (host) menu->addAction(u"Отделить"_s, this, &TDockWindow::Float);
    for (TDockWindow* other : Presented())
        if (!other->host && other != &Outermost())
            menu->addAction(u"Присоединить к "_s + other->Name, other, [this, other] { DockInto(*other); });
    menu->addAction(u"Закрыть"_s, this, &TDockWindow::Close);
    menu->popup(at);
}
