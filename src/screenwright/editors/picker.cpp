#include "screenwright/editors/picker.h"

#include <QBoxLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>

#include "exchange/tag_tree.h"
#include "frames/kernel/data_source.h"
#include "screenwright/editors/dialog_parts.h"

namespace {

struct TPickNode {
    QString Text;
    QString Path;  // by which its children are found
    bool CanPick = false, MayHaveChildren = false;
};
using TPickNodes = std::vector<TPickNode>;

// What one kind of binding makes of the project.
struct TPickRules {
    bool HasRoot;  // all stands below "Проект"
    std::function<TPickNodes(const QString& path)> Children;
    std::function<bool(const QString& name)> IsOffered = {};  // set: the tree stays closed, and is not searched
};

TProject* PickedProject() {
    return IsConnected() ? DataSource()->Project() : nullptr;
}

QString PathBelow(const QString& path, const QString& name) {
    return path.isEmpty() ? name : path + u'.' + name;
}

// The controllers of the project, the aggregates of a controller, the members of an aggregate.
std::vector<const TFB*> BlocksIn(const TProject& project, const QString& path) {
    std::vector<const TFB*> blocks;
    const TFB* fb = path.isEmpty() ? nullptr : project.FindFBByPath(path);
    for (int n = 1; path.isEmpty() && n <= MaxControllers; ++n) blocks.push_back(project.Dev(n));
    if (const auto* controller = dynamic_cast<const TDevice*>(fb))
        for (int n = 1; n <= MaxAggregates; ++n) blocks.push_back(controller->Agr(n));
    if (const auto* aggregate = dynamic_cast<const TAgr*>(fb))
        for (int n = 1; n <= aggregate->ChildCount(); ++n) blocks.push_back(aggregate->Member(n));
    std::erase(blocks, nullptr);
    return blocks;
}

bool AllowsField(const TFieldIdentity& binding, const TFB& fb, int field, const QString& fbName) {
    return binding.Kinds >> fb.FieldStorageKind(field) & 1 &&
           (!binding.CheckFieldName || binding.CheckFieldName(PathBelow(fbName, fb.FieldName(field))));
}

TPickNodes BlockNodes(const TFbIdentity& binding, const QString& path) {
    TProject& project = *PickedProject();
    const TProjectDataLock locked(project);
    TPickNodes nodes;
    for (const TFB* fb : BlocksIn(project, path)) {
        const bool isAllowed = binding.IsAllowed(fb->Key()),
                   isMember = fb != fb->Device() && !dynamic_cast<const TAgr*>(fb);
        if (!isAllowed && isMember) continue;
        const QString name = project.GetFullFBName(fb);
        nodes.push_back({isMember ? name : fb->Name(), name, isAllowed, !isMember});
    }
    return nodes;
}

TPickNodes FieldNodes(const TFieldIdentity& binding, const QString& path) {
    TProject& project = *PickedProject();
    const TProjectDataLock locked(project);
    TPickNodes nodes;
    const TFB* fb = path.isEmpty() ? nullptr : project.FindFBByPath(path);
    for (int n = 1; fb && n <= fb->FieldCount(); ++n)
        if (fb->FieldTransferFlag(n) && AllowsField(binding, *fb, n, path))
            nodes.push_back({fb->FieldName(n), PathBelow(path, fb->FieldName(n)), true});
    for (const TFB* inner : BlocksIn(project, path))
        nodes.push_back({inner->Name(), project.GetFullFBName(inner), false, true});
    return nodes;
}

class TGetFBProps : public TEditorDialog {
public:
    TGetFBProps(const QString& title, QRect& place, TPickRules rules, QString present)
        : TEditorDialog(title, place), rules(std::move(rules)), present(std::move(present)) {
        tree->setHeaderHidden(true);
        tree->setUniformRowHeights(true);
        Body->addWidget(edit);
        Body->addWidget(tree);
        ok = AddOkCancel(u"OK"_s, u"Закрыть"_s);
        tree->setFocus();
        connect(tree, &QTreeWidget::itemExpanded, this, &TGetFBProps::Fill);
        connect(tree, &QTreeWidget::itemSelectionChanged, this, [this] { Take(tree->selectedItems().value(0)); });
        connect(tree, &QTreeWidget::itemPressed, this, &TGetFBProps::Take);
        connect(tree, &QTreeWidget::itemDoubleClicked, this, [this] { edit->text().isEmpty() ? void() : accept(); });
        connect(edit, &QLineEdit::textEdited, this, [this] { isTouched = true; });
        ShowTree();
    }

    // A name that the project lacks is not shown, and an OK without a choice must not empty it.
    std::optional<QString> Pick() { return Run() && isTouched ? std::optional(edit->text()) : std::nullopt; }

private:
    struct TNodeItem : QTreeWidgetItem {
        explicit TNodeItem(const TPickNode& node) : QTreeWidgetItem({node.Text}), Node(node) {
            if (node.MayHaveChildren) setChildIndicatorPolicy(ShowIndicator);
        }
        const TPickNode Node;
    };
    static const TPickNode& NodeOf(const QTreeWidgetItem* item) { return static_cast<const TNodeItem*>(item)->Node; }

