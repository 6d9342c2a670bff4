// The designer's desk as one who works in the inspector sees it: rows by their names, typing, and the dialogs behind
// them.
#pragma once

#include <QLineEdit>
#include <QListWidget>

#include "frames/lib_pictures/emf_writer.h"
#include "screenwright/desk.h"
#include "screenwright/inspector/inspector.h"
#include "screenwright/inspector/property_surface.h"

template <class T>
T& TopWindow() {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* found = dynamic_cast<T*>(window)) return *found;
    throw EError(u"No such window"_s);
}

inline void AnswerFileDialog(const QString& file) {
    InNextDialog([file](QDialog& dialog) {
        dialog.findChild<QLineEdit*>(u"fileNameEdit"_s)->setText(file);
        dialog.accept();
    });
}

class TInspectorDesk : public TDesk {
protected:
    TPropertySurface& Surface() { return TopWindow<TQvObjectInspector>().Surface(); }
    QLineEdit& EditLine() { return *Surface().findChild<QLineEdit*>(u"Edt"_s); }
    void Inspect(QStringView name) { Designer::ShowOnFrame(*Frame().Find(name)); }

    QStringList Rows(int level = 0) {
        QStringList names;
        for (int row = 0; row < Surface().RowCount(); ++row)
            if (Surface().EditorAt(row).Level >= level) names << Surface().EditorAt(row).GetDisplayName();
        return names;
    }
    void ClickRow(int row, int x) {
        Surface().SelectRow(row);  // scrolls to it
        ClickMouse(*Surface().viewport(), {x, EditLine().geometry().center().y()});
    }
    void Toggle(int row) { ClickRow(row, Surface().EditorAt(row).Level * 16 + 6); }

    // Selects "Font/Style/fsBold", and opens the rows on the way.
    TQvPropertyEditor& Row(const QString& path) {
        int row = -1;
        for (const QString& name : path.split(u'/')) {
            const int level = row < 0 ? 0 : Surface().EditorAt(row).Level + 1;
            if (row >= 0 && !Surface().EditorAt(row).IsExpanded()) Toggle(row);
            do ++row;
            while (Surface().EditorAt(row).GetDisplayName() != name || Surface().EditorAt(row).Level > level + 1 ||
                   (level == 0 && Surface().EditorAt(row).Level > 0));
        }
        Surface().SelectRow(row);
        return Surface().EditorAt(row);
    }
    QString Shown(const QString& path) {
        Row(path);
        return EditLine().text();
    }

    void Type(const QString& text) {
        EditLine().selectAll();
        text.isEmpty() ? PressKey(EditLine(), Qt::Key_Delete) : PressKey(EditLine(), Qt::Key_A, {}, text);
    }
    void Enter(const QString& path, const QString& text) {
        Row(path);
        Type(text);
        PressKey(EditLine(), Qt::Key_Return);
    }
    void DoubleClick() { Send(EditLine(), QEvent::MouseButtonDblClick, {3, 3}); }
    void InDialogOf(const QString& path, const std::function<void(QDialog&)>& work) {
        Row(path);
        InNextDialog(work);
        DoubleClick();
    }

    // A picture in the desk's folder: red, and white in its lower left corner.
    QString PictureFile(const QString& name, QSize size = {8, 8}) const {
        if (name.endsWith(u".emf")) {
            TEmfDevice device(size);
            QPainter(&device).fillRect(QRect({}, size), Qt::red);
            Write(name, device.File());
        } else {
            QImage image(size, QImage::Format_RGB32);
            image.fill(Qt::red);
            image.setPixelColor(0, size.height() - 1, Qt::white);
            image.save(Path(name));
        }
        return Path(name);
    }
    static void LoadPicture(QDialog& dialog, const QString& file) {
        AnswerFileDialog(file);
        PushButton(dialog, u"&Загрузить...");
        dialog.accept();
    }
};
