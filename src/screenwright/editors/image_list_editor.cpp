// The images of an image list. The dialog works on copies; the list is touched only by Apply and OK.
#include <algorithm>

#include <QBoxLayout>
#include <QButtonGroup>
#include <QComboBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QShortcut>

#include "base/ask.h"
#include "base/disk_file.h"
#include "frames/elements/cells/image_cells.h"
#include "frames/kernel/stored_image.h"
#include "frames/pictures/image_list.h"
#include "grid/dialogs/dialogs.h"
#include "screenwright/editors/dialog_parts.h"
#include "screenwright/editors/image_info.h"
#include "screenwright/editors/registration.h"
#include "screenwright/editors/value_editors.h"

namespace {

constexpr QSize thumbnailSize(24, 24);
constexpr int largestListImage = 2048;

class TImageListEditor : public TEditorDialog {
public:
    explicit TImageListEditor(TImageList& list)
        : TEditorDialog(Format(u"Редактирование %s%s%s", list.Root().Name, u".", list.Name), QSize(560, 360)),
          source(list),
          imageSize(list.Width, list.Height) {
        Body->addWidget(SelectedImageBox());
        Body->addWidget(ImagesBox(), 1);
        AddOkCancel(u"OK"_s, u"Cancel"_s);
        apply = AddButton(*Buttons, u"A&pply"_s, [this] { Apply(); });
        AddButton(*Buttons, u"&Help"_s, {})->setEnabled(false);
        for (int i = 0; i < list.Count(); ++i) infos.push_back({list.Image(i).toImage()});
        ShowImages(0);
        apply->setEnabled(false);
    }
    ~TImageListEditor() override {
        for (QObject* child : findChildren<QObject*>()) child->disconnect(this);
    }

