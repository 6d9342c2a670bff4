// The eyes of the end-to-end tests. Qt loads this plug-in into an unchanged program (QT_QPA_GENERIC_PLUGINS), where it
// answers each byte on the standard input with a line that holds a TScreen. Clicks and keys come from the X server:
// the plug-in only looks, and gives the databases more time.
#include <cstdio>
#include <unistd.h>

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QGenericPlugin>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QScrollBar>
#include <QSocketNotifier>
#include <QTabBar>
#include <QWindow>

#include "frames/elements/library/label.h"
#include "frames/window/frame_window.h"
#include "reports/database/sql_worker.h"
#include "screenwright/inspector/property_surface.h"
#include "screenwright/windows/design_window.h"
#include "support/screen.h"
#include "widgets/chart/chart.h"
#include "widgets/slips.h"

namespace {

QString TextOf(const QWidget& widget) {
    if (const auto* label = qobject_cast<const QLabel*>(&widget)) return label->text();
    if (const auto* line = qobject_cast<const QLineEdit*>(&widget)) return line->text();
    if (const auto* box = qobject_cast<const QComboBox*>(&widget)) return box->currentText();
    if (const auto* button = qobject_cast<const QAbstractButton*>(&widget)) return button->text();
    return {};
}

class TWindowReader {
public:
    TWindowReader(QWidget& window, QList<TSight>& sights) : window(window), sights(sights) {}

    void Read(QWidget& widget) {
        if (!widget.objectName().startsWith(u"qt_")) Add(widget, widget.rect(), widget.objectName(), TextOf(widget));
        if (auto* menu = qobject_cast<QMenu*>(&widget)) ReadLines(*menu);
        if (auto* bar = qobject_cast<QMenuBar*>(&widget)) ReadLines(*bar);
        if (auto* tabs = qobject_cast<QTabBar*>(&widget)) ReadTabs(*tabs);
        if (auto* list = qobject_cast<QAbstractItemView*>(&widget)) ReadItems(*list, list->rootIndex());
        if (auto* chart = dynamic_cast<TChart*>(&widget)) ReadCurves(*chart);
        if (auto* inspector = dynamic_cast<TPropertySurface*>(&widget)) ReadRows(*inspector);
        if (auto* running = dynamic_cast<TForm_TechKadr*>(&widget)) ReadElements(running->Frame());
        if (auto* drawn = dynamic_cast<TForm_ProtoTechKadr*>(&widget)) ReadElements(drawn->Frame());
        for (QWidget* child : widget.findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            if (child->isVisible() && !child->isWindow()) Read(*child);
    }

private:
    void Add(const QWidget& in, const QRect& place, const QString& name, QString text, bool isEnabled = true) {
        const QRect seen = place & in.rect();
        if (seen.isEmpty() || (name.isEmpty() && text.isEmpty())) return;
        sights << TSight{window.windowTitle(),
                         name,
                         text.remove(u'&').trimmed(),
                         window.windowHandle()->winId(),
                         in.mapTo(&window, seen.center()),
                         isEnabled && in.isEnabled() && !IsSlipAt(in, in.mapToGlobal(seen.center()))};
    }

    template <class TMenu>
    void ReadLines(const TMenu& menu) {
        for (QAction* line : menu.actions())
            Add(menu, menu.actionGeometry(line), line->objectName(), line->text(), line->isEnabled());
    }
    void ReadTabs(const QTabBar& tabs) {
        for (int i = 0; i < tabs.count(); ++i) Add(tabs, tabs.tabRect(i), {}, tabs.tabText(i));
    }
    // A row reads as its cells with bars between them.
    void ReadItems(const QAbstractItemView& list, const QModelIndex& parent) {
        const QAbstractItemModel* model = list.model();
        if (!model || list.inherits("QHeaderView")) return;
        for (int row = 0; row < model->rowCount(parent); ++row) {
            QStringList cells;
            QRect place;
            for (int column = 0; column < model->columnCount(parent); ++column) {
                cells << model->index(row, column, parent).data().toString();
                place |= list.visualRect(model->index(row, column, parent));
            }
            Add(*list.viewport(), place, {}, cells.join(u'|'));
            if (list.inherits("QTreeView")) ReadItems(list, model->index(row, 0, parent));
        }
    }
    // A curve has the name that the legend gives it, and reads as the values that it goes through.
    void ReadCurves(const TChart& chart) {
        for (const TChartSeries& curve : chart.Content.Series) {
            QStringList values;
            for (size_t i = 0; curve.Points && i < curve.Points->Count(); ++i)
                if (const QString value = QString::number(curve.Points->Value(i), 'f', 0); !values.endsWith(value))
                    values << value;
            Add(chart, chart.rect(), curve.Title.section(u" = "_s, 0, 0), values.join(u' '));
        }
    }
    void ReadRows(const TPropertySurface& inspector) {
        constexpr int height = TPropertySurface::RowHeight;
        for (int row = 0; row < inspector.RowCount(); ++row) {
            const QRect name(0, row * height - inspector.verticalScrollBar()->value(), inspector.Split(), height);
            TQvPropertyEditor& editor = inspector.EditorAt(row);
            Add(*inspector.viewport(), name, editor.GetDisplayName(), editor.GetVisualValue());
        }
    }
    void ReadElements(TFrame& frame) {
        Add(*frame.Widget(), frame.Widget()->rect(), u"frame"_s, {});
        frame.ForEach([this](TComponent& c) {
            const auto* control = As<TControl>(&c);
            if (!control || !control->Visible || !control->WindowParent()) return;
            const auto* label = As<TLabel>(&c);
            if (const QWidget* in = control->WindowParent()->Widget())
                Add(*in, control->Bounds(), c.Name, label && !c.IsBlank() ? label->Caption : QString(), !c.IsBlank());
        });
    }

    QWidget& window;
    QList<TSight>& sights;
};

class TScreenReader final : public QObject {
public:
    TScreenReader() {
        SqlTimeLimit = std::chrono::minutes(1);  // for a loaded machine
        connect(&input, &QSocketNotifier::activated, this, &TScreenReader::Answer);
        qApp->installEventFilter(this);
    }

    bool eventFilter(QObject* object, QEvent* e) override {
        if (object->isWindowType() && e->type() == QEvent::MouseButtonRelease) ++clicks;
        return false;
    }

private:
    TScreen Look() const {
        TScreen screen;
        for (QWidget* window : QApplication::topLevelWidgets())
            if (window->isVisible() && window->windowHandle()->isExposed() && window->windowType() != Qt::ToolTip)
                TWindowReader(*window, screen.Sights).Read(*window);
        const QWidget* menu = QApplication::activePopupWidget();
        if (const QWindow* window = menu ? menu->windowHandle() : QGuiApplication::focusWindow())
            screen.KeyboardWindow = window->winId();
        if (const QWindow* window = QGuiApplication::topLevelAt(QCursor::pos())) screen.PointerWindow = window->winId();
        screen.Clicks = clicks;
        return screen;
    }
    void Answer() {
        if (char question; read(STDIN_FILENO, &question, 1) != 1) return input.setEnabled(false);
        QByteArray answer;
        QDataStream out(&answer, QIODevice::WriteOnly);
        out << Look();
        std::puts(answer.toBase64().constData());
        std::fflush(stdout);
    }

    QSocketNotifier input{STDIN_FILENO, QSocketNotifier::Read};
    int clicks = 0;
};

}  // namespace

class TScreenReaderPlugin final : public QGenericPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "screen_reader.json")
public:
    QObject* create(const QString&, const QString&) override { return new TScreenReader; }
};

#include "screen_reader.moc"
