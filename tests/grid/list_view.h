// A shown list of plant items, and keys to press on it.
#pragma once

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

#include "grid/view/tab_list_grid.h"
#include "support.h"

class ListView : public testing::Test {
protected:
    std::vector<TItem> data;
    TTabListGrid grid;

    void Show(int count) {
        for (int i = 0; i < count; ++i)
            data.push_back({Format(u"М%.3d", i), i % 3, (i * 7 % count) + 0.5, {1, quint16(i)}});
        TItems::Declare(grid.Items, data);
        grid.SetOptions(goEditing | goMarking | goMarkColumn | goRowAdding | goRowDeleting);
        grid.SetItemCount(count);
        grid.resize(400, 300);
        grid.show();
        grid.activateWindow();
        grid.setFocus();
        QApplication::processEvents();
    }
    static void Press(QWidget* to, int key, Qt::KeyboardModifiers held = {}, const QString& text = {}) {
        QKeyEvent down(QEvent::KeyPress, key, held, text), up(QEvent::KeyRelease, key, held, text);
        QApplication::sendEvent(to, &down);
        QApplication::sendEvent(to, &up);
        QApplication::processEvents();
    }
    void Press(int key, Qt::KeyboardModifiers held = {}, const QString& text = {}) { Press(&grid, key, held, text); }
    void Type(const QString& text, int last) {  // into the editor, then Enter or Esc
        auto* editor = grid.viewport()->findChild<QLineEdit*>();
        ASSERT_TRUE(editor);
        editor->selectAll();
        for (QChar c : text) Press(editor, 0, {}, QString(c));
        Press(editor, last);
    }
    // Each key goes to whatever has the keyboard in the list's window at that moment.
    void Keys(const QString& text) {
        for (QChar c : text) Press(grid.window()->focusWidget(), c == u'\n' ? Qt::Key_Return : 0, {}, QString(c));
    }
    // Makes the items known by the number in their names, wherever they stand.
    void KnowByName() {
        grid.Items.OnRecordObj = [this](int i) { return TGridData(data[i].Name.mid(1).toInt()); };
        grid.Items.OnIndexOfItem = [this](TGridData object) {
            for (int i = 0; i < int(data.size()); ++i)
                if (data[i].Name.mid(1).toInt() == int(object)) return i;
            return -1;
        };
    }
    void InsertInFront() {
        data.insert(data.begin(), {Format(u"М%d", 900 + data.size()), 0, 0, {}});
        grid.SetItemCount(int(data.size()));
    }
    int DistanceFromTop() const { return grid.CurrentRow() - grid.TopRow(); }
};
