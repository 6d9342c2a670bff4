#include "night/hands.h"

#include <cxxabi.h>
#include <future>
#include <thread>

#include <QAbstractScrollArea>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDeadlineTimer>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QTabWidget>
#include <QTableView>
#include <QToolButton>

#include "base/folders.h"
#include "base/text.h"
#include "support/mouse.h"
#include "widgets/chart/chart.h"

using namespace std::chrono_literals;

namespace {

constexpr auto hangLimit = 60s;

void Post(std::function<void()> run) {
    QMetaObject::invokeMethod(qApp, std::move(run), Qt::QueuedConnection);
}

void Await(std::promise<void>& done) {
    if (done.get_future().wait_for(hangLimit) == std::future_status::ready) return;
    std::fputs("The window thread hangs.\n", stdout);
    std::fflush(stdout);
    std::abort();
}

// Under the hourglass the program takes no clicks.
bool IsHeld() {
    return QApplication::overrideCursor() && QApplication::overrideCursor()->shape() == Qt::WaitCursor;
}

bool IsReading() {
    return std::ranges::any_of(QApplication::allWidgets(), [](const QWidget* w) {
        return w->isVisible() && w->testAttribute(Qt::WA_SetCursor) && w->cursor().shape() == Qt::WaitCursor;
    });
}

QString PlainCaption(QString text) {
    return text.remove(u'&').section(u'\t', 0, 0).simplified();
}

template <class T>
bool IsCalled(const T& control, const QString& name) {
    return control.objectName() == name || PlainCaption(control.text()) == name ||
           PlainCaption(control.toolTip()) == name;
}

// The first visible widget of this class.
QWidget* FindWidget(QWidget& window, const QString& name) {
    for (QWidget* w : QWidgetList{&window} + window.findChildren<QWidget*>()) {
        if (!w->isVisible() || !w->isEnabled() || w->window() != &window) continue;
        if (!IsOfClass(*w, name)) continue;
        const auto* area = qobject_cast<QAbstractScrollArea*>(w);
        return area ? area->viewport() : w;
    }
    return nullptr;
}

void SendKey(QWidget& widget, QKeyCombination key) {
    QKeyEvent press(QEvent::KeyPress, key.key(), key.keyboardModifiers());
    QApplication::sendEvent(&widget, &press);
}

TDeed Press(QWidget& window, const QString& name) {
    if (auto* menu = qobject_cast<QMenu*>(&window)) {
        for (QAction* line : menu->actions())
            if (line->isEnabled() && IsCalled(*line, name))
                return [menu, line] {
                    menu->setActiveAction(line);
                    if (!line->menu()) SendKey(*menu, Qt::Key_Return);
                };
        return {};
    }
    for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
        if (button->isVisible() && button->isEnabled() && IsCalled(*button, name)) return [button] { button->click(); };
    for (QAction* action : window.findChildren<QAction*>())
        if (action->isEnabled() && IsCalled(*action, name)) return [action] { action->trigger(); };
    return {};
}

TDeed TurnToPage(QWidget& window, const QString& caption) {
    for (QTabWidget* tabs : window.findChildren<QTabWidget*>())
        for (int i = 0; i < tabs->count(); ++i)
            if (PlainCaption(tabs->tabText(i)) == caption) return [tabs, i] { tabs->setCurrentIndex(i); };
    return {};
}

TDeed LeafThrough(QWidget& window, const QString&) {
    return [&window] {
        auto* tabs = window.findChild<QTabWidget*>();
        for (int i = 0; tabs && i < tabs->count(); ++i) {
            if (!tabs->isTabVisible(i)) continue;
            tabs->setCurrentIndex(i);
            window.repaint();
        }
    };
}

TDeed DoubleClick(QWidget& widget, QPoint at) {
    return [&widget, at] {
        ClickMouse(widget, at);
        QMouseEvent event(QEvent::MouseButtonDblClick, at, widget.mapToGlobal(at), Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(&widget, &event);
    };
}

TStepKind InMiddleOf(std::function<TDeed(QWidget&, QPoint)> deed) {
    return [deed](QWidget& window, const QString& words) {
        QWidget* widget = FindWidget(window, words);
        return widget ? deed(*widget, widget->rect().center()) : TDeed();
    };
}

TDeed AltClickLegend(QWidget& window, const QString&) {
    for (QWidget* widget : window.findChildren<QWidget*>())
        if (auto* chart = dynamic_cast<TChart*>(widget))
            return [chart] { ClickMouse(*chart, chart->LegendEntryRect(0).center(), Qt::AltModifier); };
    return {};
}

TDeed TypeKey(QWidget& window, const QString& words) {
    QWidget* widget = FindWidget(window, words.section(u' ', 0, 0));
    if (!widget) return {};
    return [widget, key = QKeySequence(words.section(u' ', 1))[0]] { SendKey(*widget, key); };
}

// "Значение of On": the column by its caption, and the row that begins with this text; alone, the column in the first
// row.
TDeed GoToCell(QWidget& window, const QString& words) {
    const QString caption = words.section(u" of "_s, 0, 0), rowText = words.section(u" of "_s, 1);
    for (QTableView* grid : window.findChildren<QTableView*>()) {
        if (!grid->isVisible()) continue;
        const QAbstractItemModel& cells = *grid->model();
        const QModelIndexList rows = cells.match(cells.index(0, 0), Qt::DisplayRole, rowText);
        for (int column = 0; !rows.isEmpty() && column < cells.columnCount(); ++column)
            if (cells.headerData(column, Qt::Horizontal) == caption)
                return [grid, cell = rows[0].siblingAtColumn(column)] { grid->setCurrentIndex(cell); };
    }
    return {};
}

TDeed ChooseFile(QWidget& window, const QString& name) {
    auto* edit = qobject_cast<QFileDialog*>(&window) ? window.findChild<QLineEdit*>(u"fileNameEdit"_s) : nullptr;
    if (!edit) return {};
    return [&window, edit, name] {
        edit->setText(ResolvePath(name));
        static_cast<QDialog&>(window).accept();
    };
}

void Dismiss(QWidget& window) {
    if (const auto* box = qobject_cast<QMessageBox*>(&window))
        for (QAbstractButton* button : box->buttons())
            if (box->buttonRole(button) == QMessageBox::NoRole) return button->click();
    window.close();
}

}  // namespace

void InWindowThread(const std::function<void()>& look) {
    const auto done = std::make_shared<std::promise<void>>();
    Post([&look, done] {
        look();
        done->set_value();
    });
    Await(*done);
}

bool WaitUntil(const std::function<bool()>& seen, int seconds) {
    for (const QDeadlineTimer limit(seconds * 1s); !limit.hasExpired(); std::this_thread::sleep_for(2ms)) {
        bool isSeen = false;
        InWindowThread([&] { isSeen = seen(); });
        if (isSeen) return true;
    }
    return false;
}

bool DoWhenPossible(const std::function<TDeed()>& find) {
    for (const QDeadlineTimer limit(5s); !limit.hasExpired(); std::this_thread::sleep_for(2ms)) {
        const auto looked = std::make_shared<std::promise<void>>();
        bool isFound = false;
        Post([&, looked] {
            const TDeed deed = IsHeld() ? TDeed() : find();
            isFound = bool(deed);
            looked->set_value();
            if (deed) deed();
        });
        Await(*looked);
        if (isFound) return true;
    }
    return false;
}

void WaitUntilIdle() {
    WaitUntil([] { return !IsHeld() && !IsReading(); });
    // One turn of the event loop shows a window, the next paints it or deletes what was closed.
    for (int turn = 0; turn < 2; ++turn) InWindowThread([] {});
}

bool CloseAllBut(const TWindowList& kept) {
    for (const QDeadlineTimer limit(30s); !limit.hasExpired();) {
        bool isLeft = true;
        DoWhenPossible([&]() -> TDeed {
            QWidget* window = UppermostBut(kept);
            isLeft = window;
            return [window] {
                if (window) Dismiss(*window);
            };
        });
        if (!isLeft) return true;
        WaitUntilIdle();
    }
    return false;
}

TWindowList ShownWindows() {
    TWindowList shown;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->windowType() != Qt::ToolTip) shown << window;
    return shown;
}

