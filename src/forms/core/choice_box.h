// A list from which something is chosen for the plant, with the next apply or at once. Only a line of the open list is
// a choice: Qt would take one at every arrow and letter that the closed one gets.
#pragma once

#include <QComboBox>
#include <QKeyEvent>

class TChoiceBox : public QComboBox {
protected:
    void keyPressEvent(QKeyEvent* e) override {
        switch (e->key()) {
            case Qt::Key_Up:
            case Qt::Key_Down:
            case Qt::Key_Space:
            case Qt::Key_F4: return showPopup();
            default: e->ignore();
        }
    }
};
