#include "forms/fields/ref_picker.h"

#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QPushButton>

#include "base/ask.h"
#include "base/settings.h"
#include "engine/naming.h"
#include "forms/fields/field_cells.h"
#include "widgets/tree_view.h"

namespace {

enum TNodeRoleInTree { ntGroup, ntBlock, ntField, ntValue };
// The images of fields are numbered as their storage kinds.
enum TNodeImage { niBlock = StorageCount, niAggregate, niController, niGroup, niOwnFields, niValue };

QIcon NodeIcon(int image) {
    static const std::pair<const char16_t*, QRgb> badges[] = {
        {u"?", 0x8A8A8A}, {u"L", 0x2E8B57}, {u"B", 0x3A78B5}, {u"W", 0x3A78B5}, {u"I", 0x3A78B5},
        {u"D", 0x3A78B5}, {u"F", 0xC07A1E}, {u"S", 0x8E5BB0}, {u"→", 0x8A8A8A}, {u"Ф", 0x4F6475},
        {u"А", 0x2F7F86}, {u"К", 0xA8483E}, {u"≡", 0xB59A4A}, {u"≡", 0x8A8A8A}, {u"=", 0x8A8A8A}};
    QPixmap picture(32, 32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(badges[image].second));
    const int corner = image < niBlock ? 14 : 5;
    painter.drawRoundedRect(2, 2, 28, 28, corner, corner);
    QFont font;
    font.setPixelSize(20);
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(picture.rect(), Qt::AlignCenter, QString::fromUtf16(badges[image].first));
    return picture;
}

TSettings PickerSettings() {
    return UserSettings(u"Software\\Velkor\\QX\\TreeViewForm");
}

// The aggregate of a block, the master of an aggregate.
const TFB* OwnerInTree(const TFB& fb) {
    if (fb.Kind == fkController) return nullptr;
    const auto* agr = dynamic_cast<const TAgr*>(&fb);
    return agr ? fb.Project()->FBByGlobalId(agr->MasterId) : fb.Aggregate();
}

void OpenDownTo(QTreeWidgetItem& node, bool itselfToo) {
    for (QTreeWidgetItem* open = itselfToo ? &node : node.parent(); open; open = open->parent())
        open->setExpanded(true);
}

}  // namespace

struct TTreeViewForm::TNode final : QTreeWidgetItem {
    TNode(QTreeWidgetItem* parent, const QString& text, int image, int role, int number = 0)
        : QTreeWidgetItem(parent), Text(text), Image(image), Role(role), Number(number) {}

    QVariant data(int, int what) const override {
        if (what == Qt::DisplayRole) return Text;
        if (what != Qt::DecorationRole) return {};
        QIcon& icon = static_cast<TTreeViewForm*>(treeWidget()->parent())->icons[Image];
        if (icon.isNull()) icon = NodeIcon(Image);
        return icon;
    }
    void FillLater(std::function<void(TNode&)> fill) {
        Fill = std::move(fill);
        setChildIndicatorPolicy(ShowIndicator);
    }

    const QString Text;
    const int Image, Role;
    const int Number;        // the GlobalId of a block, the number of a field
    int HeldRole = ntGroup;  // of a group: what it will hold ...
    std::vector<int> Held;   // ... and their numbers
    std::function<void(TNode&)> Fill;
};

