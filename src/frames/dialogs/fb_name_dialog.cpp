#include "frames/dialogs/fb_name_dialog.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>
#include <QSplitter>
#include <QTreeWidget>

#include "base/text.h"
#include "frames/dialogs/tag_sets_panel.h"
#include "widgets/placement.h"

namespace {

enum TTagColumn { tcName, tcType, tcFullName, tcHint, tcIndex };

struct TBranchItem : QTreeWidgetItem {
    TBranchItem(const TBranchNode& branch, const QString& text) : QTreeWidgetItem({text}), Branch(branch) {
        if (!branch.Branches.empty()) setChildIndicatorPolicy(ShowIndicator);
    }
    const TBranchNode& Branch;
};

const TBranchNode* BranchOfItem(const QTreeWidgetItem* item) {
    return item ? &static_cast<const TBranchItem*>(item)->Branch : nullptr;
}

const TTagSession* ListedSession() {
    return IsConnected() ? DataSource()->Session() : nullptr;
}

QString TagTypeText(TStorage kind) {
    switch (kind) {
        case fdtBool: return u"Дискретный"_s;
        case fdtByte: return u"Символ"_s;
        case fdtWord: return u"Слово(2б)"_s;
        case fdtInt: return u"Целый(2б)"_s;
        case fdtLong: return u"Целый(4б)"_s;
        case fdtFloat: return u"Аналоговый(4б)"_s;
        case fdtStr: return u"Строка"_s;
        default: return u"-"_s;
    }
}

QList<QTreeWidgetItem*> SortedByName(QList<QTreeWidgetItem*> items) {
    std::ranges::stable_sort(items, {}, [](const QTreeWidgetItem* item) { return item->text(0).toLower(); });
    return items;
}

bool AskForName(QString& name, quint8 tagFlags, QWidget* parent) {
    TFbNameEditDlg dialog(parent, tagFlags);
    dialog.SetNodeName(name);
    if (dialog.exec() != QDialog::Accepted) return false;
    name = dialog.NodeName();
    return true;
}

}  // namespace

bool EditNodeName(QString& name, QWidget* parent) {
    return AskForName(name, 0, parent);
}

bool EditFieldPath(QString& name, TFieldPathMode mode, QWidget* parent) {
    return AskForName(name, mode == fpArchived ? tfArchived : tfTransferred, parent);
}

TFbNameEditDlg::TFbNameEditDlg(QWidget* parent, quint8 tagFlags)
    : QDialog(parent),
      tagFlags(tagFlags),
      edtNodeName(new QLineEdit),
      edtComment(new QLineEdit),
      tvFbTree(new QTreeWidget),
      dgFieldList(new QTreeWidget),
      sets(new TTagSetsPanel),
      notify([this](bool) { ShowTree(); }) {
    setWindowTitle(tagFlags ? u"Выбор тэга"_s : u"Выбор имени"_s);
    LayOut();
    CenterOnScreen(*this);
    edtNodeName->installEventFilter(this);

    connect(tvFbTree, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) { Fill(*item); });
    connect(tvFbTree, &QTreeWidget::currentItemChanged, this, [this](const QTreeWidgetItem* item) {
        ShowTags(item);
        ShowNode(item);
    });
    connect(tvFbTree, &QTreeWidget::itemClicked, this, &TFbNameEditDlg::ShowNode);
    const auto chooseTag = [this] {
        if (const auto rows = dgFieldList->selectedItems(); !rows.isEmpty()) ShowName(rows[0]->text(tcFullName), true);
    };
    connect(dgFieldList, &QTreeWidget::itemSelectionChanged, this, chooseTag);
    connect(dgFieldList, &QTreeWidget::itemDoubleClicked, this, [this](const QTreeWidgetItem* row) { AddToSet(*row); });
    ShowTree();
}

