#include "screenwright/windows/project_manager.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QFileDialog>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QStylePainter>
#include <QToolBar>

#include "base/ask.h"
#include "base/folders.h"
#include "frames/window/frame_files.h"
#include "frames/window/frame_window.h"
#include "widgets/icon.h"
#include "widgets/look.h"

namespace {

// A long path loses its beginning, so that the file's name can be read.
class TPathBox : public QComboBox {
protected:
    void paintEvent(QPaintEvent*) override {
        QStylePainter p(this);
        QStyleOptionComboBox box;
        initStyleOption(&box);
        const int room = style()->subControlRect(QStyle::CC_ComboBox, &box, QStyle::SC_ComboBoxEditField, this).width();
        box.currentText = fontMetrics().elidedText(box.currentText, Qt::ElideLeft, room - 4);
        p.drawComplexControl(QStyle::CC_ComboBox, box);
        p.drawControl(QStyle::CE_ComboBoxLabel, box);
    }
};

}  // namespace

TForm_PrjManager::TForm_PrjManager(TWorkspace& workspace)
    : QWidget(nullptr, Qt::Dialog),
      workspace(workspace),
      nameEdit(new QLineEdit),
      autoForm(new TPathBox),
      frames(new QListWidget) {
    setWindowTitle(u"Менеджер проекта"_s);
    setAttribute(Qt::WA_AlwaysShowToolTips);
    nameEdit->setObjectName(u"edt_PrjName"_s);
    autoForm->setObjectName(u"CBAutoForm"_s);
    autoForm->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    autoForm->view()->setTextElideMode(Qt::ElideLeft);
    frames->setObjectName(u"lb_Kadrs"_s);
    frames->setTextElideMode(Qt::ElideLeft);
    frames->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    frames->setMinimumHeight(40);
    frames->installEventFilter(this);

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(2, 2, 2, 2);
    column->setSpacing(2);
    column->addWidget(nameEdit);
    column->addWidget(new QLabel(u"Автосоздаваемая форма"_s));
    column->addWidget(autoForm);
    column->addWidget(MakeToolBar());
    column->addWidget(frames, 1);
    frames->setFocus();

    connect(nameEdit, &QLineEdit::textEdited, this,
            [this](const QString& text) { this->workspace.Project()->SetName(text); });
    connect(autoForm, &QComboBox::textActivated, this,
            [this](QString path) { this->workspace.Project()->SetAutoForm(path); });
    connect(frames, &QListWidget::itemDoubleClicked, this,
            [this] { OpenSelected(QGuiApplication::keyboardModifiers()); });
}

QWidget* TForm_PrjManager::MakeToolBar() {
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    const auto add = [&](const char* icon, const QString& caption, const QString& hint, const QKeySequence& key,
                         auto run) {
        QAction* action = bar->addAction(NamedIcon(icon), caption, this, [run] { Guarded(run); });
        action->setToolTip(hint);
        action->setShortcut(key);
        action->setShortcutContext(Qt::WidgetShortcut);
        frames->addAction(action);
    };
    add("designer/new_frame", u"Создать новый кадр"_s, u"Добавить в проект новый кадр"_s, Qt::Key_Insert,
        [this] { workspace.NewFrame(); });
    add("designer/add_frame", u"Добавить файл в проект"_s, u"Добавить файл в проект"_s, {}, [this] { AddFiles(); });
    add("designer/remove_frame", u"Удалить кадр из проекта"_s, u"Удалить кадр из проекта"_s, Qt::CTRL | Qt::Key_Delete,
        [this] {
            if (const QString file = SelectedFrame(); !file.isEmpty()) workspace.RemoveFrame(file);
        });
    return bar;
}

void TForm_PrjManager::ShowProject() {
    const TKadrsProject* project = workspace.Project();
    const QStringList paths = project ? project->Frames() : QStringList();
    const QString selected = SelectedFrame(), name = project ? project->Name() : QString();
    if (nameEdit->text() != name) nameEdit->setText(name);

    // The lines stay, for this may be called while the list is handling a click on one of them.
    while (frames->count() > paths.size()) delete frames->item(frames->count() - 1);
    while (frames->count() < paths.size()) frames->addItem(QString());
    for (int i = 0; i < paths.size(); ++i) {
        QFont font = frames->font();
        font.setBold(workspace.WindowOf(paths[i]) != nullptr);
        frames->item(i)->setFont(font);
        frames->item(i)->setText(paths[i]);
        frames->item(i)->setToolTip(paths[i]);
    }
    frames->setCurrentRow(int(paths.indexOf(selected)));

    const QString first = project ? project->AutoCreatedForm() : QString();
    autoForm->clear();
    autoForm->addItems(paths);
    if (!first.isEmpty() && !paths.contains(first)) autoForm->addItem(first);
    autoForm->setCurrentIndex(autoForm->findText(first));
}

void TForm_PrjManager::RootChanged(TFrame*) {
    for (int i = 0; workspace.Current() && i < frames->count(); ++i)
        if (workspace.WindowOf(frames->item(i)->text()) == workspace.Current()) frames->setCurrentRow(i);
}

QString TForm_PrjManager::SelectedFrame() const {
    return frames->currentItem() ? frames->currentItem()->text() : QString();
}

bool TForm_PrjManager::eventFilter(QObject*, QEvent* e) {
    const auto* key = e->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(e) : nullptr;
    if (!key || (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter)) return false;
    if (key->isAutoRepeat()) return true;
    key->modifiers() & Qt::ControlModifier ? ViewSelected() : OpenSelected(key->modifiers());
    return true;
}

void TForm_PrjManager::OpenSelected(Qt::KeyboardModifiers keys) {
    const QString file = SelectedFrame();
    if (file.isEmpty()) return;
    if (workspace.WindowOf(file) || !(keys & (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier)))
        Guarded([&] { workspace.OpenFrame(file); });
    else if (keys & Qt::ShiftModifier && FrameFileExists(file))
        ViewSelected();
}

// As the operator will have it, and with real orders.
void TForm_PrjManager::ViewSelected() {
    const QString file = SelectedFrame();
    if (file.isEmpty()) return;
    AddToSearchPath(QFileInfo(file).path());
    Guarded([&] {
        const TShownCursor wait(Qt::WaitCursor);
        LoadTechKadr(FindFile(file), true);
    });
}

void TForm_PrjManager::AddFiles() {
    const QString kind = u"Мнемосхемы технологических кадров"_s;
    for (const QString& file :
         QFileDialog::getOpenFileNames(this, kind, workspace.Project()->Folder(), kind + u" (*.dk)"_s))
        workspace.Project()->AddFrame(file);
}