    QList<QTreeWidgetItem*> ItemsBelow(const QString& path) const {
        QList<QTreeWidgetItem*> items;
        for (const TPickNode& node : rules.Children(path)) items << new TNodeItem(node);
        return items;
    }
    void Fill(QTreeWidgetItem* item) {
        if (item->childIndicatorPolicy() != QTreeWidgetItem::ShowIndicator || !PickedProject()) return;
        item->addChildren(ItemsBelow(NodeOf(item).Path));
        item->setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
    }
    void Take(const QTreeWidgetItem* item) {
        edit->setText(item && NodeOf(item).CanPick ? NodeOf(item).Path : QString());
        isTouched = true;
    }

    void ShowTree() {
        tree->clear();
        edit->clear();
        ok->setEnabled(PickedProject() != nullptr);
        if (PickedProject() && rules.HasRoot) {
            tree->addTopLevelItem(new TNodeItem({u"Проект"_s, {}, false, true}));
            OpenDownToPresent(tree->topLevelItem(0));
        } else if (PickedProject()) {
            tree->addTopLevelItems(ItemsBelow({}));
            if (rules.IsOffered(present)) edit->setText(present);
        }
        isTouched = false;
    }
    void OpenDownToPresent(QTreeWidgetItem* item) {
        Fill(item);
        item->setExpanded(true);
        for (int i = 0; i < item->childCount(); ++i) {
            const TPickNode& node = NodeOf(item->child(i));
            if (node.CanPick && SameText(node.Path, present)) return tree->setCurrentItem(item->child(i));
            if (node.MayHaveChildren && present.startsWith(node.Path + u'.', Qt::CaseInsensitive))
                return OpenDownToPresent(item->child(i));
        }
    }
    void showEvent(QShowEvent* e) override {
        TEditorDialog::showEvent(e);
        if (tree->currentItem()) tree->scrollToItem(tree->currentItem(), QTreeWidget::PositionAtCenter);
    }

    const TPickRules rules;
    const QString present;
    QLineEdit* const edit = new QLineEdit;
    QTreeWidget* const tree = new QTreeWidget;
    QPushButton* ok = nullptr;
    bool isTouched = false;
    TTagNotify notify{[this](bool) { ShowTree(); }};
};

QRect blockPickerPlace(300, 200, 450, 450), fieldPickerPlace = blockPickerPlace;

// Gives each block with its full name.
QStringList ListNames(const std::function<void(const TFB&, const QString& name, QStringList& to)>& add) {
    QStringList names;
    if (TProject* project = PickedProject()) {
        const TProjectDataLock locked(*project);
        project->ForEachFB([&](const TFB& fb) { add(fb, project->GetFullFBName(&fb), names); });
    }
    return names;
}

}  // namespace

// The rules work on copies: the element may be replaced while the window is open.
std::optional<QString> PickFbName(const TFbIdentity& binding) {
    if (!PickedProject()) return {};
    const auto isOffered = [binding](const QString& name) {
        const int number = DataSource()->FbNumber(name);
        return number && binding.IsAllowed(DataSource()->FbType(number));
    };
    const TPickRules rules{false, [binding](const QString& path) { return BlockNodes(binding, path); }, isOffered};
    return TGetFBProps(u"Выбор функционального блока"_s, blockPickerPlace, rules, binding.FbName.Name).Pick();
}

std::optional<QString> PickFieldName(const TFieldIdentity& binding) {
    if (!PickedProject()) return {};
    const TPickRules rules{true, [binding](const QString& path) { return FieldNodes(binding, path); }};
    return TGetFBProps(u"Выбор поля"_s, fieldPickerPlace, rules, binding.FieldName.Name).Pick();
}

std::optional<QString> PickDataPath(TStorage kind) {
    if (!PickedProject() || !DataSource()->Session()) return {};
    std::optional<TItemTree> tags;
    const auto children = [&](const QString& path) {
        const TTagSession& session = *DataSource()->Session();
        if (path.isEmpty()) tags.emplace(session);  // the root is asked for once in each connection
        const TBranchNode* branch = path.isEmpty() ? &tags->Root() : tags->FindBranch(path);
        TPickNodes nodes;
        if (!branch) return nodes;
        for (const TBranchNode& inner : branch->Branches)
            nodes.push_back({inner.Name, PathBelow(path, inner.Name), true, true});
        for (const int tag : branch->Leaves)
            if (session.Info(tag).Kind == kind && kind != fdtUnknown && kind != fdtFB)
                nodes.push_back({session.Name(tag), PathBelow(path, session.Name(tag)), true});
        return nodes;
    };
    const std::optional<QString> path = TGetFBProps(u"Выбор тэга"_s, fieldPickerPlace, {true, children}, {}).Pick();
    return path && !path->isEmpty() ? path : std::nullopt;
}

QStringList ListFbNames(const TFbIdentity& binding) {
    return ListNames([&](const TFB& fb, const QString& name, QStringList& to) {
        if (&fb != fb.Device() && binding.IsAllowed(fb.Key())) to << name;
    });
}

QStringList ListFieldNames(const TFieldIdentity& binding) {
    return ListNames([&](const TFB& fb, const QString& name, QStringList& to) {
        for (int n = 1; n <= fb.FieldCount(); ++n)
            if (AllowsField(binding, fb, n, name)) to << PathBelow(name, fb.FieldName(n));
    });
}
