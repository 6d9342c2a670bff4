// The designer's desk with the editor of a cell grid open on it. A cell is a point of its column and its row.
#pragma once

#include "screenwright/editors/grid_info_editor.h"
#include "screenwright/editors/grid_picture.h"
#include "screenwright/inspector_desk.h"

class TGridDesk : public TInspectorDesk {
protected:
    void EditGrid(QStringView infos) {
        Inspect(infos);
        Row(u"InfoItems"_s);
        DoubleClick();
        QApplication::processEvents();
    }
    static TFormGridInfoEditor& Editor() {
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return TopWindow<TFormGridInfoEditor>();
    }
    static TGridPicture& Picture() { return *static_cast<TGridPicture*>(Editor().findChild<QWidget*>(u"GridImage"_s)); }
    static QListWidget& List(const QString& name) { return *Editor().findChild<QListWidget*>(name); }

    static QPoint Middle(QPoint cell) { return Picture().CellRect(cell).center(); }
    static void DragCell(QPoint from, QPoint to, Qt::KeyboardModifiers keys = {}) {
        DragMouse(*Picture().viewport(), Middle(from), Middle(to), keys);
    }
    static void ClickCell(QPoint cell, Qt::KeyboardModifiers keys = {}) { DragCell(cell, cell, keys); }
    static void DoubleClickLine(QListWidget& list, const QString& text) {
        const QPoint at = list.visualItemRect(list.findItems(text, Qt::MatchExactly).value(0)).center();
        ClickMouse(*list.viewport(), at);
        Send(*list.viewport(), QEvent::MouseButtonDblClick, at);
    }
    static void ChooseCellClass(QPoint cell, const QString& caption) {
        ClickCell(cell);
        DoubleClickLine(List(u"LBClasses"_s), caption);
    }
};
