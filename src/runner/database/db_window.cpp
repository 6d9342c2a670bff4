#include "runner/database/db_window.h"

#include <QApplication>
#include <QBoxLayout>
#include <QPushButton>
#include <QToolBar>

#include "base/ask.h"
#include "base/log.h"
#include "forms/core/window_place.h"
#include "reports/database/sql_connection.h"
#include "widgets/icon.h"
#include "widgets/placement.h"

TDbOutcome TryDb(const TDbFailure& failure, const std::function<void()>& work) {
    try {
        work();
        return dbDone;
    } catch (const EAbort&) {
        return dbUnreachable;
    } catch (const EError& e) {
        const QString text = Format(failure.Box, e.Message);
        if (!failure.Context.isEmpty()) LogMessageFmt(llError, u"%s: %s", failure.Context, text);
        Ask(akError, text);
        return dynamic_cast<const ESqlUnreachable*>(&e) ? dbUnreachable : dbRefused;
    }
}

TDbOutcome ChangeDb(const TDbFailure& failure, const std::function<void()>& change,
                    const std::function<void()>& reload) {
    const TDbOutcome outcome = TryDb(failure, change);
    if (outcome != dbUnreachable) reload();
    return outcome;
}

// ── Commands ────────────────────────────────────────────────────────────────────────────────────────────────────────

QToolBar* NewCommandBar(Qt::ToolButtonStyle style) {
    auto* bar = new QToolBar;
    bar->setMovable(false);
    bar->setIconSize({20, 20});
    bar->setToolButtonStyle(style);
    return bar;
}

QAction* AddCommand(QToolBar& bar, const TToolCommand& command, std::function<void()> run) {
    QAction* action =
        bar.addAction(NamedIcon(command.Icon), command.Caption, &bar, [run = std::move(run)] { Guarded(run); });
    action->setObjectName(QLatin1StringView(command.Name));
    action->setToolTip(command.Hint);
    if (command.Caption.endsWith(u"...")) action->setIconText(command.Caption);  // a button would drop the dots
    return action;
}

void SetGridKey(QWidget& grid, QAction* action, const QKeySequence& key) {
    action->setShortcut(key);
    action->setShortcutContext(Qt::WidgetShortcut);
    action->setAutoRepeat(false);
    grid.addAction(action);
}

void AddNavigator(QToolBar& bar, TListGrid& grid, const QStringList& captions) {
    constexpr int toTheEnd = 1'000'000'000;
    const struct {
        const char *Name, *Icon;
        int Rows;
    } steps[] = {{"nbFirst", "move_first", -toTheEnd},
                 {"nbPrior", "move_up", -1},
                 {"nbNext", "move_down", 1},
                 {"nbLast", "move_last", toTheEnd}};
    for (int i = 0; const auto& step : steps) {
        const auto target = [&grid, rows = step.Rows] {
            return std::min(std::max(0, grid.CurrentRow() + rows), grid.Items.RowCount() - 1);
        };
        QAction* action = AddCommand(bar, {step.Name, step.Icon, captions.at(i++)},
                                     [&grid, target] { grid.GotoItem(grid.Items.ItemOfRow(target())); });
        action->setEnabled(false);
        QObject::connect(&grid, &TListGrid::StateChange, action,
                         [&grid, action, target] { action->setEnabled(target() != grid.CurrentRow()); });
    }
}

// ── Windows ─────────────────────────────────────────────────────────────────────────────────────────────────────────

TSettings DbWindowSettings(const QString& formClass) {
    return UserSettings(u"Software\\Velkor\\"_s + QApplication::applicationName()).Sub(formClass);
}

TDbDialog::TDbDialog(QWidget* parent, const QString& title) : QDialog(parent), body(new QVBoxLayout(this)) {
    setWindowTitle(title);
}

void TDbDialog::KeepPlacement(const QString& formClass, QSize atFirst) {
    placementSection = formClass;
    if (RestorePlacement(*this, DbWindowSettings(formClass))) return;
    resize(atFirst);
    CenterOnScreen(*this);
}

void TDbDialog::done(int result) {
    if (!placementSection.isEmpty()) SavePlacement(*this, DbWindowSettings(placementSection));
    QDialog::done(result);
}

QPushButton* TDbDialog::AddButton(const QString& caption, std::function<void()> run) {
    if (!buttons) {
        body->addLayout(buttons = new QHBoxLayout);
        buttons->addStretch();
    }
    auto* button = new QPushButton(caption);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [run = std::move(run)] { Guarded(run); });
    buttons->addWidget(button);
    return button;
}