TTreeViewForm::TTreeViewForm(QWidget* parent, const TFB& from, const QString& present, const TRefInfo& info)
    : QDialog(parent),
      Tree(new TOrvTreeView),
      from(from),
      project(*from.Project()),
      filter(info),
      present(present),
      grouping(new QComboBox),
      compatible(new QPushButton(u"Совместимые"_s)) {
    auto* top = new QHBoxLayout;
    top->addWidget(new QLabel(u"Группирование ФБ"_s));
    top->addWidget(grouping, 1);
    top->addWidget(compatible);
    auto* all = new QVBoxLayout(this);
    all->addLayout(top);
    all->addWidget(Tree);
    resize(480, 520);
    grouping->addItems({u"По типам"_s, u"По категориям"_s, u"Без группирования"_s});
    grouping->setCurrentIndex(std::clamp<int>(PickerSettings().GetInt(u"Grouping"), gpByType, gpNone));
    compatible->setAutoDefault(false);
    Tree->setHeaderHidden(true);
    Tree->setUniformRowHeights(true);
    Tree->OnDblClick = [this](QTreeWidgetItem* item) { Activate(item); };
    connect(Tree, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) { Guarded([&] { Fill(item); }); });
    connect(grouping, &QComboBox::currentIndexChanged, this, [this](int index) {
        PickerSettings().SetInt(u"Grouping", index);
        Guarded([this] { Rebuild(); });
    });
    connect(compatible, &QPushButton::clicked, this, [this] {
        filter.Widen();
        Guarded([this] { Rebuild(); });
    });
    Rebuild();
}

TTreeViewForm::TGrouping TTreeViewForm::Grouping() const {
    return TGrouping(grouping->currentIndex());
}

// ── The tree ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TTreeViewForm::Rebuild() {
    const TProjectDataLock locked(project);
    if (const QString chosen = ChosenText(); !chosen.isEmpty()) present = chosen;
    setWindowTitle(filter.Caption());
    compatible->setVisible(filter.CanWiden());
    Tree->clear();
    for (int d = 1; project.Dev(d) && filter.Kind != fkController; ++d)
        for (int a = 1; a <= MaxAggregates; ++a)
            if (const TAgr* agr = project.Dev(d)->Agr(a); agr && !OwnerInTree(*agr))
                AddBlock(Tree->invisibleRootItem(), *agr);
    for (int d = 1; project.Dev(d); ++d)
        AddBlock(Tree->invisibleRootItem(), *project.Dev(d))->setExpanded(project.Dev(d) == from.Device());
    Preselect();
    Tree->setFocus();
}

void TTreeViewForm::Fill(QTreeWidgetItem* item) {
    auto* node = dynamic_cast<TNode*>(item);
    if (!node || !node->Fill) return;
    const TProjectDataLock locked(project);
    std::exchange(node->Fill, nullptr)(*node);
    node->setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
}

TTreeViewForm::TNode* TTreeViewForm::AddBlock(QTreeWidgetItem* parent, const TFB& fb) {
    const int image = fb.Kind == fkController ? niController : fb.Kind == fkAggregate ? niAggregate : niBlock;
    auto* node = new TNode(parent, fb.Name(), image, ntBlock, fb.GlobalId());
    if (image != niBlock || filter.HasChoosableFields(fb))
        node->FillLater([this](TNode& self) { FillBlock(self, *project.FBByGlobalId(self.Number)); });
    return node;
}

void TTreeViewForm::FillBlock(TNode& node, const TFB& fb) {
    if (fb.Kind == fkController) {
        AddFields(node, fb, u"<Поля контроллера>"_s);
        for (int a = 1; a <= MaxAggregates && filter.Kind != fkController; ++a)
            if (const TAgr* agr = fb.Device()->Agr(a); agr && OwnerInTree(*agr) == &fb) AddBlock(&node, *agr);
    } else if (const auto* agr = dynamic_cast<const TAgr*>(&fb)) {
        AddFields(node, fb, u"<Поля агрегата>"_s);
        for (const int id : agr->SlaveIds)
            if (const TFB* slave = project.FBByGlobalId(id)) AddBlock(&node, *slave);
        if (filter.Kind != fkAggregate) AddMembers(node, *agr);
    } else {
        AddFields(node, fb, {});
    }
}