    void Apply() {
        if (!apply->isEnabled()) return;
        std::vector<QImage> images;
        for (const TImageInfo& info : infos) images.push_back(info.Fitted(imageSize));
        source.Set(u"Bitmap", TImageList::Pack(images));
        apply->setEnabled(false);
    }

private:
    QWidget* SelectedImageBox() {
        auto* box = new QGroupBox(u" &Selected Image "_s);
        colors->addRow(u"&Transparent Color:"_s, transparent);
        colors->addRow(u"&Fill Color:"_s, fill);
        for (QComboBox* combo : {transparent, fill}) {
            combo->setEditable(true);
            combo->setInsertPolicy(QComboBox::NoInsert);
            combo->setCompleter(nullptr);  // a name is taken as soon as it is whole, and clGray begins clGrayText
            combo->addItems(TTypeOf<TColor>::Type().Names);
        }
        auto* choices = new QVBoxLayout(options);
        for (int mode = ifCrop; const QString& caption : {u"Cr&op"_s, u"St&retch"_s, u"C&enter"_s}) {
            modes->addButton(new QRadioButton(caption), mode);
            choices->addWidget(modes->button(mode++));
        }
        auto* row = new QHBoxLayout(box);
        row->addWidget(mainImage);
        row->addLayout(colors, 1);
        row->addWidget(options);

        connect(modes, &QButtonGroup::idClicked, this,
                [this](int mode) { ChangeSelected([&](TImageInfo& info) { info.Mode = TImageFit(mode); }); });
        connect(transparent, &QComboBox::activated, this, [this] { TakeTransparentColor(); });
        connect(transparent->lineEdit(), &QLineEdit::textEdited, this, [this](const QString& text) {
            if (transparent->findText(text, Qt::MatchFixedString) >= 0) TakeTransparentColor();
        });
        connect(transparent->lineEdit(), &QLineEdit::editingFinished, this, [this] { TakeTransparentColor(); });
        return box;
    }
    QWidget* ImagesBox() {
        auto* box = new QGroupBox(u" &Images "_s);
        view->setViewMode(QListView::IconMode);
        view->setMovement(QListView::Static);
        view->setResizeMode(QListView::Adjust);
        view->setIconSize(thumbnailSize);
        view->setGridSize({44, 52});
        view->setSelectionMode(QListView::ExtendedSelection);
        auto* commands = new QHBoxLayout;
        add = AddButton(*commands, u"&Add..."_s, [this] { AddFiles(); });
        AddButton(*commands, u"&Replace..."_s, {})->setEnabled(false);
        remove = AddButton(*commands, u"&Delete"_s, [this] { Delete(Selected()); });
        clear = AddButton(*commands, u"&Clear"_s, [this] { view->selectAll(), Delete(Selected()); });
        exportTo = AddButton(*commands, u"E&xport..."_s, [this] { Export(); });
        auto* column = new QVBoxLayout(box);
        column->addWidget(view);
        column->addLayout(commands);
        connect(view, &QListWidget::itemSelectionChanged, this, [this] { ShowDetails(); });
        connect(new QShortcut(Qt::Key_Delete, view, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated,
                remove, &QPushButton::click);
        return box;
    }

    std::vector<size_t> Selected() const {
        std::vector<size_t> selected;
        for (int i = 0; i < view->count(); ++i)
            if (view->item(i)->isSelected()) selected.push_back(size_t(i));
        return selected;
    }
    QIcon Thumbnail(size_t i) const { return QPixmap::fromImage(infos[i].Fitted(imageSize)); }

    void ShowImages(int current) {
        {
            const QSignalBlocker quiet(view);
            view->clear();
            for (size_t i = 0; i < infos.size(); ++i)
                view->addItem(new QListWidgetItem(Thumbnail(i), QString::number(i)));
            view->setCurrentRow(std::min(current, view->count() - 1));
        }
        infos.empty() ? add->setFocus() : view->setFocus();
        ShowDetails();
    }
    void ShowDetails() {
        const std::vector<size_t> selected = Selected();
        const TImageInfo info = selected.empty() ? TImageInfo() : infos[selected[0]];
        mainImage->Show(selected.empty() ? QPixmap() : QPixmap::fromImage(info.Fitted(imageSize)));
        modes->button(info.Mode)->setChecked(true);
        shownColor = TTypeOf<TColor>::Put(info.TransparentColor).Show();
        transparent->setEditText(shownColor);
        fill->setEditText(TTypeOf<TColor>::Put(info.FillColor).Show());
        const bool isSmaller = info.Picture.size().expandedTo(imageSize) != info.Picture.size();
        for (const auto& [combo, isOn] : {std::pair(transparent, info.IsAdded), {fill, info.IsAdded && isSmaller}}) {
            combo->setEnabled(isOn);
            colors->labelForField(combo)->setEnabled(isOn);
        }
        options->setEnabled(info.IsAdded);
        remove->setEnabled(!selected.empty());
        for (QPushButton* button : {clear, exportTo}) button->setEnabled(!infos.empty());
    }

    void ChangeSelected(const std::function<void(TImageInfo&)>& change) {
        for (const size_t i : Selected()) {
            if (!infos[i].IsAdded) continue;
            change(infos[i]);
            view->item(int(i))->setIcon(Thumbnail(i));
            apply->setEnabled(true);
        }
        ShowDetails();
    }
    // A text that is no colour gives way to the colour as it was.
    void TakeTransparentColor() {
        const QString text = transparent->currentText().trimmed();
        bool isColor = false;
        TColor color = text.startsWith(u'$') ? text.sliced(1).toInt(&isColor, 16) : text.toInt(&isColor);
        for (const TNumberName& n : TColor::Names)
            if (SameText(QString::fromLatin1(n.Name), text)) color = n.Number, isColor = true;
        if (!isColor || text == shownColor) return ShowDetails();
        ChangeSelected([&](TImageInfo& info) { info.TransparentColor = color; });
    }

    void AddFiles() {
        const QString kinds = u"All (*.bmp *.ico);;Bitmaps (*.bmp);;Icons (*.ico)"_s;
        for (const QString& file : QFileDialog::getOpenFileNames(this, u"Add Images"_s, {}, kinds)) {
            const QImage picture = ReadListPicture(file);
            std::vector<QImage> tiles = SplitIntoTiles(picture, imageSize);
            const QString question = Format(u"Рисунок %s больше изображений списка.\nРазделить его на части (%d)?",
                                            QFileInfo(file).fileName(), tiles.size());
            if (tiles.size() == 1 || Ask(akInfo, question, anYes | anNo) != anYes) tiles = {picture};
            const int first = int(infos.size()), most = TImageList::MostImages(imageSize.height());
            if (first + std::ssize(tiles) > most)
                throw ERangeError(Format(u"В список входит не больше %d рисунков", most));
            for (const QImage& tile : tiles) infos.push_back(TImageInfo::Added(tile, imageSize));
            apply->setEnabled(true);
            ShowImages(first);
        }
    }
    void Delete(const std::vector<size_t>& which) {
        if (which.empty()) return;
        for (auto i = which.rbegin(); i != which.rend(); ++i) infos.erase(infos.begin() + qsizetype(*i));
        apply->setEnabled(true);
        ShowImages(int(which[0]));
    }
    void Export() {
        if (Selected().empty()) view->selectAll();
        std::vector<QImage> images;
        for (const size_t i : Selected()) images.push_back(infos[i].Fitted(imageSize));
        const QString file = AskToSave(this, u"Export Images"_s, {}, {u"Bitmaps (*.bmp)"_s}).Name;
        if (!file.isEmpty()) WriteWholeFile(file, BitmapFile(ExportStrip(images)));
    }

    const TInstance source;
    const QSize imageSize;
    std::vector<TImageInfo> infos;
    QString shownColor;

    QListWidget* const view = new QListWidget;
    TPictureView* const mainImage = new TPictureView({90, 90}, clBtnFace);
    QFormLayout* const colors = new QFormLayout;
    QComboBox *const transparent = new QComboBox, *const fill = new QComboBox;
    QGroupBox* const options = new QGroupBox(u" Options "_s);
    QButtonGroup* const modes = new QButtonGroup(this);
    QPushButton *add = nullptr, *remove = nullptr, *clear = nullptr, *exportTo = nullptr, *apply = nullptr;
};

class TImageListItemsProperty : public TClassProperty {
public:
    using TClassProperty::TClassProperty;

