#include "runner/archive_viewer/set_editor.h"

#include <QBoxLayout>
#include <QScreen>
#include <QSplitter>
#include <QToolBar>

#include "base/log.h"
#include "widgets/icon.h"

TCollectionCreater::TCollectionCreater(QWidget* parent, const QString& key, const TProject& project, quint16 columns,
                                       bool archiveOnly)
    : TDialogFrame(parent, u"Редактор наборов"_s, u"ОК"_s),
      Tree(new TPrjTreeView(project)),
      Fields(new TFieldsTable(columns)),
      Sets(new TTablesList(columns)),
      key(key) {
    const TSettings stored = UserSettings(key);
    Fields->SetArchiveOnly(archiveOnly);
    Fields->LoadFromKey(stored);
    Tree->LoadSettings(stored);
    Tree->OnSelectFBs = [this](const std::vector<const TFB*>& blocks) { Fields->ShowFBs(blocks); };
    Sets->LoadFromRegistry(stored, project);

    constexpr int treeWidth = 249;
    const QSize wanted = QSize(1240, 720).boundedTo(screen()->availableSize() * 0.95);
    auto* choice = new QSplitter;
    choice->addWidget(Tree);
    choice->addWidget(Fields);
    choice->setStretchFactor(1, 1);
    choice->setSizes({treeWidth, wanted.width() - treeWidth});
    auto* halves = new QSplitter(Qt::Vertical);
    halves->addWidget(choice);
    halves->addWidget(Sets);
    halves->setSizes({wanted.height(), wanted.height()});
    Body->addWidget(NewToolBar());
    Body->addWidget(halves, 1);
    layout()->setSizeConstraint(QLayout::SetDefaultConstraint);
    resize(wanted);

    // When the disk refuses, the dialog stays open with the sets as they were edited.
    OnApply = [this] {
        TSettings to = UserSettings(this->key);
        Sets->SaveToRegistry(to);
        try {
            to.Save();
        } catch (const EError& e) {
            LogMessage(u"TItemsCollection.SaveToRegistry: "_s + e.Message, llError);
            throw;
        }
    };
}

QWidget* TCollectionCreater::NewToolBar() {
    auto* bar = new QToolBar;
    const auto add = [&](const char* name, const char* icon, const QString& caption, std::function<void()> run) {
        QAction* action = bar->addAction(NamedIcon(icon), caption, this, [run = std::move(run)] { Guarded(run); });
        action->setObjectName(QLatin1StringView(name));
    };
    add("ActionAddCollection", "set_add", u"Добавить набор"_s, [this] { Sets->AddCollection(); });
    add("ActionDelCollection", "set_delete", u"Удалить набор"_s, [this] { Sets->DeleteActive(); });
    add("ActionRenameCollection", "set_rename", u"Переименовать набор"_s, [this] { Sets->RenameActive(); });
    bar->addSeparator();
    add("ActionAddItems", "items_add", u"Добавить элементы в набор"_s, [this] { AddMarkedFields(); });
    add("ActionDelItems", "items_remove", u"Удалить элементы из набора"_s, [this] { Sets->DeleteMarkedInActive(); });
    add("ActionClearItems", "items_clear", u"Очистить набор"_s, [this] {
        if (Sets->Active()) Sets->Active()->Clear();
    });
    return bar;
}

void TCollectionCreater::AddMarkedFields() {
    const std::vector<TSetItem> marked = Fields->MarkedItems();
    TFieldsTable* table = Sets->Active();
    if (marked.empty()) {
        Ask(akInfo, u"Отсутствуют маркированные элементы для добавления в набор."_s);
    } else if (!table) {
        Ask(akInfo, u"Перед тем как добавлять элементы, необходимо создать хотя бы один набор."_s);
    } else {
        for (const TSetItem& item : marked) table->Set.Add(item);
        table->Refresh();
    }
}

void TCollectionCreater::done(int result) {
    TSettings to = UserSettings(key);
    Tree->SaveSettings(to);
    Fields->SaveToKey(to);
    TDialogFrame::done(result);
}
