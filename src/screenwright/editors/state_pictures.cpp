// The pictures by which a motor, a valve or their kin show their states. Each command changes the element at once.
#include <QAction>
#include <QBoxLayout>
#include <QLineEdit>
#include <QListWidget>
#include <QToolBar>

#include "base/disk_file.h"
#include "frames/elements/equipment/mnemo_elem.h"
#include "grid/dialogs/dialogs.h"
#include "screenwright/editors/dialog_parts.h"
#include "screenwright/editors/registration.h"
#include "widgets/icon.h"

namespace {

const QString statePictureKind = u"Файлы картинок (*.bmp)"_s;

class TBitMapEdit : public TEditorDialog {
public:
    explicit TBitMapEdit(TProtoMnemoElem& element)
        : TEditorDialog(u"Редактор изображений"_s, QSize(412, 350)), element(element), alive(&element) {
        auto* left = new QVBoxLayout;
        auto* row = new QHBoxLayout;
        left->addWidget(name);
        left->addWidget(list);
        row->addLayout(left, 1);
        row->addWidget(view, 1);
        Body->addWidget(bar);
        Body->addLayout(row, 1);
        bar->setIconSize({16, 16});
        name->setVisible(element.EditorOptions() & eoRename);
        list->setContextMenuPolicy(Qt::ActionsContextMenu);
        list->setFocus();
        AddCommands();

        connect(list, &QListWidget::currentRowChanged, this, [this] { ShowSelected(); });
        connect(name, &QLineEdit::textEdited, this, [this](const QString& text) { Rename(text); });
        ShowPictures(0);
    }
    ~TBitMapEdit() override { list->disconnect(this); }

private:
    void AddCommands() {
        const auto command = [this](quint16 option, const QString& caption, const QString& hint, const char* icon,
                                    const char* keys, std::function<void()> run) {
            QAction* action = AddAction(caption, NamedIcon(icon), std::move(run));
            action->setToolTip(hint.isEmpty() ? caption : hint);
            action->setShortcut(QKeySequence(QString::fromLatin1(keys)));
            action->setVisible(!option || element.EditorOptions() & option);
            bar->addAction(action);
            return action;
        };
        command(eoAdd, u"Добавить"_s, u"Добавить изображение"_s, "add", "Ctrl+Ins", [this] { Add(); });
        command(eoDelete, u"Удалить"_s, u"Удалить изобржение"_s, "remove", "Ctrl+Del", [this] { Delete(); });
        QAction* load = command(eoLoad, u"Загрузить из файла"_s, u"Загрузить изображение из файла"_s, "open", "Ctrl+L",
                                [this] { Load(); });
        QAction* save = command(eoSave, u"Сохранить в файл"_s, u"Сохранить изображение в файл"_s, "save", "Ctrl+S",
                                [this] { Save(); });
        QAction* down = command(eoDown, u"На позицию вниз"_s, {}, "move_down", "Ctrl+Down",
                                [this] { ExchangeWith(list->currentRow() + 1); });
        QAction* up = command(eoUp, u"На позицию вверх"_s, {}, "move_up", "Ctrl+Up",
                              [this] { ExchangeWith(list->currentRow() - 1); });
        QAction* last = command(eoToEnd, u"В конец списка"_s, {}, "move_last", "Ctrl+Shift+Down",
                                [this] { ExchangeWith(list->count() - 1); });
        QAction* first = command(eoToBeginning, u"В начало списка"_s, {}, "move_first", "Ctrl+Shift+Up",
                                 [this] { ExchangeWith(0); });
        QAction* restore = command(eoRestore, u"Восстановить по умолчанию"_s, {}, "undo", "Ctrl+Shift+R",
                                   [this] { Change([this] { element.RestoreDefaults(); }, list->currentRow()); });
        command(0, u"Закрыть"_s, {}, "close_page", "Alt+X", [this] { accept(); });
        list->addActions({load, save, up, down, first, last, restore});
    }

    bool HasSelection() const { return alive && list->currentRow() >= 0; }

    void ShowPictures(int selected) {
        list->clear();
        for (int i = 0; alive && i < element.PictureCount(); ++i) list->addItem(element.PictureName(i));
        list->setCurrentRow(std::min(std::max(selected, 0), list->count() - 1));
        ShowSelected();
    }
    void ShowSelected() {
        view->Show(HasSelection() ? element.GetPicture(list->currentRow(), devicePixelRatioF()) : QPixmap());
        name->setText(list->currentItem() ? list->currentItem()->text() : QString());
    }
    void Change(const std::function<void()>& change, int selected) {
        if (alive) element.Edit(change);
        ShowPictures(selected);
    }

    void Add() {
        Change([this] { element.AddPicture(Format(u"Изображение %d", list->count() + 1)); }, list->count());
    }
    void Delete() {
        if (HasSelection()) Change([this] { element.DeletePicture(list->currentRow()); }, 0);
    }
    void ExchangeWith(int other) {
        if (HasSelection() && other >= 0 && other < list->count())
            Change([&] { element.ExchangePictures(list->currentRow(), other); }, other);
    }
    void Rename(const QString& text) {
        if (!HasSelection()) return;
        element.RenamePicture(list->currentRow(), text);
        list->currentItem()->setText(text);
    }
    void Load() {
        const QString file = HasSelection() ? AskToOpen(this, {}, {}, {statePictureKind}).Name : QString();
        if (!file.isEmpty())
            Change([&] { element.LoadPicture(list->currentRow(), ReadWholeFile(file)); }, list->currentRow());
    }
    void Save() {
        const QString file = HasSelection() ? AskToSave(this, {}, {}, {statePictureKind}).Name : QString();
        if (file.isEmpty() || !alive) return;
        WriteWholeFile(file, element.PictureFile(list->currentRow()));
        element.DefultPictures = false;
    }

    TProtoMnemoElem& element;
    const TComponentPtr alive;
    QToolBar* const bar = new QToolBar;
    QLineEdit* const name = new QLineEdit;
    QListWidget* const list = new QListWidget;
    TPictureView* const view = new TPictureView({103, 114}, clBtnFace);
};

}  // namespace

void InstallStatePictureEditor() {
    TProtoMnemoElem::EditPictures = [](TProtoMnemoElem& element) { TBitMapEdit(element).exec(); };
}
