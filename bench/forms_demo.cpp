// The forms where the two programs never are: in a node that runs the plant itself.
//
//     forms_demo FILE [--role 1|2] [--level 0..4] [--halt] [--open K1.Mill.M1] [--pictures FOLDER]
//
// With --pictures it leaves a picture of each page of the form that --open names, and ends.
#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QComboBox>
#include <QCommandLineParser>
#include <QDir>
#include <QHeaderView>
#include <QPushButton>
#include <QTabWidget>

#include "base/ask.h"
#include "base/log.h"
#include "blocks/register.h"
#include "engine/naming.h"
#include "engine/packages.h"
#include "forms/check/check_form.h"
#include "forms/detail.h"
#include "forms/fields/edit_rules.h"
#include "forms/monitors/table_monitor_form.h"
#include "plant/cycle.h"
#include "plant/plant_text.h"
#include "widgets/message_box.h"
#include "widgets/tree_view.h"

namespace {

class TBenchWindow final : public QWidget {
public:
    TBenchWindow(const TPlantAccessPtr& access, bool runs)
        : access(access), project(access->Project()), cycle(project) {
        setWindowTitle(Format(u"%s, роль %d", project.GetName(), int(project.NodeRole)));
        auto* level = new QComboBox;
        level->addItems(AccessLevelNames);
        level->setCurrentIndex(project.SecurityLevel);
        connect(level, &QComboBox::activated, this, [this](int index) { project.SecurityLevel = quint8(index); });
        auto* running = new QCheckBox(u"Цикл идёт"_s);
        connect(running, &QCheckBox::toggled, this, [this](bool on) { project.OnlineMode = on; });
        running->setChecked(runs);
        bar->addWidget(level);
        bar->addWidget(running);
        bar->addStretch();
        AddButton(u"Свойства"_s, [this] { Open(tree->currentItem()); });
        QPushButton* list = AddButton(u"Список монитора"_s, [this] {
            MonitorFormOf<TGUIMonitorForm>(this->access, *BlockOf(tree->currentItem())).Present();
        });
        list->setEnabled(false);
        connect(tree, &QTreeWidget::currentItemChanged, this, [this, list](const QTreeWidgetItem* item) {
            list->setEnabled(dynamic_cast<TFBArchMon*>(BlockOf(item)));
        });
        AddButton(u"Проверить проект"_s, [this] { CheckAndShow(this, project, nullptr, true); });

        auto* all = new QVBoxLayout(this);
        all->addLayout(bar);
        all->addWidget(tree);
        FillTree();
        resize(760, 600);
        connect(&timer, &QTimer::timeout, this, [this] {
            if (project.OnlineMode) cycle.Step();
        });
        timer.start(100);
    }

private:
    QPushButton* AddButton(const QString& caption, std::function<void()> run) {
        auto* button = new QPushButton(caption);
        connect(button, &QPushButton::clicked, this, [run] { Guarded(run); });
        bar->addWidget(button);
        return button;
    }

    void FillTree() {
        tree->setHeaderLabels({u"Имя"_s, u"Тип"_s, u"Комментарий"_s});
        tree->setUniformRowHeights(true);
        tree->header()->setDefaultSectionSize(230);
        QTreeWidgetItem *controller = nullptr, *aggregate = nullptr;
        project.ForEachFB([&](TFB& fb) {
            const bool isController = fb.Kind == fkController, isAggregate = fb.Kind == fkAggregate;
            auto* item = new QTreeWidgetItem(isController  ? tree->invisibleRootItem()
                                             : isAggregate ? controller
                                                           : aggregate,
                                             {fb.Name(), FBTypeText(fb.Key()), fb.Comment});
            item->setData(0, Qt::UserRole, fb.GlobalId());
            if (isController) controller = item;
            if (isAggregate) aggregate = item;
        });
        tree->expandToDepth(project.CountFBs() < 500 ? 1 : 0);
        tree->OnDblClick = [this](QTreeWidgetItem* item) { Open(item); };
    }

