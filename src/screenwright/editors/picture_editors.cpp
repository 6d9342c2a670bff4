// Pictures that a frame holds: the one of a property, and those of a picture list, which elements refer to by name.
#include <QBoxLayout>
#include <QGroupBox>
#include <QListWidget>
#include <QPushButton>

#include "base/disk_file.h"
#include "base/folders.h"
#include "frames/kernel/look.h"
#include "frames/kernel/names.h"
#include "frames/kernel/stored_image.h"
#include "frames/pictures/picture_list.h"
#include "grid/dialogs/dialogs.h"
#include "screenwright/editors/dialog_parts.h"
#include "screenwright/editors/registration.h"
#include "screenwright/editors/value_editors.h"

namespace {

// What the picture dialog must know of a class of pictures.
struct TGraphicKind {
    QString Filter;
    QByteArray Nothing;                                             // the stored form of no picture
    TValue (*FromFile)(const QByteArray& file);                     // throws for a file of another class
    QByteArray (*Show)(const TValue& picture, TPictureView& view);  // gives its file; empty when there is none
};

EValue WrongGraphic() {
    return EValue(u"Формат рисунка не подходит для этого свойства"_s);
}

template <class T>
TGraphicKind ImageKind(const QString& filter) {
    const auto fromFile = [](const QByteArray& file) {
        if (!file.startsWith(std::same_as<T, TBitmap> ? "BM" : "\xFF\xD8")) throw WrongGraphic();
        T image;
        image.ReadFile(file);
        return TTypeOf<T>::Put(image);
    };
    const auto show = [](const TValue& picture, TPictureView& view) {
        T image;
        if (!picture.IsNull()) image.Read(picture.Bytes());
        view.Show(image.Image);
        return image.File();
    };
    return {filter, {}, fromFile, show};
}

TGraphicKind MetafileKind() {
    const auto fromFile = [](const QByteArray& file) {
        const TMetaFileEx drawing = TMetaFileEx::FromFile(file);
        if (drawing.IsEmpty()) throw WrongGraphic();
        return TValue(drawing.Stored());
    };
    const auto show = [](const TValue& picture, TPictureView& view) {
        const TMetaFileEx drawing = picture.IsNull() ? TMetaFileEx() : TMetaFileEx::FromStored(picture.Bytes());
        view.Show(&drawing);
        return drawing.File();
    };
    // An .mfx is a plain metafile too: only what a frame stores is packed.
    return {u"Metafiles (*.emf *.wmf *.mfx)"_s, TMetaFileEx().Stored(), fromFile, show};
}

class TPictureEditorDlg : public TEditorDialog {
public:
    TPictureEditorDlg(TGraphicKind kind, const TValue& picture)
        : TEditorDialog(u"Редактор изображений"_s, QSize(400, 330)), kind(std::move(kind)) {
        view->EmptyText = u"Нет изображения"_s;
        auto* box = new QGroupBox;
        auto* row = new QHBoxLayout(box);
        auto* commands = new QVBoxLayout;
        row->addWidget(view, 1);
        row->addLayout(commands);
        Body->addWidget(box);
        AddButton(*commands, u"&Загрузить..."_s, [this] { Load(); });
        save = AddButton(*commands, u"&Сохранить..."_s, [this] { Save(); });
        clear = AddButton(*commands, u"&Очистить..."_s, [this] { Take({}); });
        commands->addStretch();
        AddOkCancel();
        Take(picture);
    }

    TValue Picture;

private:
    void Take(const TValue& picture) {
        file = kind.Show(picture, *view);
        Picture = picture;
        for (QPushButton* button : {save, clear}) button->setEnabled(!file.isEmpty());
    }
    void Load() {
        const QString name = AskToOpen(this, u"Загрузить картинку"_s, ResolvePath(u"Lib"), {kind.Filter}).Name;
        if (!name.isEmpty()) Take(kind.FromFile(ReadWholeFile(name)));
    }
    void Save() {
        const QString name = AskToSave(this, u"Сохранить картинку"_s, {}, {FilterOfFile()}).Name;
        if (!name.isEmpty()) WriteWholeFile(name, file);
    }
    QString FilterOfFile() const {
        if (file.startsWith("BM")) return u"Bitmaps (*.bmp)"_s;
        if (file.startsWith("\xFF\xD8")) return u"JPEG (*.jpg)"_s;
        return file.startsWith("\xD7\xCD\xC6\x9A") ? u"Metafiles (*.wmf *.mfx)"_s
                                                   : u"Enhanced Metafiles (*.emf *.mfx)"_s;
    }

    const TGraphicKind kind;
    QByteArray file;
    TPictureView* const view = new TPictureView({235, 235}, Qt::white);
    QPushButton *save = nullptr, *clear = nullptr;
};

class TGraphicProperty : public TClassProperty {
public:
    using TClassProperty::TClassProperty;

