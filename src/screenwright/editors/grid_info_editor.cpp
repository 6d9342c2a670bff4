#include "screenwright/editors/grid_info_editor.h"

#include <algorithm>

#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QSplitter>
#include <QToolBar>
#include <QWindow>

#include "base/ask.h"
#include "screenwright/editors/grid_picture.h"
#include "screenwright/editors/registration.h"
#include "screenwright/editors/repository_list.h"
#include "screenwright/editors/value_editors.h"
#include "widgets/icon.h"
#include "widgets/memo.h"
#include "widgets/placement.h"

namespace {

constexpr int leastGridLines = 2;  // the heading and one more

QPoint PlaceOfCell(const TGridInfo& cell) {
    return {cell.Col, cell.Row};
}

class TGridInfoItemsProp : public TClassProperty {
public:
    using TClassProperty::TClassProperty;

    int GetAttributes() const override { return TClassProperty::GetAttributes() | paDialog; }
    void Edit() override { TFormGridInfoEditor::ShowFor(Instance.Object<TGridInfoItems>(GetName()).Owner); }
};

}  // namespace

void RegisterGridInfoEditor() {
    RegisterPropertyEditor<TGridInfoItems, TGridInfoItemsProp>();
    RegisterPropertyEditor(TTypeOf<TCustomDesignInfo>::Type(), nullptr, nullptr, nullptr);
}

// ── The window ──────────────────────────────────────────────────────────────────────────────────────────────────────

void TFormGridInfoEditor::ShowFor(TCustomGridInfos& infos) {
    TFormGridInfoEditor* editor = nullptr;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* open = dynamic_cast<TFormGridInfoEditor*>(window); open && open->infos == &infos) editor = open;
    if (!editor) editor = new TFormGridInfoEditor(infos);
    editor->LayOut();
    ShowWithoutKeyboard(*editor);
    editor->activateWindow();
}

TFormGridInfoEditor::TFormGridInfoEditor(TCustomGridInfos& edited)
    : infos(&edited),
      classes(GridInfoClasses(*edited.DefaultCell.BaseClass)),
      picture(new TGridPicture(edited)),
      storageList(new TRepositoryList(edited)),
      classList(new QListWidget),
      comment(new TMemo(edited.EditorDesignInfo.AComment)),
      splitter(new QSplitter),
      status(new QLabel) {
    setAttribute(Qt::WA_DeleteOnClose);
    picture->setObjectName(u"GridImage"_s);
    splitter->addWidget(picture);
    splitter->addWidget(BuildPanel());
    splitter->setStretchFactor(1, 1);
    splitter->setChildrenCollapsible(false);
    status->setObjectName(u"StatusBar"_s);
    status->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    status->setWordWrap(true);
    status->setIndent(2);
    status->setFixedHeight(2 * fontMetrics().lineSpacing() + 4);  // or a long text would shift the lists
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(BuildActions());
    column->addWidget(splitter, 1);
    column->addWidget(status);

    connect(splitter, &QSplitter::splitterMoved, this, [this] { KeepDesignInfo(u"AGridWidth", picture->width()); });
    ListenToPicture();
    Place();
    infos->AttachControl(*this);
}

TFormGridInfoEditor::~TFormGridInfoEditor() {
    if (infos) infos->DetachControl(*this);
}

QToolBar* TFormGridInfoEditor::BuildActions() {
    const auto add = [this](const char* icon, QStringView caption, const std::function<void()>& run) {
        return picture->addAction(NamedIcon(icon), caption.toString(), this, [this, run] {
            if (infos) Guarded(run);
        });
    };
    const auto separate = [this] { picture->addAction(QString())->setSeparator(true); };
    add("designer/col_remove", u"Удалить последнюю колонку", [this] { Grow(-1, 0); });
    add("designer/col_add", u"Добавить колонку", [this] { Grow(1, 0); });
    add("designer/row_remove", u"Удалить последнюю строку", [this] { Grow(0, -1); });
    add("designer/row_add", u"Добавить строку", [this] { Grow(0, 1); });
    separate();
    moveActions = {
        add("designer/move_left", u"Передвинуть колонку влево", [this] { MoveCurrentLine(Qt::Horizontal, -1); }),
        add("designer/move_right", u"Передвинуть колонку вправо", [this] { MoveCurrentLine(Qt::Horizontal, 1); }),
        add("move_down", u"Передвинуть строку вниз", [this] { MoveCurrentLine(Qt::Vertical, 1); }),
        add("move_up", u"Передвинуть строку вверх", [this] { MoveCurrentLine(Qt::Vertical, -1); }),
    };
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    bar->addActions(picture->actions());
    separate();
    add("remove", u"Удалить текущую колонку", [this] { DeleteCurrentLine(Qt::Horizontal); })->setVisible(false);
    add("remove", u"Удалить текущую строку", [this] { DeleteCurrentLine(Qt::Vertical); })->setVisible(false);
    picture->setContextMenuPolicy(Qt::ActionsContextMenu);
    return bar;
}

