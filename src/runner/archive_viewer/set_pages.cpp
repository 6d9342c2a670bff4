#include "runner/archive_viewer/set_pages.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QTabWidget>

#include "base/ask.h"
#include "base/format.h"
#include "widgets/dialog_frame.h"

namespace {

bool AskSetName(QWidget* parent, QString& name) {
    TDialogFrame dialog(parent, u"Редактор имени набора"_s, u"ОК"_s);
    auto* box = new QGroupBox(u" Имя набора: "_s);
    auto* edit = new QLineEdit(name);
    edit->setMinimumWidth(280);
    edit->selectAll();
    (new QVBoxLayout(box))->addWidget(edit);
    dialog.Body->addWidget(box);
    edit->setFocus();
    if (dialog.exec() != QDialog::Accepted) return false;
    name = edit->text();
    return true;
}

}  // namespace

TTablesList::TTablesList(quint16 allowedColumns)
    : names(new QComboBox), pages(new QTabWidget), allowed(allowedColumns) {
    names->setMinimumContentsLength(30);
    auto* choice = new QHBoxLayout;
    choice->addWidget(new QLabel(u"Набор:"_s));
    choice->addWidget(names);
    choice->addStretch();
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addLayout(choice);
    layout->addWidget(pages);
    connect(names, &QComboBox::activated, pages, &QTabWidget::setCurrentIndex);
    connect(pages, &QTabWidget::currentChanged, names, &QComboBox::setCurrentIndex);
}

TFieldsTable* TTablesList::Table(int page) const {
    return static_cast<TFieldsTable*>(pages->widget(page));
}

TFieldsTable* TTablesList::Active() const {
    return Table(pages->currentIndex());
}

void TTablesList::SetCaption(int page, const QString& name) {
    QString caption = name.isEmpty() ? DefaultSetName(page) : name;
    names->setItemText(page, caption);
    pages->setTabText(page, caption.replace(u'&', u"&&"_s));
}

int TTablesList::AddCollection(QString name) {
    const int page = pages->count();
    if (name.isEmpty()) {
        name = DefaultSetName(page);
        if (!AskSetName(this, name)) return -1;
    }
    auto* table = new TFieldsTable(allowed);
    table->Set.Name = name;
    if (Active()) table->SetVisibleColumns(Active()->VisibleColumns());
    table->OnColumnsChosen = [this](quint16 mask) {
        for (int i = 0; i < pages->count(); ++i) Table(i)->SetVisibleColumns(mask);
    };
    names->addItem({});
    pages->addTab(table, {});
    SetCaption(page, name);
    pages->setCurrentIndex(page);
    return page;
}

void TTablesList::DeleteActive() {
    if (!Active()) {
        Ask(akInfo, u"Список наборов пуст."_s);
        return;
    }
    names->removeItem(pages->currentIndex());
    delete Active();
    names->setCurrentIndex(pages->currentIndex());
}

void TTablesList::RenameActive() {
    const int page = pages->currentIndex();
    QString name = names->itemText(page);
    if (!Active() || !AskSetName(this, name)) return;
    SetCaption(page, name);
    Active()->Set.Name = names->itemText(page);
}

void TTablesList::DeleteMarkedInActive() {
    if (!Active()) return;
    if (Active()->Items.Marks.Count() > 0) return Active()->DeleteMarked();
    Ask(akInfo, Format(u"В наборе '%s' отсутствуют маркированные элементы.", names->currentText()));
}

void TTablesList::LoadFromRegistry(const TSettings& key, const TProject& project) {
    for (TItemsCollection& set : LoadItemSets(key, project)) {
        const int page = AddCollection(set.Name);
        Table(page)->Set = std::move(set);
        Table(page)->LoadFromKey(ItemSetKey(key, page));
        Table(page)->Refresh();
    }
    pages->setCurrentIndex(0);
}

void TTablesList::SaveToRegistry(TSettings& key) const {
    key.Erase();
    if (pages->count() > 0) key.SetInt(u"Count", pages->count());
    for (int page = 0; page < pages->count(); ++page) {
        TSettings own = ItemSetKey(key, page);
        Table(page)->Set.SaveToRegistry(own);
        Table(page)->SaveToKey(own);
    }
}