QWidget* UppermostBut(const TWindowList& known) {
    const TWindowList inFront{QApplication::activePopupWidget(), QApplication::activeModalWidget(),
                              QApplication::activeWindow()};
    for (const TWindowPtr& window : inFront + ShownWindows())
        if (window && window->isVisible() && !known.contains(window)) return window;
    return nullptr;
}

QString ClassOf(const QObject& object) {
    const std::unique_ptr<char, void (*)(void*)> name(
        abi::__cxa_demangle(typeid(object).name(), nullptr, nullptr, nullptr), std::free);
    return QString::fromLatin1(name.get()).section(u"::"_s, -1);
}

bool IsOfClass(const QObject& object, const QString& name) {
    return ClassOf(object) == name || object.inherits(qPrintable(name));
}

QString Describe(const QWidget& window) {
    if (const auto* box = qobject_cast<const QMessageBox*>(&window)) return u"a box: "_s + box->text();
    QStringList names;
    const auto add = [&names](const auto* control) {
        const QString caption = PlainCaption(control->text().isEmpty() ? control->toolTip() : control->text());
        names << (control->isEnabled() ? caption : u'(' + caption + u')');
    };
    for (const QAction* action : window.actions()) add(action);
    for (const QWidget* widget : window.findChildren<QWidget*>()) {
        if (!widget->isVisible()) continue;
        if (const auto* button = qobject_cast<const QAbstractButton*>(widget))
            add(button);
        else
            names << ClassOf(*widget);
    }
    names.removeDuplicates();
    return ClassOf(window) + u" \""_s + window.windowTitle() + u"\": "_s + names.join(u", ");
}

TDeed LeftClick(QWidget& widget, QPoint at) {
    return [&widget, at] { ClickMouse(widget, at); };
}

TDeed RightClick(QWidget& widget, QPoint at) {
    return [&widget, at] {
        QContextMenuEvent event(QContextMenuEvent::Mouse, at, widget.mapToGlobal(at));
        QApplication::sendEvent(&widget, &event);
    };
}

std::map<QString, TStepKind> CommonSteps() {
    return {{u"press"_s, Press},
            {u"page"_s, TurnToPage},
            {u"pages"_s, LeafThrough},
            {u"key"_s, TypeKey},
            {u"cell"_s, GoToCell},
            {u"file"_s, ChooseFile},
            {u"click"_s, InMiddleOf(LeftClick)},
            {u"alt-click-legend"_s, AltClickLegend},
            {u"double-click"_s, InMiddleOf(DoubleClick)},
            {u"right-click"_s, InMiddleOf(RightClick)}};
}