void TTreeViewForm::AddMembers(TNode& node, const TAgr& agr) {
    std::vector<int> ids;
    for (int m = 1; m <= agr.ChildCount(); ++m)
        if (const TFB* fb = agr.Member(m); fb && filter.FBChoosable(*fb)) ids.push_back(fb->GlobalId());
    const auto fill = [this, &agr, ids](TNode& parent) {
        std::map<TFBKey, QString> typeTexts;
        const auto groupOf = [&](int id) -> std::pair<QString, int> {
            const TFB& fb = *project.FBByGlobalId(id);
            if (Grouping() == gpByCategory) return {agr.GroupNames.value(fb.Group), niGroup};
            QString& text = typeTexts[fb.Key()];
            if (text.isEmpty()) text = FBTypeText(fb.Key());
            return {text, niGroup};
        };
        AddGrouped(parent, ntBlock, ids, groupOf,
                   [this](QTreeWidgetItem* to, int id) { AddBlock(to, *project.FBByGlobalId(id)); });
    };
    if (!agr.SlaveIds.empty() && agr.ChildCount() > 1)
        AddGroup(&node, u"<ФБ>"_s, niGroup, ntBlock, ids, fill);
    else
        fill(node);
}

void TTreeViewForm::AddFields(TNode& node, const TFB& fb, const QString& groupText) {
    if (!filter.HasChoosableFields(fb)) return;
    const auto fill = [this, &fb](TNode& parent) {
        for (const int n : filter.Channels(fb)) AddField(&parent, fb, n);
        const auto groupOf = [&](int n) -> std::pair<QString, int> {
            if (Grouping() == gpByCategory) return {QString::fromUtf16(DataTypeNames[fb.FieldDataType(n)]), niGroup};
            return {QString::fromUtf16(StorageNames[fb.FieldStorageKind(n)]), fb.FieldStorageKind(n)};
        };
        AddGrouped(parent, ntField, filter.Fields(fb), groupOf,
                   [this, &fb](QTreeWidgetItem* to, int n) { AddField(to, fb, n); });
    };
    if (!groupText.isEmpty() && Grouping() != gpNone)
        AddGroup(&node, groupText, niOwnFields, ntField, filter.Fields(fb), fill);
    else
        fill(node);
}

void TTreeViewForm::AddField(QTreeWidgetItem* parent, const TFB& fb, int n) {
    auto* node = new TNode(parent, fb.FieldName(n), fb.FieldStorageKind(n), ntField, n);
    if (!filter.HasValueNames(fb, n)) return;
    node->FillLater([this, id = fb.GlobalId(), n](TNode& self) {
        for (const TNamedValue& value : FieldValueNames({project.FBByGlobalId(id), n}, true))
            new TNode(&self, value.Name, niValue, ntValue);
    });
}

TTreeViewForm::TNode* TTreeViewForm::AddGroup(QTreeWidgetItem* parent, const QString& text, int image, int role,
                                              std::vector<int> numbers, std::function<void(TNode&)> fill) {
    auto* group = new TNode(parent, text, image, ntGroup);
    group->HeldRole = role;
    group->Held = std::move(numbers);
    group->FillLater(std::move(fill));
    return group;
}

// A group of one is not worth a node, and neither is the only group.
void TTreeViewForm::AddGrouped(TNode& parent, int role, const std::vector<int>& numbers,
                               const std::function<std::pair<QString, int>(int)>& groupOf,
                               const std::function<void(QTreeWidgetItem*, int)>& add) {
    std::map<std::pair<QString, int>, std::vector<int>> groups;
    if (Grouping() != gpNone)
        for (const int number : numbers) groups[groupOf(number)].push_back(number);
    if (groups.size() < 2) groups.clear();
    std::erase_if(groups, [](const auto& group) { return group.second.size() < 2; });
    for (const auto& [look, held] : groups)
        AddGroup(&parent, look.first, look.second, role, held, [add](TNode& group) {
            for (const int number : group.Held) add(&group, number);
        });
    for (const int number : numbers)
        if (groups.empty() || !groups.contains(groupOf(number))) add(&parent, number);
}

// Fills only the groups on the way.
TTreeViewForm::TNode* TTreeViewForm::Find(QTreeWidgetItem* parent, int role, int number) {
    Fill(parent);
    for (int i = 0; i < parent->childCount(); ++i) {
        auto* node = static_cast<TNode*>(parent->child(i));
        if (node->Role == role && node->Number == number) return node;
        if (node->HeldRole == role && std::ranges::count(node->Held, number)) return Find(node, role, number);
    }
    return nullptr;
}

