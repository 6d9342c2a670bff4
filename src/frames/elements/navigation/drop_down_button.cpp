#include "frames/elements/navigation/drop_down_button.h"

#include <QListWidget>
#include <QScreen>
#include <QStyledItemDelegate>
#include <QVBoxLayout>

#include "base/datetime.h"
#include "base/pattern.h"
#include "frames/kernel/text_line.h"
#include "frames/kernel/window_elem.h"

TSubCompForm::TSubCompForm(TProtoFormButton& owner, QWidget* parent) : QFrame(parent, Qt::Popup), owner(owner) {
    setFrameStyle(Box | Plain);
    setPalette(ClassicPalette());
}

void TSubCompForm::showEvent(QShowEvent* e) {
    QFrame::showEvent(e);
    owner.FormShown();
}
void TSubCompForm::hideEvent(QHideEvent* e) {
    QFrame::hideEvent(e);
    hidden.start();
}

void TProtoFormButton::MouseDown(const TMouse& m) {
    TSpeedButton::MouseDown(m);
    if (m.Button == Qt::LeftButton) DropDown();
}

void TProtoFormButton::DropDown() {
    TWindowElem* window = WindowParent();
    if (!window || !window->Widget()) return;
    int width = form ? form->width() : Width;
    if (!form) {
        form = new TSubCompForm(*this, window->Widget());
        if (!AppearenceAttributes.Has(faaWidthAsWidth)) width = form->width();
        FormCreated();
    }
    const int x = AppearSide == acLeft ? 0 : Width - width;
    QPoint at = window->Widget()->mapToGlobal(PlaceIn(*window) + QPoint(x, Height));
    const QRect screen = window->Widget()->screen()->geometry();
    if (at.y() + FormHeight > screen.bottom() + 1) at.ry() -= Height + FormHeight;
    if (at.x() < screen.left()) at.rx() += width;
    form->setGeometry({at, QSize(width, FormHeight)});
    // A click on the button first closes the open form; that same click must not open it again.
    if (!form->isVisible() && !form->IsJustHidden()) form->show();
}

namespace {

class TQueueLines : public QStyledItemDelegate {
    using QStyledItemDelegate::QStyledItemDelegate;
    void paint(QPainter* p, const QStyleOptionViewItem& o, const QModelIndex& i) const override {
        const bool isChosen = o.state & QStyle::State_Selected;
        p->fillRect(o.rect, isChosen ? o.palette.highlight() : o.palette.base());
        p->setFont(o.font);
        p->setPen(isChosen ? o.palette.highlightedText().color() : o.palette.text().color());
        DrawTextInRect(*p, i.data().toString(), o.rect, taRightJustify, vrtCenter);
    }
};

}  // namespace

void TQUEButton::FormCreated() {
    list = new QListWidget(Form());
    list->setFrameStyle(QFrame::NoFrame);
    list->setItemDelegate(new TQueueLines(list));
    list->setFont(ListFont.Q());
    QPalette colors = list->palette();
    colors.setColor(QPalette::Text, ListFont.Color);
    list->setPalette(colors);
    auto* room = new QVBoxLayout(Form());
    room->setContentsMargins(1, 1, 1, 1);
    room->addWidget(list);
}

void TQUEButton::FormShown() {
    list->clear();
    for (int i = 0; i < 11; ++i) list->addItem(FormatDateTime(u"dd.mm.yyyy hh:nn:ss", Now()));
}

const TClassInfo TProtoFormButton::Info =
    Published<TProtoFormButton>("TProtoFormButton", TSpeedButton::Info,
                                {
                                    P<&TProtoFormButton::AppearenceAttributes>("AppearenceAttributes"),
                                    P<&TProtoFormButton::FormHeight>("FormHeight").Pixels(),
                                    P<&TProtoFormButton::AppearSide>("AppearSide"),
                                });

const TClassInfo TQUEButton::Info =
    Published<TQUEButton>("TQUEButton", TProtoFormButton::Info, {P<&TQUEButton::ListFont>("ListFont")});
