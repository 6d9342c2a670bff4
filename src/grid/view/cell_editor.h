// The line in which a cell is edited: plain, with a button that opens something, or with a list to choose from.
// It is the grid's own child and not one of Qt's item editors, which end with every reset of the model and store their
// text whenever they lose the keyboard.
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
    int DropDownRows = 0, DropDownWidth = 0;  // as its column says
    void Open();                              // drops the list or presses the button

    enum TEnd { eeStore, eeLeave, eeCancel, eeNextCell, eePreviousCell, eeRowUp, eeRowDown };

signals:
    void ButtonPressed();
    void Chosen();  // from the list
    void Ended(TCellEditor::TEnd how);

protected:
    bool event(QEvent* e) override;
    void resizeEvent(QResizeEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;
    void focusOutEvent(QFocusEvent* e) override;

private:
    void DropList();
    void Choose(const QString& text);
    void KeepOneLine();

    QToolButton* button = nullptr;
    const QStringList picklist;
    QString previous;  // the text before the last change
};