    int GetAttributes() const override { return paReadOnly | paDialog; }
    void Edit() override {
        TImageList& list = Instance.Object<TQvImageListItems>(GetName()).Owner;
        if (std::min(list.Width, list.Height) < 1 || std::max(list.Width, list.Height) > largestListImage)
            throw ERangeError(Format(u"Width и Height списка должны лежать в пределах от 1 до %d", largestListImage));
        TImageListEditor dialog(list);
        if (dialog.Run()) dialog.Apply();
    }
};

// A number in the first image list that the object refers to, or else the component of which it is a part.
class TOldImageIndexEditor : public TIntegerProperty {
public:
    using TIntegerProperty::TIntegerProperty;

    int GetAttributes() const override { return paValueList; }
    QStringList GetValues() const override {
        QStringList numbers;
        const TImageList* list = GetImageList();
        for (int i = 0; list && i < list->Count(); ++i) numbers << QString::number(i);
        return numbers;
    }
    int ListMeasureHeight(int usual) const override {
        const TImageList* list = GetImageList();
        return list ? std::clamp(list->Height, usual - 4, largestListImage) + 4 : usual;
    }

private:
    const TImageList* GetImageList() const {
        TComponent& component = *Instance.Component();
        for (const TInstance& referrer : {Instance, TInstance(component)})
            for (const TEditorPtr& row : CreatePropertyEditors(referrer, 0)) {
                if (row->Prop.Type().Kind != tkRef) continue;
                if (const auto* list = As<TImageList>(component.Root().Find(row->GetValue()))) return list;
            }
        return nullptr;
    }
};

}  // namespace

void RegisterImageListEditor() {
    RegisterPropertyEditor<TQvImageListItems, TImageListItemsProperty>(&TQvImageList::Info, "ImageListItems");
    for (const TClassInfo* owner : {&TComponent::Info, &TArrowCellParams::Info, &TImageCollItem::Info})
        RegisterPropertyEditor<qint32, TOldImageIndexEditor>(owner, "ImageIndex");
}
