// The list that drops from a row of the inspector. Its editor draws the lines; it may hold every field of a plant.
#pragma once

#include <QListView>
#include <QStringListModel>

#include "screenwright/inspector/property_editor.h"

class TQvPopupListBox : public QListView {
public:
    explicit TQvPopupListBox(QWidget* parent);

    std::function<void(const QString&)> OnChosen;  // when the list has closed
    void DropDown(const TEditorPtr& of, const QRect& cellOnScreen);

protected:
    void keyPressEvent(QKeyEvent* e) override;
    void hideEvent(QHideEvent* e) override;

private:
    class TLines;
    void Choose(const QModelIndex& line);

    TEditorPtr editor;
    QStringListModel values;
    int lineHeight = 0;
};
