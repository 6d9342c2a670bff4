// The editor of the workstation's menu file: the tree of its lines, and the fields of the marked one. What is typed
// goes into that line at once, so nothing is ever half typed.
#pragma once

#include <QDialog>
#include <QTreeWidget>

#include "frames/window/menu_file.h"
#include "screenwright/dialogs/line_dragging.h"

class QCheckBox;
class QComboBox;
class QFormLayout;
class QLineEdit;

class TFormMenuEditor : public QDialog {
public:
    TFormMenuEditor(QWidget* parent, TFileMainMenu& menu);

    // False when the engineer has cancelled it, or it has failed and was told; the menu is then as it was.
    bool LoadFrom(const QString& file);
    bool SaveTo(QString file);  // a copy, since it may be the menu's own name

    void done(int result) override;  // every way of closing; asks about a changed menu

private:
    QWidget* MakeFields();
    QLineEdit* AddTextField(QFormLayout& form, const QString& label, QStringView property, QWidget* button = nullptr);
    void AddCheckField(QFormLayout& form, const QString& name, const QString& caption, QStringView property);
    void AddCommands();

    TMenuItem* ItemOf(const QTreeWidgetItem* node) const;
    TMenuItem* Current() const { return ItemOf(tree->currentItem()); }
    void BuildTree(const TComponent* marked);
    void AddNodes(QTreeWidgetItem& under, const TComponent& parent);
    void ShowNode(QTreeWidgetItem& node);
    void ShowFields();
    void Write(QStringView property, const TValue& value);

    TMenuItem& AddItem(TComponent& parent);
    void DeleteItem();
    void MoveItem(TMenuItem& dragged, TMenuItem& target);
    void AskForFrame();
    void AskForPicture();
    bool AskToSaveMenu();
    void AskToLoadMenu();
    bool MayDropMenu();
    void TakeAsSaved();

    TFileMainMenu& menu;
    TNode saved;
    TLineDragging<QTreeWidget>* const tree = new TLineDragging<QTreeWidget>;
    QHash<const QTreeWidgetItem*, TComponentPtr> items;
    QWidget* fields = nullptr;
    QLineEdit* captionEdit = nullptr;
    std::vector<std::function<void(TMenuItem*)>> fieldShowers;
    std::vector<QAction*> needCurrent;
    QAction* clearAll = nullptr;
};

void EditFileMenu(QWidget* parent, TFileMainMenu& menu);
