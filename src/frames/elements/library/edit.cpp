#include "frames/elements/library/edit.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPointer>
#include <QStyleOptionFrame>
#include <QToolTip>

#include "base/pattern.h"
#include "frames/kernel/keyboard.h"
#include "frames/kernel/order.h"
#include "widgets/screen_locale.h"

class TEditLine : public QLineEdit {
public:
    TEditLine(TEdit& owner, QWidget* parent) : QLineEdit(parent), owner(owner) {
        connect(this, &QLineEdit::textEdited, this, [&owner](const QString& text) {
            owner.Text = text;
            owner.TextEdited();
        });
    }

    // Selects the whole text, so that the next key replaces it and never adds a digit to a value of the plant.
    void Offer(bool isClick = false) {
        isClicked = isClick;
        if (owner.AutoSelect && hasFocus() && !isModified()) selectAll();
    }

protected:
    void keyPressEvent(QKeyEvent* e) override {
        if (e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter) return Enter();
        if (e->key() == Qt::Key_Escape) return ReleaseKeyboard(*this);  // and so what has been typed is dropped
        const QString typed = e->text();
        if (typed.isEmpty() || isReadOnly() || e->key() == Qt::Key_Delete) return QLineEdit::keyPressEvent(e);
        const QChar c = owner.KeyPress(typed[0]);
        if (c.isNull()) return;
        if (c == typed[0]) return QLineEdit::keyPressEvent(e);
        QKeyEvent other(e->type(), e->key(), e->modifiers(), QString(c));
        QLineEdit::keyPressEvent(&other);
    }
    void focusInEvent(QFocusEvent* e) override {
        QLineEdit::focusInEvent(e);
        if (!owner.AutoSelect) deselect();
        Offer();
    }
    void focusOutEvent(QFocusEvent* e) override {
        QLineEdit::focusOutEvent(e);
        if (!isModified()) deselect();  // selected text would promise the keyboard
        // After another window or a menu the operator goes on typing. Leaving the field ends the entry.
        if (e->reason() == Qt::ActiveWindowFocusReason || e->reason() == Qt::PopupFocusReason) return;
        setModified(false);
        Guarded([this] { owner.TypingLeft(); });
    }
    // The first click selects the text, a second one sets the caret into it.
    void mousePressEvent(QMouseEvent* e) override {
        isOffering = !isClicked;
        QLineEdit::mousePressEvent(e);
    }
    // A word would be the digits before or behind the decimal sign, and what is typed would join the others.
    void mouseDoubleClickEvent(QMouseEvent*) override { selectAll(); }
    void mouseReleaseEvent(QMouseEvent* e) override {
        QLineEdit::mouseReleaseEvent(e);
        if (isOffering && !hasSelectedText()) Offer(true);
        isOffering = false;
    }

private:
    // Of a number that does not fit only the last digits would be seen, or the first.
    bool HidesDigits() const {
        constexpr int margins = 4, caret = 1;
        const bool isTouched = isModified() || (hasFocus() && selectedText() != text());
        return !isTouched && fontMetrics().horizontalAdvance(text()) + caret > Room().width() - margins &&
               ParseFloat(text(), ScreenLocale);
    }
    QRect Room() const {
        QStyleOptionFrame o;
        initStyleOption(&o);
        return style()->subElementRect(QStyle::SE_LineEditContents, &o, this);
    }
    bool event(QEvent* e) override {
        if (e->type() != QEvent::ToolTip || !HidesDigits()) return QLineEdit::event(e);
        QToolTip::showText(static_cast<QHelpEvent*>(e)->globalPos(), text(), this);
        return true;
    }
    void paintEvent(QPaintEvent* e) override {
        if (!HidesDigits()) return QLineEdit::paintEvent(e);
        QStyleOptionFrame o;
        initStyleOption(&o);
        QPainter p(this);
        style()->drawPrimitive(QStyle::PE_PanelLineEdit, &o, &p, this);
        if (hasFocus()) p.fillRect(Room(), palette().highlight());
        p.setPen(palette().color(hasFocus() ? QPalette::HighlightedText : QPalette::Text));
        p.drawText(Room(), Qt::AlignCenter, u"###"_s);
    }
    // A refused entry stays to be seen and corrected. It is selected too: more digits would make another number of it.
    void Enter() {
        const QPointer<QWidget> alive(this);
        Operate([this] { owner.EnterPressed(); });
        if (alive && isModified() && owner.AutoSelect) selectAll();
    }

    TEdit& owner;
    bool isOffering = false, isClicked = false;
};

TEdit::TEdit() {
    Width = 121, Height = 21;
    ParentColor = false;
    Color = clWindow;
    TabStop = true;
}

void TEdit::SetText(const QString& text) {
    if (text == Text) return;
    Text = text;
    Changed();
}

bool TEdit::IsBeingTyped() const {
    return Widget() && Widget()->window()->focusWidget() == Widget() &&
           static_cast<const QLineEdit*>(Widget())->isModified();
}

void TEdit::EndTyping() {
    if (!Widget()) return;
    auto* line = static_cast<TEditLine*>(Widget());
    line->setModified(false);
    line->Offer();
}

void TEdit::LetGoWhenLeft() {
    constexpr quint32 forGood = 300;
    const bool isHere = !IsBeingTyped() || Widget()->window()->isActiveWindow() || QApplication::activeModalWidget();
    if (isHere)
        left.Reset();
    else if (!left.Running())
        left.Start();
    else if (left.Elapsed() > forGood)
        ReleaseKeyboard(*Widget());
}

QWidget* TEdit::MakeWidget(QWidget* parent) {
    return new TEditLine(*this, parent);
}

void TEdit::ShowState() {
    TWindowElem::ShowState();
    auto* line = static_cast<TEditLine*>(Widget());
    line->setFrame(BorderStyle != bsNone);
    line->setReadOnly(ReadOnly || IsBlank());
    line->setPlaceholderText(IsUnknown() ? NoValueText : QString());
    // Setting the same length again would drop the selection, and the next key would add to what it should replace.
    if (const int length = MaxLength > 0 ? MaxLength : 32767; line->maxLength() != length) line->setMaxLength(length);
    if (const QString shown = IsBlank() ? QString() : Text; line->text() != shown) {
        line->setText(shown);
        line->Offer();
    }
}

const TClassInfo TEdit::Info = Published<TEdit>("TEdit", TWindowElem::Info,
                                                {
                                                    P<&TEdit::AutoSelect>("AutoSelect"),
                                                    P<&TEdit::BorderStyle>("BorderStyle"),
                                                    P<&TEdit::MaxLength>("MaxLength"),
                                                    P<&TEdit::ReadOnly>("ReadOnly"),
                                                    P<&TEdit::Text>("Text"),
                                                });
