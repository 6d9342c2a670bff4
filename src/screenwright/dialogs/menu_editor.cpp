#include "screenwright/dialogs/menu_editor.h"

#include <algorithm>

#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpressionValidator>
#include <QSplitter>
#include <QToolButton>

#include "base/folders.h"
#include "frames/kernel/free_names.h"
#include "frames/kernel/streaming.h"
#include "frames/window/menu_codes.h"
#include "grid/dialogs/dialogs.h"
#include "screenwright/designer.h"
#include "screenwright/dialogs/system_picture.h"
#include "screenwright/questions.h"
#include "widgets/placement.h"
#include "widgets/system_pictures.h"

namespace {

constexpr int longestNodeText = 255;
const QString menuFileKind = u"Файлы меню (*.mnu)"_s;

// The workstation reads the codes -1 and 0 alike, so looking at a line, which turns one into the other, is no change.
TNode MeaningOfMenu(TNode line) {
    std::erase(line.Props, TNodeProp{u"ProcIndex"_s, int(muNone)});
    for (TNode& kid : line.Kids) kid = MeaningOfMenu(std::move(kid));
    return line;
}

QString FolderOfMenu(const TFileMainMenu& menu) {
    if (!menu.FileName.isEmpty()) return menu.FileName;
    const QString frames = ResolvePath(u"Kadrs");
    return QFileInfo(frames).isDir() ? frames : DataFolders().value(0);
}

// The workstation looks for a frame from the menu's folder, where the bare name of one that lies elsewhere finds
// nothing.
QString FrameNameIn(const TFileMainMenu& menu, const QString& file) {
    const QString name = QFileInfo(file).fileName(), folder = QFileInfo(menu.FileName).absolutePath();
    return menu.FileName.isEmpty() || QFile::exists(ResolvePath(name, folder)) ? name : StoredPath(file, folder);
}

QToolButton* NewFieldButton(const QString& name, const std::function<void()>& run) {
    auto* button = new QToolButton;
    button->setObjectName(name);
    button->setText(u"..."_s);
    QObject::connect(button, &QToolButton::clicked, button, [run] { Guarded(run); });
    return button;
}

}  // namespace

void EditFileMenu(QWidget* parent, TFileMainMenu& menu) {
    const TScoped silent(menu.OnItemClick, decltype(menu.OnItemClick)());
    TFormMenuEditor editor(parent, menu);
    CenterOnScreen(editor);
    editor.exec();
}

// ── The window ──────────────────────────────────────────────────────────────────────────────────────────────────────

TFormMenuEditor::TFormMenuEditor(QWidget* parent, TFileMainMenu& edited) : QDialog(parent), menu(edited) {
    tree->setObjectName(u"TreeView"_s);
    tree->setHeaderHidden(true);
    tree->setEditTriggers(QTreeWidget::SelectedClicked | QTreeWidget::EditKeyPressed);
    tree->setContextMenuPolicy(Qt::ActionsContextMenu);
    tree->setToolTip(u"Пункты добавляются по правой кнопке мыши"_s);
    auto* halves = new QSplitter;
    halves->setChildrenCollapsible(false);
    halves->addWidget(tree);
    halves->addWidget(fields = MakeFields());
    auto* column = new QVBoxLayout(this);
    column->addWidget(halves, 1);
    AddCommands();
    resize(680, 420);
    halves->setSizes({280, 380});

    const auto itemAt = [this](const QModelIndex& line) { return ItemOf(tree->itemFromIndex(line)); };
    tree->MayDrop = [=](auto& dragged, auto& target) { return !IsWithin(itemAt(target), *itemAt(dragged)); };
    tree->OnDrop = [=, this](auto& dragged, auto& target) { MoveItem(*itemAt(dragged), *itemAt(target)); };
    connect(tree, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem*, QTreeWidgetItem* left) {
        if (auto* line = As<TStoredItem>(ItemOf(left))) line->ProcIndex = std::max<qint32>(line->ProcIndex, muNone);
        ShowFields();
    });
    connect(tree, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* node) {
        ItemOf(node)->Caption = node->text(0);
        ShowFields();
    });
    TakeAsSaved();
    BuildTree(nullptr);
}

