// Every class of the palette is placed, each of its properties changed in the inspector, and the frame saved and read.
// A new class needs no word here.
#include <QPlainTextEdit>

#include "frames/elements/cells/grid_infos.h"
#include "frames/kernel/registry.h"
#include "frames/pictures/image_list.h"
#include "screenwright/inspector_desk.h"

namespace {

// It is no dialog, and opening it gives an empty grid its first cells: see grid_editor_test.cpp.
bool OpensGridEditor(const TType& type) {
    return type.Class == &TGridInfoItems::Info;
}

class EveryProperty : public TInspectorDesk {
protected:
    // What references may name.
    void OpenWithLists() {
        Open(
            u"object Pics: TEMFPictureList Left = 300 Pix = <item PicName = 'One' end> end "
            u"object Images: TQvImageList Left = 330 end"_s);
    }

    void ChangeEveryRow() {
        for (int row = 0; row < Surface().RowCount(); ++row) {
            Surface().SelectRow(row);
            TQvPropertyEditor& editor = Surface().EditorAt(row);
            SCOPED_TRACE(editor.Instance.Path(editor.GetDisplayName()).toStdString());
            ASSERT_NE(EditLine().text(), u"[*Editor not defined*]"_s);
            if (!editor.Prop.IsReadOnly) Change(editor);
            if (editor.Attributes() & paSubProperties && editor.Prop.Type().Kind != tkRef) Toggle(row);
        }
    }

    void Change(TQvPropertyEditor& editor) {
        const TTypeKind kind = editor.Prop.Type().Kind;
        if (kind == tkTexts || kind == tkBytes || kind == tkItems) return ChangeInDialog(editor);
        if (!EditLine().isReadOnly()) return ChangeByTyping(editor);
        if (editor.Attributes() & paValueList) return editor.SetValue(editor.GetValues().last());
        if (!(editor.Attributes() & paSubProperties)) ChangeInDialog(editor);
    }

    void ChangeByTyping(TQvPropertyEditor& editor) {
        const QString before = EditLine().text();
        const TTypeKind kind = editor.Prop.Type().Kind;
        QStringList texts = editor.GetValues();
        if (kind == tkInt || kind == tkFloat) texts << QString::number(before.toInt() + 1) << u"1"_s << u"0"_s;
        if (kind == tkText || kind == tkObject) texts << u"Text1"_s << u"0.000"_s << u"K.A.B"_s;
        texts.removeAll(before);
        for (const QString& text : std::as_const(texts)) {
            Type(text);
            PressKey(EditLine(), Qt::Key_Return);
            if (EditLine().text() != before) return;
        }
        // It may hang on another property, as the width of a label on its text: then the class itself keeps it.
        if (texts.isEmpty() && kind == tkRef) return;
        ASSERT_TRUE(kind != tkObject && kind != tkSet && !texts.isEmpty()) << before;
        const TValue direct = kind == tkText                    ? TValue(texts[0])
                              : kind == tkEnum || kind == tkRef ? TValue(TIdent{texts[0]})
                                                                : TValue(before.toInt() + 1);
        Guarded([&] { editor.Instance.Component()->Set(editor.Instance.Path(editor.GetName()), direct); });
        EXPECT_EQ(editor.GetValue(), before) << "The inspector could not change what Set can";
    }

    void ChangeInDialog(TQvPropertyEditor& editor) {
        if (!(editor.Attributes() & paDialog)) return;  // a row between the items of a collection
        if (OpensGridEditor(editor.Prop.Type())) return;
        const TNode before = StoreGiven(Frame());
        const QString type = QString::fromLatin1(editor.Prop.Type().Name);
        bool isKnown = true;
        InNextDialog([&](QDialog& dialog) {
            if (editor.Prop.Type().Kind == tkItems) {
                PushButton(dialog, u"Добавить элемент");
            } else if (editor.Prop.Type().Kind == tkBytes) {
                LoadPicture(dialog, PictureFile(type == u"TBitmap"      ? u"p.bmp"_s
                                                : type == u"TJPEGImage" ? u"p.jpg"_s
                                                                        : u"p.emf"_s));
            } else if (auto* memo = dialog.findChild<QPlainTextEdit*>()) {
                memo->setPlainText(u"один\nдва"_s);
            } else if (editor.Prop.Type().Kind == tkTexts) {
                AnswerFileDialog(PictureFile(u"Lib/p.emf"_s));
                PushButton(dialog, u"Изменить изображение");
            } else if (type == QLatin1StringView(TQvImageListItems::Info.Name)) {
                AnswerFileDialog(PictureFile(u"p.bmp"_s));
                PushButton(dialog, u"&Add...");
            } else {
                isKnown = false;  // an editor of its own, which has a test of its own
            }
            dialog.accept();
        });
        DoubleClick();
        QApplication::processEvents();
        EXPECT_TRUE(StoreGiven(Frame()) != before || editor.Prop.Store == psNever || !isKnown);
    }

    void ExpectToBeReadAsSaved() {
        ASSERT_TRUE(Work().SaveFrame(Window()));
        const auto read = TDesignFrame::Load(Path(u"A.dk"_s));
        EXPECT_EQ(From1251(WriteTextForm(StoreFile(read->Frame()))), From1251(Read(u"A.dk"_s)));
        EXPECT_EQ(std::exchange(Errors.Lines, {}), QStringList());
    }
};

TEST_F(EveryProperty, OfEveryClassIsChangedSavedAndReadAgain) {
    OpenWithLists();
    for (const TClassRow& row : ::Palette()) {
        if (!row.IsSelectable) continue;
        SCOPED_TRACE(row.Info->Name);
        Place(QString::fromLatin1(row.Info->Name), {20, 60});
        const TComponentPtr placed = Designer::Selected();
        ASSERT_EQ(&placed->Class(), row.Info);
        ChangeEveryRow();
        ExpectToBeReadAsSaved();
        DeleteComponent(*placed);
    }
    Inspect(u"F");
    ChangeEveryRow();
    ExpectToBeReadAsSaved();
}

TEST_F(EveryProperty, NoDialogChangesAnythingWhenItIsClosedWithOkUntouched) {
    OpenWithLists();
    QSet<const TType*> tried;
    for (const TClassRow& row : ::Palette()) {
        if (!row.IsSelectable) continue;
        Place(QString::fromLatin1(row.Info->Name), {20, 60});
        const TNode before = StoreFile(Frame());
        for (int i = 0; i < Surface().RowCount(); ++i) {
            const TType& type = Surface().EditorAt(i).Prop.Type();
            if (!(Surface().EditorAt(i).Attributes() & paDialog) || type.Kind == tkEnum || OpensGridEditor(type))
                continue;
            if (tried.contains(&type) && type.Kind != tkTexts) continue;
            tried << &type;
            QTimer::singleShot(0, [] {
                auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
                if (dialog) dialog->inherits("QFileDialog") ? dialog->reject() : dialog->accept();
            });
            Surface().SelectRow(i);
            DoubleClick();
            QApplication::processEvents();
            EXPECT_TRUE(StoreFile(Frame()) == before) << row.Info->Name << '.' << Surface().EditorAt(i).Prop.Name;
        }
        DeleteComponent(*Designer::Selected());
    }
    EXPECT_FALSE(Window().Document().IsModified());
    EXPECT_EQ(Told, QStringList());
}

}  // namespace
