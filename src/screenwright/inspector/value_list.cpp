#include "screenwright/inspector/value_list.h"

#include <QKeyEvent>
#include <QScreen>
#include <QScrollBar>
#include <QStyledItemDelegate>

namespace {

constexpr int mostShownValues = 6, measuredValues = 200, widestValueList = 420;

}  // namespace

class TQvPopupListBox::TLines : public QStyledItemDelegate {
public:
    explicit TLines(TQvPopupListBox& list) : QStyledItemDelegate(&list), list(list) {}

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return {1, list.lineHeight}; }
    void paint(QPainter* p, const QStyleOptionViewItem& o, const QModelIndex& line) const override {
        const bool isSelected = o.state & QStyle::State_Selected;
        p->save();
        p->fillRect(o.rect, isSelected ? o.palette.highlight() : o.palette.base());
        p->setPen(o.palette.color(isSelected ? QPalette::HighlightedText : QPalette::Text));
        if (list.editor) list.editor->ListDrawValue(line.data().toString(), *p, o.rect, isSelected);
        p->restore();
    }

private:
    const TQvPopupListBox& list;
};

TQvPopupListBox::TQvPopupListBox(QWidget* parent) : QListView(parent) {
    setWindowFlag(Qt::Popup);
    setAttribute(Qt::WA_WindowPropagation);
    setAttribute(Qt::WA_NoMouseReplay);  // the click on its button that closes it must not open it again
    setFrameStyle(Box | Plain);
    setUniformItemSizes(true);
    setEditTriggers(NoEditTriggers);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setItemDelegate(new TLines(*this));
    setModel(&values);
    connect(this, &QListView::clicked, this, &TQvPopupListBox::Choose);
}

void TQvPopupListBox::DropDown(const TEditorPtr& of, const QRect& cell) {
    QStringList texts = of->GetValues();
    if (of->Attributes() & paSortList) texts.sort(Qt::CaseInsensitive);
    editor = of;
    lineHeight = editor->ListMeasureHeight(cell.height());
    values.setStringList(texts);

    // Names of the plant are longer than the column is wide.
    int widest = 0;
    for (const QString& text : texts.mid(0, measuredValues))
        widest = std::max(widest, fontMetrics().horizontalAdvance(text));
    widest += 2 * lineHeight + verticalScrollBar()->sizeHint().width();
    const int lines = int(std::clamp<qsizetype>(texts.size(), 1, mostShownValues));
    QRect place(cell.left(), cell.bottom() + 1, std::max(cell.width(), std::min(widest, widestValueList)),
                lines * lineHeight + 2 * frameWidth());
    const QRect desk = parentWidget()->screen()->availableGeometry();
    if (place.bottom() > desk.bottom()) place.moveBottom(cell.top() - 1);
    if (place.right() > desk.right()) place.moveRight(desk.right());
    setGeometry(place);
    show();
    setFocus();
    const QModelIndex present = values.index(int(texts.indexOf(editor->GetVisualValue())));
    setCurrentIndex(present);
    scrollTo(present, PositionAtCenter);
}

void TQvPopupListBox::Choose(const QModelIndex& line) {
    const QString text = line.data().toString();
    hide();
    if (line.isValid()) OnChosen(text);
}

void TQvPopupListBox::keyPressEvent(QKeyEvent* e) {
    if (e->key() == Qt::Key_Escape)
        hide();
    else if (e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter)
        Choose(currentIndex());
    else
        QListView::keyPressEvent(e);
}

void TQvPopupListBox::hideEvent(QHideEvent* e) {
    QListView::hideEvent(e);
    editor = nullptr;
}
