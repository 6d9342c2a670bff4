#include "grid/view/cell_editor.h"

#include <QKeyEvent>
#include <QListWidget>
#include <QToolButton>

#include "widgets/look.h"

namespace {

// Drops below the editor; Enter or a click chooses, Esc leaves it.
class TPickList final : public QListWidget {
public:
    TPickList(QWidget* editor, const QStringList& texts, const QString& current) : QListWidget(editor) {
        setWindowFlags(Qt::Popup);
        setAttribute(Qt::WA_DeleteOnClose);
        setFont(editor->font());
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setUniformItemSizes(true);
        addItems(texts);
        for (int i = 0; i < count(); ++i)
            if (SameText(texts[i], current)) setCurrentRow(i);
        const int rows = std::min<int>(int(texts.size()), 14);
        const int width = std::max(editor->width(), sizeHintForColumn(0) + 2 * frameWidth() + 24);
        setGeometry(QRect(editor->mapToGlobal(QPoint(0, editor->height())),
                          QSize(width, rows * sizeHintForRow(0) + 2 * frameWidth())));
    }

protected:
    void keyPressEvent(QKeyEvent* e) override {
        if (e->key() == Qt::Key_Enter || e->key() == Qt::Key_Return)
            emit itemClicked(currentItem());
        else if (e->key() == Qt::Key_Escape)
            close();
        else
            QListWidget::keyPressEvent(e);
    }
};

}  // namespace

TCellEditor::TCellEditor(QWidget* parent, TInplaceEditStyle style, const QStringList& picklist)
    : QLineEdit(parent), Style(style), picklist(picklist) {
    setFrame(false);
    setTextMargins(CellMargin - 2, 0, 0, 0);
    if (style == esSimple) return;
    button = new QToolButton(this);
    button->setFocusPolicy(Qt::NoFocus);
    button->setCursor(Qt::ArrowCursor);
    if (style == esEllipsis)
        button->setText(u"…"_s);
    else
        button->setArrowType(Qt::DownArrow);
    connect(button, &QToolButton::clicked, this, &TCellEditor::Open);
}

void TCellEditor::resizeEvent(QResizeEvent* e) {
    QLineEdit::resizeEvent(e);
    if (!button) return;
    button->setGeometry(width() - height(), 0, height(), height());
    setTextMargins(CellMargin - 2, 0, height(), 0);
}

void TCellEditor::keyPressEvent(QKeyEvent* e) {
    const bool down = e->key() == Qt::Key_Down;
    if (button && ((down && (e->modifiers() & Qt::AltModifier)) || e->key() == Qt::Key_F4)) return Open();
    if (down || e->key() == Qt::Key_Up) {
        if (down && Style == esPickList)
            DropList();
        else
            emit Leave(down ? 1 : -1);
        return;
    }
    QLineEdit::keyPressEvent(e);
}

void TCellEditor::Open() {
    if (Style == esEllipsis) emit ButtonPressed();
    if (Style == esPickList) DropList();
}

void TCellEditor::DropList() {
    if (picklist.isEmpty()) return;
    auto* list = new TPickList(this, picklist, text());
    connect(list, &QListWidget::itemClicked, this, [this, list](QListWidgetItem* item) {
        const QString text = item ? item->text() : QString();
        list->close();
        if (item) Choose(text);
    });
    list->show();
    list->setFocus();
}

void TCellEditor::Choose(const QString& text) {
    setText(text);
    setModified(true);
    emit Chosen();
}
