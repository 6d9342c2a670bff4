#include "screenwright/windows/tab_order.h"

#include <algorithm>

#include <QBoxLayout>
#include <QDialog>
#include <QListWidget>
#include <QPushButton>

#include "screenwright/designer.h"
#include "screenwright/document/edits.h"
#include "widgets/placement.h"

namespace {

// A tab order counts among the elements of one parent, so the elements on a panel are listed behind it, as Tab visits
// them, and move among themselves.
class TForm_ChangeOrder : public QDialog {
public:
    TForm_ChangeOrder(QWidget* parent, TComponent& root) : QDialog(parent), root(root) {
        constexpr int allTheWay = 1'000'000;
        setWindowTitle(u"Порядок перехода фокуса"_s);
        auto* buttons = new QVBoxLayout;
        const std::pair<QString, int> moves[] = {
            {u"Вверх"_s, -1}, {u"Вниз"_s, 1}, {u"В начало"_s, -allTheWay}, {u"В конец"_s, allTheWay}};
        for (const auto& [caption, by] : moves) {
            auto* button = new QPushButton(caption);
            button->setAutoDefault(false);
            connect(button, &QPushButton::clicked, this, [this, by = by] { MoveCurrent(by); });
            buttons->addWidget(button);
        }
        auto* close = new QPushButton(u"Закрыть"_s);
        connect(close, &QPushButton::clicked, this, &QDialog::accept);
        buttons->addStretch();
        buttons->addWidget(close);
        auto* row = new QHBoxLayout(this);
        row->addWidget(list, 1);
        row->addLayout(buttons);
        resize(420, 300);
        Fill(root);
        list->setCurrentRow(0);
    }

private:
    void Fill(const TComponent& parent) {
        for (TWindowElem* w : TabRow(parent)) {
            if (!IsOnDesk(*w)) continue;
            list->addItem(w->Name + u" :    "_s + QLatin1StringView(w->Class().Name));
            lines.push_back(w);
            Fill(*w);
        }
    }

    void MoveCurrent(int by) {
        if (list->currentRow() < 0) return;
        TWindowElem* moved = lines[size_t(list->currentRow())];
        const std::vector<TWindowElem*> row = TabRow(*moved->Parent());
        const int at = int(std::ranges::find(row, moved) - row.begin()),
                  to = std::clamp(at + by, 0, int(row.size()) - 1);
        if (to == at) return;
        for (int place = 0; TWindowElem * w : row) w->TabOrder = place++;  // the file may have left gaps, or no numbers
        moved->Edit([&] { moved->TabOrder = to; });
        Designer::Modified(*moved);

        list->clear();
        lines.clear();
        Fill(root);
        list->setCurrentRow(int(std::ranges::find(lines, moved) - lines.begin()));
    }

    TComponent& root;
    QListWidget* const list = new QListWidget;
    std::vector<TWindowElem*> lines;
};

}  // namespace

void ShowTabOrderDialog(QWidget* parent, TComponent& root) {
    if (root.Children().empty()) return;
    TForm_ChangeOrder dialog(parent, root);
    CenterOnScreen(dialog);
    dialog.exec();
}
