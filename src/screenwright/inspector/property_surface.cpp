#include "screenwright/inspector/property_surface.h"

#include <algorithm>

#include <QKeyEvent>
#include <QLineEdit>
#include <QScrollBar>
#include <QToolButton>

#include "base/ask.h"
#include "frames/kernel/look.h"
#include "screenwright/inspector/value_list.h"

namespace {

constexpr int levelIndent = 16, expanderSize = 9, rowButtonWidth = 16;
constexpr int dividerReach = 3, narrowestColumn = 15;
constexpr QRgb valueColor = qRgb(0, 0, 132);

// The next of the listed values, as a double click steps through them.
QString NextListedValue(const TQvPropertyEditor& editor) {
    const QStringList values = editor.GetValues();
    const QString present = editor.GetVisualValue();
    for (qsizetype i = 0; i < values.size(); ++i)
        if (SameText(values[i], present)) return values[(i + 1) % values.size()];
    return values.isEmpty() ? present : QString();
}

}  // namespace

TPropertySurface::TPropertySurface()
    : edit(new QLineEdit(viewport())),
      editButton(new QToolButton(viewport())),
      comboButton(new QToolButton(viewport())),
      popup(new TQvPopupListBox(this)) {
    setPalette(ClassicPalette());
    setFont(TFont().Q());
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    verticalScrollBar()->setSingleStep(RowHeight);
    viewport()->setBackgroundRole(QPalette::Button);
    viewport()->setMouseTracking(true);

    edit->setObjectName(u"Edt"_s);
    edit->setFrame(false);
    edit->installEventFilter(this);
    editButton->setObjectName(u"EditBtn"_s);
    editButton->setText(u"…"_s);
    comboButton->setObjectName(u"ComboBtn"_s);
    comboButton->setArrowType(Qt::DownArrow);
    for (QToolButton* button : {editButton, comboButton}) {
        button->setFocusPolicy(Qt::NoFocus);
        button->setCursor(Qt::ArrowCursor);
    }

    connect(edit, &QLineEdit::textEdited, this, &TPropertySurface::TextEdited);
    connect(editButton, &QToolButton::clicked, this, &TPropertySurface::DoubleClick);
    connect(comboButton, &QToolButton::pressed, this, &TPropertySurface::DropList);
    popup->OnChosen = [this](const QString& text) { Change([&](TQvPropertyEditor& e) { e.SetValue(text); }, true); };
    LayOut();
}

// ── The rows ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TPropertySurface::ShowEditors(TQvPropEditorList top) {
    editors = std::move(top);
    RefreshValues();
}

void TPropertySurface::AddLines(const TQvPropEditorList& editors, std::vector<TLine>& to) {
    for (const TEditorPtr& e : editors) {
        if (!e->Instance.Exists()) continue;
        to.push_back({e, e->GetDisplayName(), e->GetValue(), e->Attributes()});
        AddLines(e->SubEditors(), to);
    }
}

void TPropertySurface::RefreshValues() {
    std::vector<TLine> present;
    AddLines(editors, present);
    std::swap(lines, present);
    const bool areSameRows = std::ranges::equal(lines, present, {}, &TLine::Editor, &TLine::Editor);
    for (int row = 0; areSameRows && row < RowCount(); ++row)
        if (lines[size_t(row)] != present[size_t(row)]) viewport()->update(RowRect(row));

    if (const int row = SelectedRow(); row < 0) {
        current = nullptr;
        popup->hide();
    } else if (!IsTyped() && lines[size_t(row)].Value != shown) {
        PutText(lines[size_t(row)].Value);
    }
    if (areSameRows) return;
    LayOut();
    viewport()->update();
}

int TPropertySurface::SelectedRow() const {
    const auto line = std::ranges::find(lines, current, &TLine::Editor);
    return line == lines.end() ? -1 : int(line - lines.begin());
}

void TPropertySurface::SelectRow(int row) {
    if (row < 0 || row >= RowCount()) return;
    const TEditorPtr chosen = lines[size_t(row)].Editor;
    CommitTyping();  // rows may come and go by it
    popup->hide();
    current = chosen;
    if (SelectedRow() < 0) return RefreshValues();

    const bool isReadOnly = chosen->Attributes() & paReadOnly;
    QPalette colors = palette();
    if (isReadOnly) colors.setBrush(QPalette::Base, colors.button());
    edit->setPalette(colors);
    edit->setReadOnly(isReadOnly);
    PutText(chosen->GetVisualValue());

    const QRect r = RowRect(SelectedRow());
    const int below = std::max(r.bottom() + 2 - viewport()->height(), 0);
    verticalScrollBar()->setValue(verticalScrollBar()->value() + (r.top() < 0 ? r.top() : below));
    LayOut();
    edit->setFocus();
    if (!isReadOnly) edit->setSelection(int(shown.size()), -int(shown.size()));
    viewport()->update();
}