QWidget* TFormGridInfoEditor::BuildPanel() {
    auto* classLabel = new QLabel(u"Класс ячейки"_s);
    classLabel->installEventFilter(this);
    classList->setObjectName(u"LBClasses"_s);
    for (const TClassRow& row : classes) classList->addItem(row.Caption);
    storageList->setObjectName(u"LBStorage"_s);
    storageList->OnApply = [this](const TStorageItem& item) { Stamp(item); };
    connect(classList, &QListWidget::doubleClicked, this,
            [this](const QModelIndex& line) { Guarded([&] { ChooseClass(line.row()); }); });
    connect(comment, &QPlainTextEdit::textChanged, this,
            [this] { KeepDesignInfo(u"AComment", comment->toPlainText().replace(u'\n', u"\r\n"_s)); });

    auto* panel = new QWidget;
    auto* column = new QVBoxLayout(panel);
    column->setContentsMargins(2, 0, 4, 0);
    column->addWidget(new QLabel(u"Комментарий"_s));
    column->addWidget(comment, 1);
    column->addWidget(classLabel);
    column->addWidget(classList, 1);
    column->addWidget(new QLabel(u"Репозиторий"_s));
    column->addWidget(storageList, 2);
    return panel;
}

void TFormGridInfoEditor::ListenToPicture() {
    picture->OnSelect = [this](QPoint cell) { SelectCell(cell); };
    picture->OnSelectLine = [this](Qt::Orientation along, int line) { Designer::Select(LineInfo(along, line)); };
    picture->OnMove = [this](Qt::Orientation along, int from, int to) { MoveLine(along, from, to); };
    picture->OnSize = [this](Qt::Orientation along, int line, int size) {
        Designer::CommitTyping();
        if (TGridInfo* info = LineInfo(along, line))
            TInstance(*info).Set(along == Qt::Horizontal ? u"Width" : u"Height", size);
    };
    picture->OnSwap = [this](QPoint from, QPoint to) {
        if (!infos || !infos->SwapCells(from.y(), from.x(), to.y(), to.x())) return;
        Designer::Modified(*infos);
        SelectCell(to);
    };
    picture->OnDoubleClick = [this](QPoint cell) {
        SelectCell(cell);
        if (current) storageList->Store(*current);
    };
}

// The editor is of no use without the inspector, from which it is opened, so it steps aside for that.
void TFormGridInfoEditor::Place() {
    const TCustomDesignInfo& kept = infos->EditorDesignInfo;
    const QRect stored(kept.ALeft, kept.ATop, kept.AWidth, kept.AHeight);
    const QWindow* opener = QGuiApplication::focusWindow();
    const QMargins border = opener ? opener->frameMargins() : QMargins();  // its own is not known before it is shown
    const QRect taken = opener ? opener->frameGeometry() : QRect();
    resize(stored.size().grownBy(border));
    move(stored.intersects(taken) ? taken.topRight() + QPoint(1, 0) : stored.topLeft());
    MoveOntoScreen(*this);
    resize(size().shrunkBy(border));
    splitter->setSizes({kept.AGridWidth, std::max(width() - kept.AGridWidth - splitter->handleWidth(), 1)});
    stand.Placed(stored);
}

void TFormGridInfoEditor::KeepDesignInfo(QStringView name, const TValue& v) {
    if (infos) Guarded([&] { TInstance(*infos).Set(u"EditorDesignInfo."_s + name.toString(), v); });
}

void TFormGridInfoEditor::KeepPlace(const QRect& bounds) {
    KeepDesignInfo(u"ALeft", bounds.left());
    KeepDesignInfo(u"ATop", bounds.top());
    KeepDesignInfo(u"AWidth", bounds.width());
    KeepDesignInfo(u"AHeight", bounds.height());
}

bool TFormGridInfoEditor::eventFilter(QObject*, QEvent* e) {
    return e->type() == QEvent::MouseButtonDblClick && close();
}

void TFormGridInfoEditor::closeEvent(QCloseEvent*) {
    if (infos) Designer::Select(nullptr);
    if (infos) std::exchange(infos, nullptr)->DetachControl(*this);
    current = nullptr;
}

void TFormGridInfoEditor::GridInfosGone() {
    infos = nullptr;
    close();
}

// A cell may also be chosen in the inspector's box, or pasted.
void TFormGridInfoEditor::ComponentSelected(TComponent* c) {
    const auto* cell = As<TCustomCellInfo>(c);
    if (cell && cell != Current() && cell->GridInfos() == infos) SelectCell(PlaceOfCell(*cell));
}

void TFormGridInfoEditor::ComponentDeleted(TComponent& c) {
    if (!IsWithin(infos, c)) return;
    infos->DetachControl(*this);
    GridInfosGone();
}

// ── Showing the grid ────────────────────────────────────────────────────────────────────────────────────────────────

TGridInfo* TFormGridInfoEditor::LineInfo(Qt::Orientation along, int line) const {
    if (!infos) return nullptr;
    if (along == Qt::Horizontal) return infos->GetColInfo(line);
    return infos->GetRowInfo(line);
}

