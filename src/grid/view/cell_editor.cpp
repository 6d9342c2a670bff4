#include "grid/view/cell_editor.h"

#include <QApplication>
#include <QKeyEvent>
#include <QListWidget>
#include <QRegularExpression>
#include <QToolButton>

#include "base/csv.h"
#include "widgets/look.h"

namespace {

// Drops below the editor; Enter or a click chooses, Esc leaves it.
class TPickList final : public QListWidget {
public:
    TPickList(TCellEditor* editor, const QStringList& texts, const QString& current) : QListWidget(editor) {
        setWindowFlags(Qt::Popup);
        setAttribute(Qt::WA_DeleteOnClose);
        setFont(editor->font());
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setUniformItemSizes(true);
        addItems(texts);
        for (int i = 0; i < count(); ++i)
            if (SameText(texts[i], current)) setCurrentRow(i);
        const int rows = std::clamp(editor->DropDownRows, 1, int(texts.size()));
        const int needed = sizeHintForColumn(0) + 2 * frameWidth() + 24;
        const int width = std::max(editor->width(), editor->DropDownWidth > 0 ? editor->DropDownWidth : needed);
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

std::optional<TCellEditor::TEnd> EndOfKey(const QKeyEvent& e) {
    switch (e.key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter: return TCellEditor::eeStore;
        case Qt::Key_Escape: return TCellEditor::eeCancel;
        case Qt::Key_Tab: return TCellEditor::eeNextCell;
        case Qt::Key_Backtab: return TCellEditor::eePreviousCell;
        default: return {};
    }
}

}  // namespace

TCellEditor::TCellEditor(QWidget* parent, TInplaceEditStyle style, const QStringList& picklist)
    : QLineEdit(parent), Style(style), picklist(picklist) {
    setFrame(false);
    setTextMargins(CellMargin - 2, 0, 0, 0);
    connect(this, &QLineEdit::textEdited, this, &TCellEditor::KeepOneLine);
    connect(this, &QLineEdit::textChanged, this, [this] { previous = text(); });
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

// The keys that end the edit are taken before the window's shortcuts and its tab order get them.
bool TCellEditor::event(QEvent* e) {
    const bool isKey = e->type() == QEvent::KeyPress || e->type() == QEvent::ShortcutOverride;
    const auto end = isKey ? EndOfKey(*static_cast<QKeyEvent*>(e)) : std::nullopt;
    if (!end) return QLineEdit::event(e);
    e->accept();
    if (e->type() == QEvent::KeyPress) emit Ended(*end);
    return true;
}

// Only a move inside the window ends the edit. When another window or a menu takes the keyboard, the number may be half
// typed.
void TCellEditor::focusOutEvent(QFocusEvent* e) {
    QLineEdit::focusOutEvent(e);
    const QWidget* next = QApplication::focusWidget();
    if (!isEnabled())
        emit Ended(eeCancel);
    else if (next && next != this && next->window() == window() && e->reason() != Qt::MenuBarFocusReason)
        emit Ended(eeLeave);
}

// A spreadsheet copies a cell with its line end, and a block with tabs. Of what was just put in before the caret, by
// whichever way, the first line stays.
void TCellEditor::KeepOneLine() {
    static const QRegularExpression lineEnd(u"[\r\n]"_s);
    const QString now = text();
    const auto caret = now.begin() + std::min<qsizetype>(cursorPosition(), now.size());
    const auto start = std::mismatch(now.begin(), caret, previous.cbegin(), previous.cend()).first;
    const QString added(start, caret - start), line = ControlCharsToSpaces(added.left(added.indexOf(lineEnd)));
    if (line == added) return;
    const QString head = now.left(start - now.begin()) + line;
    setText(head + now.mid(caret - now.begin()));
    setCursorPosition(int(head.size()));
    setModified(true);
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
            emit Ended(down ? eeRowDown : eeRowUp);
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