    int GetAttributes() const override { return paDialog; }
    QString GetValue() const override { return Value().IsNull() ? u"[None]"_s : Format(u"(%s)", TypeName()); }
    void SetValue(const QString& text) override {
        if (text.isEmpty() && !Value().IsNull()) Set(Kind().Nothing);
    }
    void Edit() override {
        TPictureEditorDlg dialog(Kind(), Value());
        if (dialog.Run()) dialog.Picture.IsNull() ? SetValue({}) : Set(dialog.Picture);
    }

private:
    TGraphicKind Kind() const {
        if (&Prop.Type() == &TTypeOf<TBitmap>::Type()) return ImageKind<TBitmap>(u"Bitmaps (*.bmp)"_s);
        if (&Prop.Type() == &TTypeOf<TJPEGImage>::Type()) return ImageKind<TJPEGImage>(u"JPEG (*.jpg *.jpeg)"_s);
        return MetafileKind();
    }
};

// The name of a picture in one of the lists that the element refers to.
class TPicImageNameEditor : public TStringProperty {
public:
    using TStringProperty::TStringProperty;

    int GetAttributes() const override { return paValueList; }
    QStringList GetValues() const override {
        QStringList names;
        const auto offer = [&](const QString& name) {
            if (!name.trimmed().isEmpty() && !names.contains(name, Qt::CaseInsensitive)) names << name;
        };
        for (const TProp* p : Instance.Class().Props()) {
            const TValue v = p->Type().Kind == tkRef ? Instance.Get(QString::fromLatin1(p->Name)) : TValue();
            const auto* list = v.IsNull() ? nullptr : As<TEMFPictureList>(Instance.Component()->Root().Find(v.Ident()));
            for (int i = 0; list && i < list->Count(); ++i) offer(list->Item(i).PicName);
        }
        offer(GetValue());
        return names;
    }
};

QRect pictureRefPlace(10, 10, 200, 500);

// "List.Picture"
class TPicRefProperty : public TClassProperty {
public:
    using TClassProperty::TClassProperty;

    int GetAttributes() const override { return paValueList | paDialog; }
    QString GetValue() const override {
        const TValue list = Inner().Get(u"Component");
        const QString name = Inner().Get(u"PictureName").Text();
        return list.IsNull() || name.trimmed().isEmpty() ? QString() : list.Ident() + u'.' + name;
    }
    QStringList GetValues() const override {
        QStringList texts;
        for (const TEntry& entry : Entries()) texts << entry.Text();
        return texts;
    }
    void SetValue(const QString& text) override {
        if (text.trimmed().isEmpty()) return Point({}, {});
        for (const TEntry& entry : Entries())
            if (SameText(entry.Text(), text)) return Point(entry.List, entry.Item.PicName);
        throw EValue(Format(u"%s - неверное значение свойства.", text));
    }
    void Edit() override {
        TEditorDialog dialog(u"Выбор рисунка"_s, pictureRefPlace);
        auto* view = new TPictureView({165, 165}, clBtnFace);
        auto* list = new QListWidget;
        view->Stretches = true;
        dialog.Body->addWidget(view);
        dialog.Body->addWidget(list, 1);
        dialog.AddOkCancel();
        list->setFocus();
        const std::vector<TEntry> entries = Entries();
        const QStringList texts = GetValues();
        list->addItems(QStringList{u"< Пустая ссылка >"_s} + texts);
        QObject::connect(list, &QListWidget::currentRowChanged, view,
                         [&](int row) { view->Show(row > 0 ? &entries[size_t(row - 1)].Item.Picture : nullptr); });
        QObject::connect(list, &QListWidget::itemDoubleClicked, &dialog, &QDialog::accept);
        const int before = int(texts.indexOf(GetValue())) + 1;
        list->setCurrentRow(before);
        if (dialog.Run() && list->currentRow() != before) SetValue(texts.value(list->currentRow() - 1));
        list->disconnect(view);
    }

private:
    struct TEntry {
        QString List;
        TPicItem Item;
        QString Text() const { return List + u'.' + Item.PicName; }
    };

    std::vector<TEntry> Entries() const {
        std::vector<TEntry> entries;
        Instance.Component()->Root().ForEach([&](TComponent& c) {
            const auto* list = As<TEMFPictureList>(&c);
            for (int i = 0; list && i < list->Count(); ++i)
                if (!list->Item(i).PicName.trimmed().isEmpty()) entries.push_back({c.Name, list->Item(i)});
        });
        return entries;
    }
    void Point(const QString& list, const QString& picture) const {
        Inner().Set(u"Component", TIdent{list.isEmpty() ? u"nil"_s : list});
        Inner().Set(u"PictureName", picture);
    }
};

}  // namespace

void RegisterPictureEditors() {
    RegisterPropertyEditor<TBitmap, TGraphicProperty>();
    RegisterPropertyEditor<TJPEGImage, TGraphicProperty>();
    RegisterPropertyEditor<TMetaFileEx, TGraphicProperty>();
    RegisterPropertyEditor<TPicImageName, TPicImageNameEditor>(&TComponent::Info);
    RegisterPropertyEditor<TPicRef, TPicRefProperty>(&TComponent::Info);
}