// Opens the way to a block. Returns its node, or else that of the nearest owner that the tree shows.
TTreeViewForm::TNode* TTreeViewForm::Reveal(const TFB* fb) {
    std::vector<const TFB*> path;
    for (; fb && !std::ranges::count(path, fb); fb = OwnerInTree(*fb)) path.push_back(fb);
    TNode* found = nullptr;
    for (; !path.empty(); path.pop_back()) {
        TNode* next = Find(found ? found : Tree->invisibleRootItem(), ntBlock, path.back()->GlobalId());
        if (!next) break;
        found = next;
    }
    if (found) OpenDownTo(*found, !path.empty());
    return found;
}

void TTreeViewForm::Preselect() {
    if (TNode* own = Reveal(from.Aggregate())) own->setExpanded(true);
    const QString text = present.section(u'!', 0, 0);
    TFBAddr a = project.TextToFieldRef(from.Device(), text);
    if (!a) a = project.TextToFBRef(from.Device(), text);
    const TFB* target = a ? from.Device()->FBByAddr(a) : nullptr;
    TNode* found = Reveal(target ? target : project.FBByGlobalId(from.GlobalId()));
    if (!found) return;
    if (target && found->Number == target->GlobalId() && a.Field)
        if (TNode* field = Find(found, ntField, a.Field)) OpenDownTo(*(found = field), false);
    Tree->setCurrentItem(found);
}

// ── Choosing ────────────────────────────────────────────────────────────────────────────────────────────────────────

QString TTreeViewForm::ChosenText() const {
    const TProjectDataLock locked(project);
    QString text;
    for (auto* node = static_cast<TNode*>(Tree->currentItem()); node; node = static_cast<TNode*>(node->parent())) {
        if (node->Role == ntValue) text = u'!' + node->Text;
        if (node->Role == ntField) text = u'.' + node->Text + text;
        if (node->Role == ntBlock) return project.GetFullFBName(project.FBByGlobalId(node->Number)) + text;
    }
    return {};
}

void TTreeViewForm::Activate(QTreeWidgetItem* item) {
    const auto* node = static_cast<TNode*>(item);
    if (!node) return;
    bool valid = node->Role != ntGroup;
    if (const TProjectDataLock locked(project); node->Role == ntBlock)
        valid = filter.TakesBlocks() && filter.FBChoosable(*project.FBByGlobalId(node->Number));
    Tree->setCurrentItem(item);
    if (!valid) return item->setExpanded(!item->isExpanded());
    OnChoose ? OnChoose() : accept();
}

void TTreeViewForm::keyPressEvent(QKeyEvent* e) {
    if (e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter)
        Activate(Tree->currentItem());
    else
        QDialog::keyPressEvent(e);
}

void TTreeViewForm::showEvent(QShowEvent* e) {
    QDialog::showEvent(e);
    Tree->scrollToItem(Tree->currentItem(), QAbstractItemView::PositionAtCenter);
}

std::optional<QString> PickReferenceText(QWidget* parent, const TFB& from, const QString& present,
                                         const TRefInfo& info) {
    if (info.Kind == rkNone) {
        QApplication::beep();
        return {};
    }
    TTreeViewForm form(parent, from, present, info);
    return form.exec() == QDialog::Accepted ? std::optional(form.ChosenText()) : std::nullopt;
}

std::optional<TFBAddr> ChooseReference(QWidget* parent, const TFB& from, TFBAddr present, const TRefInfo& info) {
    TProject& project = *from.Project();
    QString text;
    if (const TProjectDataLock locked(project); present) text = from.Device()->RefToText(present);
    const std::optional<QString> chosen = PickReferenceText(parent, from, text, info);
    if (!chosen) return {};
    const TProjectDataLock locked(project);
    text = chosen->section(u'!', 0, 0);  // a reference cannot hold a value
    const TFBAddr field = info.Kind == rkFB ? TFBAddr() : project.TextToFieldRef(from.Device(), text);
    const TFBAddr found = field ? field : project.TextToFBRef(from.Device(), text);
    if (!found) throw EError(u"Неверная ссылка или не того типа"_s);
    return found;
}