void TFbNameEditDlg::LayOut() {
    auto* names = new QFormLayout;
    names->addRow(u"Полное имя: "_s, edtNodeName);
    names->addRow(u"Комментарий:"_s, edtComment);
    for (QLineEdit* edit : {edtNodeName, edtComment}) {  // chosen below, so they don't look like a place to type
        edit->setReadOnly(true);
        edit->setFrame(false);
        QPalette colors = edit->palette();
        colors.setBrush(QPalette::Base, Qt::transparent);
        edit->setPalette(colors);
    }

    tvFbTree->setObjectName("tvFbTree");
    tvFbTree->setHeaderHidden(true);
    tvFbTree->header()->setStretchLastSection(false);
    tvFbTree->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    dgFieldList->setObjectName("dgFieldList");
    dgFieldList->setRootIsDecorated(false);
    dgFieldList->setUniformRowHeights(true);
    dgFieldList->setHeaderLabels(
        {u"Имя поля"_s, u"Тип данных"_s, u"Полное имя поля"_s, u"Описание"_s, u"Индекс поля"_s});
    dgFieldList->header()->setDefaultAlignment(Qt::AlignCenter);
    dgFieldList->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    auto* middle = new QSplitter;
    middle->addWidget(tvFbTree);
    middle->addWidget(dgFieldList);
    middle->setChildrenCollapsible(false);
    middle->setStretchFactor(1, 1);
    middle->setSizes({200, 680});

    auto* buttons = new QDialogButtonBox;
    ok = buttons->addButton(u"OK"_s, QDialogButtonBox::AcceptRole);
    ok->setDefault(true);
    ok->setEnabled(!tagFlags);
    buttons->addButton(u"Отмена"_s, QDialogButtonBox::RejectRole);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* all = new QVBoxLayout(this);
    all->addLayout(names);
    all->addWidget(middle, 1);
    all->addWidget(sets);
    all->addWidget(buttons);
    sets->hide();
    setMinimumSize(500, 450);
    resize(900, 520);  // wide enough for the descriptions of the fields
    tvFbTree->setFocus();
}

QString TFbNameEditDlg::NodeName() const {
    return edtNodeName->text();
}

void TFbNameEditDlg::SetNodeName(const QString& name) {
    QTreeWidgetItem* item = tvFbTree->topLevelItem(0);
    for (const QString& part : item ? name.trimmed().split(u'.') : QStringList()) {
        Fill(*item);
        int i = 0;
        while (i < item->childCount() && !SameText(item->child(i)->text(0), part)) ++i;
        if (i == item->childCount()) break;
        item = item->child(i);
        tvFbTree->setCurrentItem(item);
    }
    ShowName(name, false);
    for (QTreeWidgetItem* row : dgFieldList->findItems(name.trimmed(), Qt::MatchFixedString, tcFullName))
        dgFieldList->setCurrentItem(row);
}

TTagSetsPanel& TFbNameEditDlg::ShowSets() {
    sets->show();
    return *sets;
}

bool TFbNameEditDlg::eventFilter(QObject* object, QEvent* e) {
    if (e->type() != QEvent::KeyPress || static_cast<QKeyEvent*>(e)->key() != Qt::Key_Delete)
        return QDialog::eventFilter(object, e);
    dgFieldList->clearSelection();
    ShowName({}, false);
    return true;
}

// The name outlives the connection, and is looked for in the next tree.
void TFbNameEditDlg::ShowTree() {
    const QString name = NodeName();
    tvFbTree->setCurrentItem(nullptr);
    tvFbTree->clear();
    tree.reset();
    if (const TTagSession* session = ListedSession()) {
        tree = std::make_unique<TItemTree>(*session);
        auto* root = new TBranchItem(tree->Root(), u"Проект"_s);
        tvFbTree->addTopLevelItem(root);
        Fill(*root);
        root->setExpanded(true);
        tvFbTree->setCurrentItem(root);  // or the first key would choose it, and empty the name
    }
    SetNodeName(name);
}

// A plant has thousands of blocks, so the children of a node are made when it is first opened.
void TFbNameEditDlg::Fill(QTreeWidgetItem& item) {
    if (item.childCount() > 0) return;
    QList<QTreeWidgetItem*> children;
    for (const TBranchNode& branch : BranchOfItem(&item)->Branches) children << new TBranchItem(branch, branch.Name);
    item.addChildren(SortedByName(children));
}

void TFbNameEditDlg::ShowTags(const QTreeWidgetItem* item) {
    dgFieldList->clear();
    const TTagSession* session = ListedSession();
    if (!item || !session) return;
    QList<QTreeWidgetItem*> rows;
    for (const int tag : BranchOfItem(item)->Leaves)
        if (!tagFlags || session->Info(tag).Flags & tagFlags)
            rows << new QTreeWidgetItem({session->Name(tag), TagTypeText(session->Info(tag).Kind),
                                         session->FullName(tag), session->Hint(tag), QString::number(tag)});
    dgFieldList->addTopLevelItems(SortedByName(rows));
}

void TFbNameEditDlg::ShowNode(const QTreeWidgetItem* item) {
    const TBranchNode* branch = BranchOfItem(item);
    dgFieldList->clearSelection();
    ShowName(branch ? branch->GetFullName() : QString(), false);
    edtComment->setText(branch ? branch->Hint : QString());
}

void TFbNameEditDlg::ShowName(const QString& name, bool isTag) {
    edtNodeName->setText(name);
    ok->setEnabled(isTag || !tagFlags);
}

void TFbNameEditDlg::AddToSet(const QTreeWidgetItem& row) {
    const QString name = row.text(tcFullName);
    if (!sets->isHidden()) sets->AddTag(name, KindOfTag(name));
}
