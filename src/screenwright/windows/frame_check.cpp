#include "screenwright/windows/frame_check.h"

#include <QAction>
#include <QBoxLayout>
#include <QListWidget>
#include <QPushButton>

#include "frames/kernel/data_source.h"
#include "frames/kernel/name_check.h"

TFrmCheckMessages::TFrmCheckMessages()
    : QWidget(nullptr, Qt::Dialog | Qt::WindowStaysOnTopHint), list(new QListWidget) {
    setWindowTitle(u"Проверка кадра"_s);
    list->setObjectName(u"LBMessages"_s);
    list->setContextMenuPolicy(Qt::ActionsContextMenu);
    again = list->addAction(u"Проверить"_s, this, [this] { Check(*checked); });
    again->setEnabled(false);
    list->addAction(u"Закрыть"_s, this, &QWidget::close);
    auto* button = new QPushButton(u"Закрыть"_s);
    auto* column = new QVBoxLayout(this);
    column->addWidget(list);
    column->addWidget(button, 0, Qt::AlignRight);
    resize(620, 240);

    connect(button, &QPushButton::clicked, this, &QWidget::close);
    connect(list, &QListWidget::itemDoubleClicked, this, [this](QListWidgetItem* line) {
        if (const TComponentPtr c = lines[size_t(list->row(line))]) Designer::ShowOnFrame(*c);
    });
}

void TFrmCheckMessages::Check(TComponent& frame) {
    Designer::CommitTyping();
    const TComponent* marked = list->currentRow() < 0 ? nullptr : lines[size_t(list->currentRow())].Get();
    checked = &frame;
    again->setEnabled(true);
    list->clear();
    lines.clear();

    std::vector<TComponentPtr> all;  // an element may make its children anew when it is bound
    frame.ForEach([&](TComponent& c) { all.emplace_back(&c); });
    std::reverse(all.begin() + 1, all.end());
    for (const TComponentPtr& c : all)
        if (c) Collect(*c);
    if (lines.empty()) {
        list->addItem(IsConnected() ? u"Замечаний нет"_s
                                    : u"Замечаний нет, но привязки не проверены: нет связи с сервером"_s);
        lines.emplace_back(nullptr);
    }
    const auto line = std::ranges::find(lines, marked, &TComponentPtr::Get);
    if (marked && line != lines.end()) list->setCurrentRow(int(line - lines.begin()));
}

void TFrmCheckMessages::Collect(TComponent& c) {
    QStringList problems;
    try {
        c.CheckDesign(problems);
    } catch (const std::exception& e) {
        problems += QString::fromUtf8(e.what());
    }
    for (const QString& name : FindMissingNames(c))
        if (problems.filter(name).isEmpty()) problems << Format(u"Привязка %s не найдена в проекте", name);
    QStringList path{c.Root().Name, c.Parent() ? c.Name : QString()};
    path.removeAll(QString());
    for (const QString& problem : std::as_const(problems)) {
        list->addItem(Format(u"[%s]  %s", path.join(u'.'), problem));
        lines.emplace_back(&c);
    }
}

void TFrmCheckMessages::ComponentDeleted(TComponent& c) {
    for (int i = list->count(); i-- > 0;) {
        if (!IsWithin(lines[size_t(i)].Get(), c)) continue;
        delete list->item(i);
        lines.erase(lines.begin() + i);
    }
    if (&c != checked.Get()) return;
    checked = nullptr;
    again->setEnabled(false);
}
