// The dialog in which engineers and operators pick a block or a tag of the plant: the project's tree on the left, the
// tags of the chosen node on the right. It follows the connection, and is empty without one.
#pragma once

#include <memory>

#include <QDialog>

#include "exchange/tag_tree.h"
#include "frames/kernel/data_source.h"

class QLineEdit;
class QPushButton;
class QTreeWidget;
class QTreeWidgetItem;
class TTagSetsPanel;

enum TFieldPathMode : quint8 { fpArchived = 1, fpTransferred = 2 };

// Both give true on OK, and the name is the chosen one then.
bool EditNodeName(QString& name, QWidget* parent = nullptr);                        // any node or tag
bool EditFieldPath(QString& name, TFieldPathMode mode, QWidget* parent = nullptr);  // a tag for a trend

class TFbNameEditDlg : public QDialog {
public:
    // With flags (TTagFlag) it lists only the tags that have one of them, and OK needs a chosen tag.
    explicit TFbNameEditDlg(QWidget* parent = nullptr, quint8 tagFlags = 0);

    QString NodeName() const;
    void SetNodeName(const QString& name);  // and opens the tree there
    TTagSetsPanel& ShowSets();              // a double click on a tag then puts it into a set

protected:
    bool eventFilter(QObject* object, QEvent* e) override;

private:
    void LayOut();
    void ShowTree();
    void Fill(QTreeWidgetItem& item);
    void ShowTags(const QTreeWidgetItem* item);
    void ShowNode(const QTreeWidgetItem* item);
    void ShowName(const QString& name, bool isTag);
    void AddToSet(const QTreeWidgetItem& row);

    const quint8 tagFlags;
    std::unique_ptr<TItemTree> tree;
    QLineEdit *const edtNodeName, *const edtComment;
    QTreeWidget *const tvFbTree, *const dgFieldList;
    TTagSetsPanel* const sets;
    QPushButton* ok = nullptr;
    TTagNotify notify;
};