// ── Where things stand ──────────────────────────────────────────────────────────────────────────────────────────────

int TPropertySurface::Split() const {
    return split ? std::min(split, viewport()->width() - narrowestColumn) : viewport()->width() / 2;
}

bool TPropertySurface::IsOnDivider(int x) const {
    return !lines.empty() && std::abs(x - Split()) < dividerReach;
}

QRect TPropertySurface::RowRect(int row) const {
    return {0, row * RowHeight + 1 - verticalScrollBar()->value(), viewport()->width(), RowHeight};
}

QRect TPropertySurface::ValueRect(int row) const {
    return RowRect(row).adjusted(Split() + 2, 0, 0, -1);
}

QRect TPropertySurface::ExpanderRect(int row) const {
    return {EditorAt(row).Level * levelIndent + 2, RowRect(row).top() + 3, expanderSize, expanderSize};
}

void TPropertySurface::LayOut() {
    verticalScrollBar()->setRange(0, std::max(RowCount() * RowHeight + 2 - viewport()->height(), 0));
    verticalScrollBar()->setPageStep(viewport()->height());
    const int row = SelectedRow();
    const int attributes = row < 0 ? 0 : lines[size_t(row)].Attributes;
    if (row < 0 && edit->hasFocus()) setFocus();  // or the box of components would get it, and the next arrow key
    edit->setVisible(row >= 0);
    comboButton->setVisible(attributes & paValueList);
    editButton->setVisible((attributes & (paValueList | paDialog)) == paDialog);

    const QRect cell = ValueRect(row);
    const int buttonWidth = attributes & (paValueList | paDialog) ? rowButtonWidth : 0;
    edit->setGeometry(cell.adjusted(0, 0, -buttonWidth, 0));
    for (QToolButton* button : {editButton, comboButton})
        button->setGeometry(cell.adjusted(cell.width() - rowButtonWidth, 0, 0, 0));
}

void TPropertySurface::resizeEvent(QResizeEvent*) {
    LayOut();
}

void TPropertySurface::scrollContentsBy(int, int) {
    LayOut();
    viewport()->update();
}

// ── Painting ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TPropertySurface::paintEvent(QPaintEvent* e) {
    QPainter p(viewport());
    const int selected = SelectedRow();
    for (int row = 0; row < RowCount(); ++row) {
        const QRect r = RowRect(row);
        if (!r.intersects(e->rect())) continue;
        PaintRow(p, row);
        p.setPen(row + 1 == selected ? clBlack : row == selected ? clWhite : clGray);
        p.drawLine(r.bottomLeft(), r.bottomRight());
        p.fillRect(Split(), r.top() - 1, 1, r.height() + 1, clGray.Q());
        p.fillRect(Split() + 1, r.top() - 1, 1, r.height() + 1, clWhite.Q());
    }
}

void TPropertySurface::PaintRow(QPainter& p, int row) const {
    const TLine& line = lines[size_t(row)];
    QRect name = RowRect(row).adjusted((line.Editor->Level + 1) * levelIndent + 1, 0, 0, -1);
    name.setRight(Split() - 1);
    p.setPen(Qt::black);
    if (name.isValid()) p.drawText(name, Qt::AlignVCenter | Qt::TextSingleLine, line.Name);
    if (const QRect box = ExpanderRect(row); line.Attributes & paSubProperties && box.right() < Split()) {
        p.fillRect(box, Qt::black);
        p.fillRect(box.adjusted(1, 1, -1, -1), Qt::white);
        p.drawLine(box.left() + 2, box.center().y(), box.right() - 2, box.center().y());
        if (!line.Editor->IsExpanded()) p.drawLine(box.center().x(), box.top() + 2, box.center().x(), box.bottom() - 2);
    }
    p.save();
    p.setClipRect(ValueRect(row));
    p.setPen(QColor(valueColor));
    line.Editor->ListDrawValue(line.Value, p, ValueRect(row), true);
    p.restore();
}

// ── Changing a value ────────────────────────────────────────────────────────────────────────────────────────────────

bool TPropertySurface::IsTyped() const {
    return current && edit->text() != shown;
}

void TPropertySurface::PutText(const QString& text) {
    edit->setText(text);
    edit->setCursorPosition(0);
    edit->setToolTip(text.toHtmlEscaped() == text ? text : QString());  // Qt would take it for a page
    shown = beforeTyping = edit->text();
}

