#include "frames/dialogs/tag_sets_panel.h"

#include <QAction>
#include <QListWidget>

#include "base/ask.h"
#include "base/format.h"
#include "base/text.h"

TTagSetsPanel::TTagSetsPanel() : LBTrendGroups(new QListWidget), FieldList(new QListWidget) {
    const auto offer = [this](QListWidget* list, const QString& caption, QKeySequence key, auto run) {
        list->addAction(caption, key, this, run)->setShortcutContext(Qt::WidgetShortcut);
        list->setContextMenuPolicy(Qt::ActionsContextMenu);
    };
    offer(LBTrendGroups, u"Добавить набор"_s, {}, &TTagSetsPanel::AddSet);
    offer(LBTrendGroups, u"Удалить набор"_s, Qt::Key_Delete, &TTagSetsPanel::DeleteSet);
    offer(FieldList, u"Удалить тэг"_s, Qt::Key_Delete, &TTagSetsPanel::DeleteTag);
    connect(LBTrendGroups, &QListWidget::currentRowChanged, this, &TTagSetsPanel::ShowTags);
    addWidget(LBTrendGroups);
    addWidget(FieldList);
    setChildrenCollapsible(false);
    setStretchFactor(1, 1);
    setSizes({152, 330});
    for (QListWidget* list : {LBTrendGroups, FieldList}) list->setFixedHeight(6 * fontMetrics().lineSpacing() + 12);
}

QStringList TTagSetsPanel::Sets() const {
    QStringList lines;
    for (const QStringList& set : sets) lines << set.join(u' ');
    return lines;
}

void TTagSetsPanel::AddTag(const QString& name, TStorage kind) {
    constexpr int tagsInSet = 5;
    if (kind < fdtBool || kind > fdtFloat) {
        Ask(akWarning, Format(u"Тэг %s не может быть использован в графике", name));
        return;
    }
    const QStringList chosen = sets.value(LBTrendGroups->currentRow());
    if (chosen.contains(name)) return;
    const bool isFull = chosen.size() >= tagsInSet;
    if (isFull && Ask(akConfirm, Format(u"Количество тэгов в наборе ограничено\n%s. Создать новый набор?", u"пятью"),
                      anOk | anCancel) != anOk)
        return;
    if (isFull || LBTrendGroups->currentRow() < 0) AddSet();
    sets[LBTrendGroups->currentRow()] << name;
    ShowTags();
}

void TTagSetsPanel::DeleteTag() {
    const int set = LBTrendGroups->currentRow(), tag = FieldList->currentRow();
    if (set < 0 || tag < 0) return;
    sets[set].removeAt(tag);
    if (sets[set].isEmpty()) sets.removeAt(set);
    ShowSets(set);
    FieldList->setCurrentRow(std::max(tag - 1, 0));
}

void TTagSetsPanel::AddSet() {
    sets.emplace_back();
    ShowSets(int(sets.size()) - 1);
}

void TTagSetsPanel::DeleteSet() {
    const int set = LBTrendGroups->currentRow();
    if (set < 0 || Ask(akConfirm, u"Удалить набор?"_s, anYes | anNo) != anYes) return;
    sets.removeAt(set);
    ShowSets(set);
}

void TTagSetsPanel::ShowSets(int chosen) {
    LBTrendGroups->clear();
    for (int i = 0; i < sets.size(); ++i) LBTrendGroups->addItem(QString::number(i));
    LBTrendGroups->setCurrentRow(std::min(chosen, int(sets.size()) - 1));
    ShowTags();
}

void TTagSetsPanel::ShowTags() {
    FieldList->clear();
    FieldList->addItems(sets.value(LBTrendGroups->currentRow()));
}