QWidget* TFormMenuEditor::MakeFields() {
    auto* panel = new QWidget;
    auto* form = new QFormLayout(panel);
    form->setContentsMargins(8, 0, 0, 0);
    captionEdit = AddTextField(*form, u"Заголовок"_s, u"Caption");
    AddTextField(*form, u"Имя файла кадра"_s, u"KadrName", NewFieldButton(u"BtnKadr"_s, [this] { AskForFrame(); }));

    auto* actions = new QComboBox;
    actions->setObjectName(u"CBProcIndex"_s);
    actions->setMaxVisibleItems(int(std::size(UserActions)));
    for (const TUserActionRec& action : UserActions) actions->addItem(action.Caption.toString());
    form->addRow(u"Индекс процедуры"_s, actions);
    connect(actions, &QComboBox::activated, this, [this](int i) { Write(u"ProcIndex", int(UserActions[i].Code)); });
    fieldShowers.push_back([actions](TMenuItem* item) {
        const auto* line = As<TStoredItem>(item);
        actions->setCurrentIndex(UserActionIndex(line ? line->ProcIndex : 0));
    });

    AddTextField(*form, u"Имя плагина"_s, u"PluginName");
    QLineEdit* picture = AddTextField(*form, u"Индекс рисунка"_s, u"ImageIndex",
                                      NewFieldButton(u"BtnPicture"_s, [this] { AskForPicture(); }));
    picture->setValidator(new QRegularExpressionValidator(QRegularExpression(u"[-0-9]*"_s), picture));
    connect(picture, &QLineEdit::inputRejected, &QApplication::beep);
    AddTextField(*form, u"Комментарий"_s, u"Comment");
    AddCheckField(*form, u"CBHasButton"_s, u"Кнопка"_s, u"HasButton");
    AddCheckField(*form, u"CbVisible"_s, u"Видимость"_s, u"Visible");
    AddCheckField(*form, u"CBEnabled"_s, u"Доступность"_s, u"Enabled");
    return panel;
}

QLineEdit* TFormMenuEditor::AddTextField(QFormLayout& form, const QString& label, QStringView property,
                                         QWidget* button) {
    const bool isNumber = TStoredItem::Info.Find(property)->Type().Kind == tkInt;
    auto* edit = new QLineEdit;
    edit->setObjectName(u"Edt"_s + property.toString());
    auto* row = new QHBoxLayout;
    row->addWidget(edit);
    if (button) row->addWidget(button);
    form.addRow(label, row);
    connect(edit, &QLineEdit::textEdited, this, [=, this](const QString& text) {
        bool isRead = false;
        const int number = text.toInt(&isRead);
        Write(property, isNumber ? TValue(isRead ? number : -1) : TValue(text));
    });
    fieldShowers.push_back([=](TMenuItem* item) {
        const TValue v = item ? item->Get(property) : TValue();
        edit->setText(v.IsNull() ? QString() : isNumber ? QString::number(v.Int()) : v.Text());
    });
    return edit;
}

void TFormMenuEditor::AddCheckField(QFormLayout& form, const QString& name, const QString& caption,
                                    QStringView property) {
    auto* box = new QCheckBox(caption);
    box->setObjectName(name);
    form.addRow(QString(), box);
    connect(box, &QCheckBox::clicked, this, [=, this](bool isOn) { Write(property, isOn); });
    fieldShowers.push_back([=](TMenuItem* item) { box->setChecked(item && item->Get(property) == TValue(true)); });
}

void TFormMenuEditor::AddCommands() {
    const auto add = [this](const QString& caption, const std::function<void()>& run) {
        return tree->addAction(caption, this, [run] { Guarded(run); });
    };
    const auto addTo = [this](TComponent& parent) {  // what is typed next is its caption
        BuildTree(&AddItem(parent));
        captionEdit->setFocus();
        captionEdit->selectAll();
    };
    add(u"Добавить пункт"_s, [=, this] { addTo(Current() ? *Current()->Parent() : menu.Items()); });
    needCurrent = {add(u"Добавить подпункт"_s, [=, this] { addTo(*Current()); }),
                   add(u"Удалить пункт"_s, [this] { DeleteItem(); })};
    clearAll = add(u"Очистить"_s, [this] {
        while (!menu.Items().Children().empty()) menu.Items().Take(*menu.Items().Children().back());
        BuildTree(nullptr);
    });
    tree->addAction(QString())->setSeparator(true);

    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    for (QAction* action :
         {add(u"Сохранить"_s, [this] { AskToSaveMenu(); }), add(u"Загрузить"_s, [this] { AskToLoadMenu(); })}) {
        auto* button = new QPushButton(action->text());
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, action, &QAction::trigger);
        buttons->addWidget(button);
    }
    static_cast<QBoxLayout*>(layout())->addLayout(buttons);
}

// ── The tree and the fields ─────────────────────────────────────────────────────────────────────────────────────────

TMenuItem* TFormMenuEditor::ItemOf(const QTreeWidgetItem* node) const {
    return As<TMenuItem>(items.value(node).Get());
}

void TFormMenuEditor::BuildTree(const TComponent* marked) {
    const QSignalBlocker quiet(tree);
    tree->clear();
    items.clear();
    AddNodes(*tree->invisibleRootItem(), menu.Items());
    tree->expandAll();
    for (QTreeWidgetItemIterator node(tree); *node; ++node)
        if (ItemOf(*node) == marked) tree->setCurrentItem(*node);
    ShowFields();
}

void TFormMenuEditor::AddNodes(QTreeWidgetItem& under, const TComponent& parent) {
    for (const auto& child : parent.Children()) {
        if (!As<TMenuItem>(child.get())) continue;
        auto* node = new QTreeWidgetItem(&under);
        node->setFlags(node->flags() | Qt::ItemIsEditable);
        items.insert(node, child.get());
        ShowNode(*node);
        AddNodes(*node, *child);
    }
}

