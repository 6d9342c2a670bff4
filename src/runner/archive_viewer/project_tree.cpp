#include "runner/archive_viewer/project_tree.h"

#include <QActionGroup>
#include <QContextMenuEvent>
#include <QMenu>

#include "base/ask.h"
#include "engine/naming.h"
#include "engine/project.h"
#include "grid/model/collate.h"

namespace {

class TProjectNode final : public QTreeWidgetItem {
public:
    TProjectNode(QTreeWidgetItem* parent, const QString& text, const TFB* fb = nullptr)
        : QTreeWidgetItem(parent, {text}), FB(fb) {}
    bool operator<(const QTreeWidgetItem& other) const override { return CompareTexts(text(0), other.text(0)) < 0; }

    const TFB* const FB;  // the root and the groups have none
};

const TAgr* AggregateById(const TProject& project, int id) {
    const TFB* fb = project.FBByGlobalId(id);
    return fb && fb->Kind == fkAggregate ? static_cast<const TAgr*>(fb) : nullptr;
}

}  // namespace

TPrjTreeView::TPrjTreeView(const TProject& project) : project(project) {
    setHeaderHidden(true);
    setIndentation(19);
    setUniformRowHeights(true);
    setExpandsOnDoubleClick(false);
    setSelectionMode(ExtendedSelection);
    connect(this, &QTreeWidget::itemSelectionChanged, this, [this] { Guarded([this] { TellSelection(); }); });
}

void TPrjTreeView::TellSelection() {
    const QList<QTreeWidgetItem*> nodes = selectedItems();
    std::vector<const TFB*> blocks;
    for (const QTreeWidgetItem* node : nodes)
        if (const TFB* fb = static_cast<const TProjectNode*>(node)->FB) blocks.push_back(fb);
    if (OnSelectFBs && (nodes.isEmpty() || !blocks.empty())) OnSelectFBs(blocks);
}

// ── Building ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TPrjTreeView::SetOptions(const TOptions& value) {
    options = value;
    const QSignalBlocker quiet(this);  // the fields of the blocks chosen before stay in their table
    clear();
    auto* root = new TProjectNode(nullptr, u"Проект"_s);
    for (int d = 1; d <= MaxControllers; ++d) {
        const TDevice* dev = project.Dev(d);
        if (!dev) continue;
        QTreeWidgetItem* node = AddNode(root, *dev);
        for (int a = 1; a <= MaxAggregates; ++a)
            if (const TAgr* agr = dev->Agr(a); agr && !(options.ViewSubAgrs && AggregateById(project, agr->MasterId)))
                AddAggregate(node, *agr);
    }
    addTopLevelItem(root);
    if (options.AlphaSort) sortItems(0, Qt::AscendingOrder);
    expandToDepth(1);
}

QTreeWidgetItem* TPrjTreeView::AddNode(QTreeWidgetItem* parent, const TFB& fb) {
    return new TProjectNode(parent, options.ViewComment ? fb.DisplayName() : fb.Name(), &fb);
}

void TPrjTreeView::AddAggregate(QTreeWidgetItem* parent, const TAgr& agr) {
    QTreeWidgetItem* node = AddNode(parent, agr);
    if (options.ViewSubAgrs)
        for (const quint16 id : agr.SlaveIds)
            if (const TAgr* slave = AggregateById(project, id); slave && slave->MasterId == agr.GlobalId())
                AddAggregate(node, *slave);
    AddMembers(node, agr);
}

void TPrjTreeView::AddMembers(QTreeWidgetItem* parent, const TAgr& agr) {
    std::vector<std::pair<const TFB*, QString>> members;  // each with the name of its group
    QHash<QString, int> sizes;
    for (int m = 1; m <= agr.ChildCount(); ++m) {
        const TFB* fb = agr.Member(m);
        if (!fb) continue;
        members.emplace_back(fb,
                             options.GroupMode == gmByType ? FBTypeText(fb->Key()) : agr.GroupNames.value(fb->Group));
        ++sizes[members.back().second];
    }
    QHash<QString, QTreeWidgetItem*> groups;
    for (const auto& [fb, group] : members) {
        const bool alone = options.GroupMode == gmNone || (options.GroupMode == gmByType && sizes[group] == 1);
        if (!alone && !groups.contains(group)) groups[group] = new TProjectNode(parent, group);
        AddNode(alone ? parent : groups[group], *fb);
    }
}

// ── Options ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void TPrjTreeView::contextMenuEvent(QContextMenuEvent* e) {
    QMenu menu(this);
    TOptions chosen = options;
    const auto add = [&](const QString& caption, bool checked, const std::function<void()>& choose) {
        QAction* line = menu.addAction(caption, &menu, choose);
        line->setCheckable(true);
        line->setChecked(checked);
        return line;
    };
    const auto addSwitch = [&](const QString& caption, bool& option) {
        add(caption, option, [&option] { option = !option; });
    };
    auto* modes = new QActionGroup(&menu);
    const auto addMode = [&](const QString& caption, TGroupMode mode) {
        modes->addAction(add(caption, options.GroupMode == mode, [&chosen, mode] { chosen.GroupMode = mode; }));
    };
    addSwitch(u"Показывать комментарий вместо имени"_s, chosen.ViewComment);
    addSwitch(u"Показывать подчиненные агрегаты"_s, chosen.ViewSubAgrs);
    addSwitch(u"Сортировать по алфавиту"_s, chosen.AlphaSort);
    menu.addSeparator();
    addMode(u"Без группировки"_s, gmNone);
    addMode(u"Группировка по типам"_s, gmByType);
    addMode(u"Группировка по категориям"_s, gmByCategory);
    if (menu.exec(e->globalPos())) SetOptions(chosen);
}

void TPrjTreeView::LoadSettings(const TSettings& key) {
    const TSettings from = key.Sub(u"PrjTreeView");
    SetOptions({from.GetBool(u"AlphaSort"), from.GetBool(u"ViewComment"), from.GetBool(u"ViewSubAgrs"),
                TGroupMode(std::clamp<int>(from.GetInt(u"GroupMode"), gmNone, gmByCategory))});
}

void TPrjTreeView::SaveSettings(TSettings& key) const {
    TSettings to = key.Sub(u"PrjTreeView");
    to.SetBool(u"AlphaSort", options.AlphaSort);
    to.SetBool(u"ViewComment", options.ViewComment);
    to.SetBool(u"ViewSubAgrs", options.ViewSubAgrs);
    to.SetInt(u"GroupMode", options.GroupMode);
}