// The old text stands in the edit line before anything is tried: a box or a dialog takes the keyboard away, which
// would commit the typed one a second time.
void TPropertySurface::Change(const std::function<void(TQvPropertyEditor&)>& change, bool tellsRefusal) {
    const TEditorPtr editor = current;
    if (!editor || !editor->Instance.Exists()) return;
    PutText(editor->GetValue());
    if (tellsRefusal) {
        Guarded([&] { change(*editor); });
    } else {
        try {
            change(*editor);
        } catch (const EError&) {  // the row shows the old value again, and that says enough
        }
    }
    RefreshValues();
}

void TPropertySurface::Commit(bool tellsRefusal) {
    if (IsTyped()) Change([text = edit->text()](TQvPropertyEditor& e) { e.SetValue(text); }, tellsRefusal);
    beforeTyping = shown;
}

void TPropertySurface::CommitTyping() {
    Commit(false);
}

void TPropertySurface::TextEdited() {
    const TEditorPtr editor = current;
    if (!editor || !(editor->Attributes() & paAutoUpdate)) return;
    try {
        editor->SetValue(edit->text());
        if (editor->GetVisualValue() == edit->text()) shown = edit->text();
    } catch (const EError&) {  // half a text need not suit; Enter tells why the whole one doesn't
    }
}

void TPropertySurface::TakeBack() {
    const bool isSet = beforeTyping != shown;
    Change([&, text = beforeTyping](TQvPropertyEditor& e) { isSet ? e.SetValue(text) : void(); }, false);
}

// False when the row has no use for it.
bool TPropertySurface::DoubleClick() {
    const int attributes = current ? current->Attributes() : 0;
    if (!(attributes & paDialog) && (attributes & (paValueList | paReadOnly)) != paValueList) return false;
    CommitTyping();
    Change([&](TQvPropertyEditor& e) { attributes& paDialog ? e.Edit() : e.SetValue(NextListedValue(e)); }, true);
    return true;
}

void TPropertySurface::DropList() {
    comboButton->setDown(false);  // the list takes the mouse, and the button would wait for its release
    CommitTyping();
    if (!current) return;
    const QRect cell = RowRect(SelectedRow()).adjusted(Split() + 1, 0, 0, 0);
    Guarded([&] { popup->DropDown(current, {viewport()->mapToGlobal(cell.topLeft()), cell.size()}); });
}

// ── Mouse and keys ──────────────────────────────────────────────────────────────────────────────────────────────────

bool TPropertySurface::event(QEvent* e) {
    if (e->type() == QEvent::WindowDeactivate) CommitTyping();
    return QAbstractScrollArea::event(e);
}

bool TPropertySurface::eventFilter(QObject* object, QEvent* e) {
    if (object == edit && e->type() == QEvent::MouseButtonDblClick && DoubleClick()) return true;
    return QAbstractScrollArea::eventFilter(object, e);
}

// The edit line passes on the keys that it has no use for.
void TPropertySurface::keyPressEvent(QKeyEvent* e) {
    switch (e->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter: Commit(true); return edit->selectAll();
        case Qt::Key_Escape: return TakeBack();
        case Qt::Key_Up:
        case Qt::Key_Down: CommitTyping(); return SelectRow(SelectedRow() + (e->key() == Qt::Key_Up ? -1 : 1));
        default: QAbstractScrollArea::keyPressEvent(e);
    }
}

void TPropertySurface::mousePressEvent(QMouseEvent* e) {
    if (e->buttons() != e->button()) return;
    isDraggingSplit = IsOnDivider(e->pos().x());
    const int row = (e->pos().y() + verticalScrollBar()->value() - 1) / RowHeight;
    if (isDraggingSplit || row >= RowCount()) return;
    const bool isOnExpander = ExpanderRect(row).adjusted(-2, -2, 2, 2).contains(e->pos());
    SelectRow(row);
    if (!isOnExpander || !current) return;
    current->SetExpanded(!current->IsExpanded());
    RefreshValues();
}

void TPropertySurface::mouseMoveEvent(QMouseEvent* e) {
    const int x = e->pos().x();
    viewport()->setCursor(isDraggingSplit || IsOnDivider(x) ? Qt::SplitHCursor : Qt::ArrowCursor);
    if (!isDraggingSplit || x < narrowestColumn || x > viewport()->width() - narrowestColumn) return;
    split = x;
    LayOut();
    viewport()->update();
}

void TPropertySurface::mouseReleaseEvent(QMouseEvent*) {
    isDraggingSplit = false;
}