void TFormGridInfoEditor::GridChanged(TGridChange change, int, int) {
    change == gcLayout ? LayOut() : picture->viewport()->update();
}

void TFormGridInfoEditor::LayOut() {
    if (std::min(infos->ColCount(), infos->RowCount()) < leastGridLines) {
        const TGridUpdate update(*infos);
        infos->SetColCount(std::max(infos->ColCount(), leastGridLines));
        infos->SetRowCount(std::max(infos->RowCount(), leastGridLines));
        Designer::Inserted(*infos);
    }
    picture->LayOut();
    if (!current || !picture->Selection().contains(PlaceOfCell(*Current())))
        picture->SetSelection(current ? QRect(PlaceOfCell(*Current()), QSize(1, 1)) : QRect());
    ShowState();
}

void TFormGridInfoEditor::ShowState() {
    if (infos) setWindowTitle(infos->Name);
    status->setText(StatusText());
    storageList->setEnabled(bool(current));
    for (QAction* action : std::as_const(moveActions)) action->setEnabled(bool(current));
}

QString TFormGridInfoEditor::StatusText() const {
    if (!infos) return u"Ничего не редактируется"_s;
    QString cellText = u"не выбрана"_s;
    if (const TCustomCellInfo* cell = Current()) {
        QString kind = QString::fromLatin1(cell->Class().Name);
        if (const QString shown = GridInfoDisplayName(cell->Class()); !shown.isEmpty()) kind += u'[' + shown + u']';
        cellText = Format(u" %s : %s(колонка: %d, строка: %d)", cell->Name, kind, cell->Col, cell->Row);
    }
    const QString head = Format(u"%s : %s", infos->Name, QString::fromLatin1(infos->Class().Name));
    return Format(u"%s  колонок-%d,строк-%d,ячейка %s", head, infos->ColCount(), infos->RowCount(), cellText);
}

void TFormGridInfoEditor::SelectCell(QPoint cell) {
    Designer::CommitTyping();
    current = infos ? infos->GetCellInfo(cell.y(), cell.x()) : nullptr;
    if (!current) return;
    picture->SetSelection({cell, cell});
    const auto listed = std::ranges::find(classes, &current->Class(), &TClassRow::Info);
    classList->setCurrentRow(listed == classes.end() ? -1 : int(listed - classes.begin()));
    Designer::Select(current.Get());
    ShowState();
}

// ── Changing it ─────────────────────────────────────────────────────────────────────────────────────────────────────

// For a change that makes or frees descriptions: the inspector lists them anew, and lets go of one that is gone.
void TFormGridInfoEditor::Rebuild(const std::function<void()>& change) {
    Designer::CommitTyping();
    {
        const TGridUpdate update(*infos);
        change();
    }
    if (!Designer::Selected()) Designer::Select(nullptr);
    Designer::Inserted(*infos);
    Designer::Modified(*infos);
}

void TFormGridInfoEditor::Grow(int cols, int rows) {
    Rebuild([&] {
        infos->SetColCount(std::max(infos->ColCount() + cols, leastGridLines));
        infos->SetRowCount(std::max(infos->RowCount() + rows, leastGridLines));
    });
}

void TFormGridInfoEditor::MoveLine(Qt::Orientation along, int from, int to) {
    if (!LineInfo(along, from) || !LineInfo(along, to)) return;
    along == Qt::Horizontal ? infos->MoveCol(from, to) : infos->MoveRow(from, to);
    Designer::Modified(*infos);
}

void TFormGridInfoEditor::MoveCurrentLine(Qt::Orientation along, int by) {
    if (!current) return;
    const int line = along == Qt::Horizontal ? Current()->Col : Current()->Row;
    MoveLine(along, line, line + by);
    picture->ScrollIntoView(PlaceOfCell(*Current()));
    SelectCell(PlaceOfCell(*Current()));
}

void TFormGridInfoEditor::DeleteCurrentLine(Qt::Orientation along) {
    if (!current) return;
    const QPoint cell = PlaceOfCell(*Current());
    Designer::Select(nullptr);
    Rebuild([&] { along == Qt::Horizontal ? infos->DeleteCol(cell.x()) : infos->DeleteRow(cell.y()); });
}

void TFormGridInfoEditor::ChooseClass(int line) {
    if (!current) return;
    const QPoint cell = PlaceOfCell(*Current());
    Rebuild([&] { infos->SetCellInfoClass(cell.y(), cell.x(), *classes.at(size_t(line)).Info); });
    SelectCell(cell);
}

void TFormGridInfoEditor::Stamp(const TStorageItem& item) {
    if (!current) return;
    const QRect cells = picture->Selection();
    Rebuild([&] {
        for (int row = cells.top(); row <= cells.bottom(); ++row)
            for (int col = cells.left(); col <= cells.right(); ++col) infos->StampCell(row, col, item);
    });
    SelectCell(cells.topLeft());
}