void TFormMenuEditor::ShowNode(QTreeWidgetItem& node) {
    const QSignalBlocker quiet(tree);
    node.setText(0, ItemOf(&node)->Caption.left(longestNodeText));
    node.setIcon(0, SystemPicture(SystemMain, ItemOf(&node)->ImageIndex));
}

void TFormMenuEditor::ShowFields() {
    TMenuItem* item = Current();
    for (const auto& show : fieldShowers) show(item);
    fields->setEnabled(As<TStoredItem>(item) != nullptr);
    for (QAction* action : needCurrent) action->setEnabled(item != nullptr);
    clearAll->setEnabled(!menu.Items().Children().empty());
}

void TFormMenuEditor::Write(QStringView property, const TValue& value) {
    if (!As<TStoredItem>(Current())) return;
    Guarded([&] { Current()->Set(property, value); });
    ShowNode(*tree->currentItem());
}

// ── The commands ────────────────────────────────────────────────────────────────────────────────────────────────────

TMenuItem& TFormMenuEditor::AddItem(TComponent& parent) {
    auto& item = Add<TStoredItem>(parent);
    item.Name = TFreeNames(menu.Items()).Next(u"TItem"_s);
    item.Caption = item.Name;
    return item;
}

void TFormMenuEditor::DeleteItem() {
    Current()->Parent()->Take(*Current());
    BuildTree(nullptr);
}

// It takes the target's place: before it, or behind it when it comes from higher up among the same lines.
void TFormMenuEditor::MoveItem(TMenuItem& dragged, TMenuItem& target) {
    TComponent& parent = *target.Parent();
    const auto& lines = parent.Children();
    const int place = int(std::ranges::find(lines, &target, &std::unique_ptr<TComponent>::get) - lines.begin());
    parent.Add(dragged.Parent()->Take(dragged), place);
    BuildTree(&dragged);
}

void TFormMenuEditor::AskForFrame() {
    const QString file = AskToOpen(this, {}, ResolvePath(u"Kadrs"), {u"Файлы мнемосхем (*.dk)"_s}).Name;
    if (file.isEmpty()) return;
    Write(u"KadrName", FrameNameIn(menu, file));
    ShowFields();
}

void TFormMenuEditor::AskForPicture() {
    int index = Current()->ImageIndex;
    if (!PickImageIndex(this, index)) return;
    Write(u"ImageIndex", index);
    ShowFields();
}

// ── The file ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFormMenuEditor::TakeAsSaved() {
    saved = MeaningOfMenu(StoreTree(menu.Items()));
    const QString file = QFileInfo(menu.FileName).fileName();
    setWindowTitle(file.isEmpty() ? u"Редактор меню"_s : Format(u"Редактор меню [%s]", file));
}

bool TFormMenuEditor::MayDropMenu() {
    tree->setFocus();  // ends the editing of a node's text
    if (MeaningOfMenu(StoreTree(menu.Items())) == saved) return true;
    return OfferToSave(akWarning, u"Меню было изменено. Сохранить меню?"_s,
                       [this] { return menu.FileName.isEmpty() ? AskToSaveMenu() : SaveTo(menu.FileName); });
}

void TFormMenuEditor::done(int result) {
    if (MayDropMenu()) QDialog::done(result);
}

bool TFormMenuEditor::SaveTo(QString file) {
    const QString before = std::exchange(menu.FileName, file);
    if (!Guarded([this] { menu.SaveToFile(); })) {
        menu.FileName = before;
        return false;
    }
    TakeAsSaved();
    return true;
}

bool TFormMenuEditor::LoadFrom(const QString& file) {
    if (!QFileInfo::exists(file)) {
        Ask(akError, Format(u"Файл %s не существует.", file));
        return false;
    }
    if (!MayDropMenu()) return false;
    const QString before = std::exchange(menu.FileName, file);
    if (!Guarded([this] { menu.LoadFromFile(); })) {
        menu.FileName = before;
        return false;
    }
    TakeAsSaved();
    BuildTree(nullptr);
    return true;
}

bool TFormMenuEditor::AskToSaveMenu() {
    QFileDialog dialog(this, {}, FolderOfMenu(menu), menuFileKind);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    if (dialog.exec() != QDialog::Accepted) return false;
    const QString chosen = dialog.selectedFiles().value(0);  // Qt would take the end of "K1.Mill" for an extension
    const QString file = FindFile(SameText(QFileInfo(chosen).suffix(), u"mnu") ? chosen : chosen + u".mnu"_s);
    const QString question = Format(u"Файл %s уже существует, перезаписать", file);
    return (!QFileInfo::exists(file) || Ask(akWarning, question, anOk | anCancel) == anOk) && SaveTo(file);
}

void TFormMenuEditor::AskToLoadMenu() {
    const QString file = AskToOpen(this, {}, FolderOfMenu(menu), {menuFileKind}).Name;
    if (!file.isEmpty()) LoadFrom(file);
}