    TFB* BlockOf(const QTreeWidgetItem* item) const {
        return item ? project.FBByGlobalId(item->data(0, Qt::UserRole).toInt()) : nullptr;
    }

    void Open(const QTreeWidgetItem* item) {
        if (item) ShowDetail(access, *BlockOf(item));
    }

    const TPlantAccessPtr access;
    TProject& project;
    TPlantCycle cycle;
    QHBoxLayout* const bar = new QHBoxLayout;
    TOrvTreeView* const tree = new TOrvTreeView;
    QTimer timer;
};

void TakePictures(const TPlantAccessPtr& access, TFB& fb, const QDir& folder) {
    const std::unique_ptr<QDialog> form = CreateDetailDialog(access, fb);
    if (!form) throw EError(u"У этого ФБ окно другого рода"_s);
    if (!folder.mkpath(u"."_s)) throw EError(u"Папку не создать: "_s + folder.path());
    form->show();
    auto* tabs = form->findChild<QTabWidget*>(QString(), Qt::FindDirectChildrenOnly);
    if (!tabs) return void(form->grab().save(folder.filePath(fb.Name() + u".png"_s)));
    for (int i = 0; i < tabs->count(); ++i) {
        if (!tabs->isTabVisible(i)) continue;
        tabs->setCurrentIndex(i);
        auto* inner = tabs->currentWidget()->findChild<QTabWidget*>();
        for (int k = 0; k < (inner ? inner->count() : 1); ++k) {
            if (inner) inner->setCurrentIndex(k);
            QEventLoop pause;
            QTimer::singleShot(350, &pause, &QEventLoop::quit);
            pause.exec();
            form->grab().save(folder.filePath(Format(u"%s-%d-%d.png", fb.Name(), i, k)));
        }
    }
}

int Run(const QCommandLineParser& args) {
    const auto project = std::make_shared<TProject>();
    const TProjectScope bound(project.get());
    LoadPlantToServe(*project, args.positionalArguments().first(), true);
    project->NodeRole = args.value(u"role"_s).toInt() == nrRunner ? nrRunner : nrServer;
    project->SecurityLevel = quint8(std::clamp<int>(args.value(u"level"_s).toInt(), smOper, smEditor));
    const auto access = std::make_shared<TPlantAccess>(project);
    const TMonitorWindowsScope monitors(access);
    TBenchWindow window(access, !args.isSet(u"halt"_s));
    if (args.isSet(u"open"_s)) {
        TFB* fb = project->FindFBByPath(args.value(u"open"_s));
        if (!fb) throw EError(Format(u"ФБ (%s) отсутствует в проекте.", args.value(u"open"_s)));
        if (args.isSet(u"pictures"_s)) return TakePictures(access, *fb, args.value(u"pictures"_s)), 0;
        QTimer::singleShot(0, &window, [=] { ShowDetail(access, *fb); });
    }
    window.show();
    return QApplication::exec();
}

}  // namespace

int main(int argc, char** argv) {
    QApplication app(argc, argv);
    QCommandLineParser args;
    args.addHelpOption();
    args.addPositionalArgument(u"FILE"_s, u"A project, as an image or in plain words."_s);
    args.addOptions({{u"role"_s, u"1: forms edit the block itself; 2: a copy."_s, u"1|2"_s, u"2"_s},
                     {u"level"_s, u"The access level at the start."_s, u"0..4"_s, u"1"_s},
                     {u"halt"_s, u"Start with the cycle halted."_s},
                     {u"open"_s, u"Open the form of this block."_s, u"PATH"_s},
                     {u"pictures"_s, u"Leave pictures of its pages there, and end."_s, u"FOLDER"_s}});
    args.process(app);
    if (args.positionalArguments().size() != 1) args.showHelp(2);
    InstallMessageBoxes();
    RegisterBlocks();
    LoadPackagesFromFolder();
    try {
        return Run(args);
    } catch (const EError& e) {
        std::fprintf(stderr, "%s\n", e.what());
        return 1;
    }
}
