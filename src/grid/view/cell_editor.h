// The line in which a cell is edited: plain, with a button that opens something, or with a list to choose from.
#pragma once

#include <QLineEdit>

#include "grid/model/column.h"

class QListWidget;
class QToolButton;

class TCellEditor final : public QLineEdit {
    Q_OBJECT
public:
    TCellEditor(QWidget* parent, TInplaceEditStyle style, const QStringList& picklist);

    const TInplaceEditStyle Style;
    void Open();  // drops the list or presses the button

signals:
    void ButtonPressed();
    void Chosen();         // from the list
    void Leave(int rows);  // Up and Down move on to the next row

protected:
    void resizeEvent(QResizeEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;

private:
    void DropList();
    void Choose(const QString& text);

    QToolButton* button = nullptr;
    const QStringList picklist;
};
