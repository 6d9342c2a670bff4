// Which file of the folder Lib an element shows in each of its states.
#include <QBoxLayout>
#include <QFileInfo>
#include <QLabel>
#include <QListWidget>
#include <QShortcut>

#include "base/ask.h"
#include "base/folders.h"
#include "frames/elements/pictures/metafile_obj.h"
#include "grid/dialogs/dialogs.h"
#include "screenwright/editors/dialog_parts.h"
#include "screenwright/editors/registration.h"
#include "screenwright/editors/value_editors.h"

namespace {

class TForm_MetafileListEditor : public TEditorDialog {
public:
    TForm_MetafileListEditor(const QStringList& names, QStringList meanings)
        : TEditorDialog(u"Перечень изоражений"_s, QSize(520, 340)), meanings(std::move(meanings)) {
        view->Stretches = true;
        view->EmptyText = u"Нет в папке Lib"_s;
        meaning->setWordWrap(true);
        meaning->setForegroundRole(QPalette::Link);
        auto* row = new QHBoxLayout;
        auto* side = new QVBoxLayout;
        row->addWidget(list, 1);
        row->addLayout(side, 1);
        Body->addLayout(row);
        side->addWidget(view, 1);
        side->addWidget(meaning);
        AddButton(*side, u"Изменить изображение"_s, [this] { ChooseFile(); });
        AddOkCancel();

        const auto choose = [this] { Guarded([this] { ChooseFile(); }); };
        connect(list, &QListWidget::currentRowChanged, this, [this] { ShowEntry(); });
        connect(list, &QListWidget::itemDoubleClicked, this, choose);
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter})
            connect(new QShortcut(key, list, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, this,
                    choose);
        list->addItems(names);
        list->setCurrentRow(0);
        list->setFocus();
    }
    ~TForm_MetafileListEditor() override { list->disconnect(this); }

    QStringList Names() const {
        QStringList names;
        for (int i = 0; i < list->count(); ++i) names << list->item(i)->text();
        return names;
    }

private:
    void ShowEntry() {
        view->Show(list->currentItem() ? ImageStorage.GetImage(list->currentItem()->text()).get() : nullptr);
        meaning->setText(meanings.value(list->currentRow()));
    }
    void ChooseFile() {
        const QString file =
            AskToOpen(this, u"Выбор изображения"_s, ResolvePath(u"Lib"), {u"Enhanced Metafiles (*.emf)"_s}).Name;
        if (file.isEmpty() || !list->currentItem()) return;
        list->currentItem()->setText(QFileInfo(file).fileName());
        ShowEntry();
    }

    const QStringList meanings;
    QListWidget* const list = new QListWidget;
    TPictureView* const view = new TPictureView({160, 160}, clBtnFace);
    QLabel* const meaning = new QLabel;
};

template <class TElement>
class TQvMetafileStringsProp : public TTextsProperty {
public:
    using TTextsProperty::TTextsProperty;

    void Edit() override {
        const QStringList names = Value().Texts();
        if (names.isEmpty()) return;
        QStringList meanings;
        for (int i = 0; i < names.size(); ++i) meanings << As<TElement>(Instance.Component())->StateInfo(i);
        TForm_MetafileListEditor dialog(names, meanings);
        if (dialog.Run()) SetTexts(dialog.Names());
    }
};

}  // namespace

void RegisterMetafileListEditor() {
    RegisterPropertyEditor<QStringList, TQvMetafileStringsProp<TMetaFileObj>>(&TMetaFileObj::Info, "ImageNames");
    RegisterPropertyEditor<QStringList, TQvMetafileStringsProp<TGraphicMetaFileObj>>(&TGraphicMetaFileObj::Info,
                                                                                     "ImageNames");
}
