// Chooses a block, a field or a named value from the tree of the whole project, showing only what a reference of that
// description may point at. A node is filled when it is opened, so the size of the project costs nothing. Called
// without the project's lock.
#pragma once

#include <QDialog>
#include <QIcon>

#include "engine/project.h"

class QComboBox;
class QPushButton;
class QTreeWidgetItem;
class TOrvTreeView;

inline const TRefInfo AnyFieldRef{rkAny, {}, u"Любые поля"_s};

// "from" is the block whose reference it will be. Nothing when the user leaves.
std::optional<TFBAddr> ChooseReference(QWidget* parent, const TFB& from, TFBAddr present,
                                       const TRefInfo& info = AnyFieldRef);
// The same as a text: "K1.Mill.M1", "K1.Mill.M1.Mode" or "K1.Mill.M1.Mode!Auto".
std::optional<QString> PickReferenceText(QWidget* parent, const TFB& from, const QString& present,
                                         const TRefInfo& info);

// What a reference of some description may point at.
class TRefFilter {
public:
    explicit TRefFilter(const TRefInfo& info);

    QString Caption() const;
    bool CanWiden() const { return writtenOnly || (Kind != 0 && TakesFields()); }
    void Widen();  // to whatever is of a compatible kind

    bool TakesFields() const { return info.Kind != rkNone && info.Kind != rkFB; }
    bool TakesBlocks() const { return info.Kind == rkFB || info.Kind == rkFBCalc; }
    bool FBChoosable(const TFB& fb) const;
    bool HasChoosableFields(const TFB& fb) const;
    std::vector<int> Channels(const TFB& fb) const;  // as field numbers
    std::vector<int> Fields(const TFB& fb) const;
    bool HasValueNames(const TFB& fb, int n) const;

    int Kind, Type;  // of blocks; 0: any

private:
    bool OwnCheckPasses(const TFB& fb) const;
    bool ShowsFieldsOf(const TFB& fb) const;
    bool FieldChoosable(const TFB& fb, int n) const;

    TRefInfo info;
    bool writtenOnly, channelsOnly;
};

class TTreeViewForm final : public QDialog {
public:
    TTreeViewForm(QWidget* parent, const TFB& from, const QString& present, const TRefInfo& info);
    TOrvTreeView* const Tree;
    std::function<void()> OnChoose;  // when set, a choice calls it and the window stays open

    QString ChosenText() const;
    void Activate(QTreeWidgetItem* item);  // chooses it, or else opens or closes it

protected:
    void keyPressEvent(QKeyEvent* e) override;
    void showEvent(QShowEvent* e) override;

private:
    struct TNode;
    enum TGrouping { gpByType, gpByCategory, gpNone };

    TGrouping Grouping() const;
    void Rebuild();
    void Preselect();
    TNode* Reveal(const TFB* fb);
    TNode* Find(QTreeWidgetItem* parent, int role, int number);
    void Fill(QTreeWidgetItem* item);
    TNode* AddBlock(QTreeWidgetItem* parent, const TFB& fb);
    void FillBlock(TNode& node, const TFB& fb);
    void AddMembers(TNode& node, const TAgr& agr);
    void AddFields(TNode& node, const TFB& fb, const QString& groupText);
    void AddField(QTreeWidgetItem* parent, const TFB& fb, int n);
    TNode* AddGroup(QTreeWidgetItem* parent, const QString& text, int image, int role, std::vector<int> numbers,
                    std::function<void(TNode&)> fill);
    void AddGrouped(TNode& parent, int role, const std::vector<int>& numbers,
                    const std::function<std::pair<QString, int>(int)>& groupOf,
                    const std::function<void(QTreeWidgetItem*, int)>& add);

    const TFB& from;
    TProject& project;
    TRefFilter filter;
    QString present;
    QComboBox* const grouping;
    QPushButton* const compatible;
    QHash<int, QIcon> icons;  // by image, painted when first shown
};
