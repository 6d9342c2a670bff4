#include "frames/elements/library/switch.h"

#include <QFontMetrics>
#include <qdrawutil.h>

namespace {

// Cuts a strip for the text off one side of the rectangle, and returns the strip.
QRect TextRoom(QRect& room, TTextPosition where, QSize text) {
    QRect r = room;
    switch (where) {
        case tpNone: return {};
        case tpLeft: r.setWidth(text.width()), room.setLeft(r.right() + 5); break;
        case tpRight: r.setLeft(r.right() - text.width() + 1), room.setRight(r.left() - 5); break;
        case tpAbove: r.setHeight(text.height()), room.setTop(r.bottom() + 3); break;
        case tpBelow: r.setTop(r.bottom() - text.height() + 1), room.setBottom(r.top() - 3); break;
    }
    return r;
}

}  // namespace

void TSwitch::Paint(QPainter& p) {
    QRect room = ClientRect();
    if (BorderStyle == bsSingle) {
        qDrawWinPanel(&p, room, ClassicPalette(), true);
        room.adjust(2, 2, -2, -2);
    }
    const QRect text = TextRoom(room, TextPosition, QFontMetrics(p.font()).size(0, Caption));
    p.setPen(Enabled ? Font.Color.Q() : clGrayText.Q());
    if (TextPosition != tpNone) p.drawText(text, Qt::AlignCenter, Caption);

    const int height = room.height() - 4, width = std::min(room.width() - 4, height * 2 / 3);
    const QRect slot(room.left() + (room.width() - width) / 2, room.top() + 2, width, height);
    const QBrush dark(clBtnShadow.Q()), face(clBtnFace.Q());
    qDrawWinPanel(&p, slot, ClassicPalette(), true, &dark);
    const QRect inside = slot.adjusted(2, 2, -2, -2);
    const int half = inside.height() / 2;
    QRect handle = inside, open = inside;
    (StateOn ? handle : open).setHeight(half);
    (StateOn ? open : handle).setTop(inside.top() + half);
    if (StateOn && Enabled) p.fillRect(open, QColor(0x00, 0xB0, 0x30));
    qDrawWinButton(&p, handle, ClassicPalette(), false, &face);

    // The marks of on and off stand where the handle is not.
    const int size = std::min(open.width(), open.height()) / 2;
    const QRectF mark(open.center().x() - size / 2.0 + 0.5, open.center().y() - size / 2.0 + 0.5, size, size);
    p.setPen(QPen(Qt::white, 2));
    p.setBrush(Qt::NoBrush);
    if (StateOn) {
        p.fillRect(open.center().x(), int(mark.top()), 2, size, Qt::white);
    } else {
        p.setRenderHint(QPainter::Antialiasing);
        p.drawEllipse(mark);
    }
}

const TClassInfo TSwitch::Info = Published<TSwitch>("TSwitch", TWindowElem::Info,
                                                    {
                                                        P<&TSwitch::BorderStyle>("BorderStyle"),
                                                        P<&TSwitch::Caption>("Caption"),
                                                        P<&TSwitch::StateOn>("StateOn"),
                                                        P<&TSwitch::TextPosition>("TextPosition"),
                                                    });
