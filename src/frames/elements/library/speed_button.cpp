#include "frames/elements/library/speed_button.h"

#include <algorithm>

#include <QFontMetrics>
#include <QStyle>
#include <qdrawutil.h>

#include "frames/kernel/window_elem.h"

void TSpeedButton::Paint(QPainter& p) {
    const bool isDown = pressed || Down;
    const QBrush face = Down && !pressed ? QBrush(clBtnHighlight.Q(), Qt::Dense4Pattern) : QBrush(clBtnFace.Q());
    if (!Flat) {
        qDrawWinButton(&p, ClientRect(), ClassicPalette(), isDown, &face);
    } else if (isDown || (under && Enabled)) {
        qDrawShadePanel(&p, ClientRect(), ClassicPalette(), isDown, 1, Down ? &face : nullptr);
    }

    const int glyphs = std::clamp(NumGlyphs, 1, 4), now = !Enabled ? 1 : pressed ? 2 : Down ? 3 : 0;
    const QSize picture(Glyph.Image.width() / glyphs, Glyph.Image.height());
    const QFontMetrics metrics(p.font());
    const QSize text = Caption.isEmpty() ? QSize(0, 0) : metrics.size(Qt::TextShowMnemonic, Caption);
    const int space = picture.isEmpty() || text.isEmpty() ? 0 : std::max(Spacing, 0);
    const bool isRow = Layout == blGlyphLeft || Layout == blGlyphRight;
    const QSize all = isRow ? QSize(picture.width() + space + text.width(), std::max(picture.height(), text.height()))
                            : QSize(std::max(picture.width(), text.width()), picture.height() + space + text.height());

    QRect room({(Width - all.width()) / 2, (Height - all.height()) / 2}, all);
    if (Margin >= 0) {
        if (Layout == blGlyphLeft) room.moveLeft(Margin);
        if (Layout == blGlyphRight) room.moveRight(Width - 1 - Margin);
        if (Layout == blGlyphTop) room.moveTop(Margin);
        if (Layout == blGlyphBottom) room.moveBottom(Height - 1 - Margin);
    }
    if (isDown) room.translate(1, 1);
    const auto placed = [&](QSize size, bool isFirst) {
        const Qt::Alignment side = isRow ? (isFirst ? Qt::AlignLeft : Qt::AlignRight) | Qt::AlignVCenter
                                         : (isFirst ? Qt::AlignTop : Qt::AlignBottom) | Qt::AlignHCenter;
        return QStyle::alignedRect(Qt::LeftToRight, side, size, room);
    };
    const bool isPictureFirst = Layout == blGlyphLeft || Layout == blGlyphTop;
    if (!picture.isEmpty()) {
        const int n = now < glyphs ? now : 0;
        if (!Enabled && n == 0) p.setOpacity(0.4);
        p.drawPixmap(placed(picture, isPictureFirst).topLeft(), Glyph.Image, {{picture.width() * n, 0}, picture});
        p.setOpacity(1);
    }
    const QRect place = placed(text, !isPictureFirst);
    if (!Enabled) {  // engraved
        p.setPen(clBtnHighlight.Q());
        p.drawText(place.translated(1, 1), Qt::TextShowMnemonic, Caption);
        p.setPen(clBtnShadow.Q());
    }
    p.drawText(place, Qt::TextShowMnemonic, Caption);
}

void TSpeedButton::Press(bool on) {
    if (on == pressed) return;
    pressed = on;
    Invalidate();
}

void TSpeedButton::MouseOver(bool on) {
    under = on;
    if (Flat) Invalidate();
}

void TSpeedButton::MouseDown(const TMouse& m) {
    if (m.Button == Qt::LeftButton) Press(true);
}

void TSpeedButton::MouseMove(const TMouse& m) {
    if (m.Held & Qt::LeftButton) Press(ClientRect().contains(m.At));
}

void TSpeedButton::MouseUp(const TMouse& m) {
    if (m.Button != Qt::LeftButton) return;
    Press(false);
    if (!ClientRect().contains(m.At)) return;
    if (GroupIndex != 0 && (!Down || AllowAllUp)) {
        Down = !Down;
        DownSet();
        Invalidate();
    }
    Click();
}

void TSpeedButton::DownSet() {
    if (GroupIndex == 0) Down = false;
    if (!Down || IsReading() || !Parent()) return;
    for (const auto& c : Parent()->Children()) {
        auto* other = As<TSpeedButton>(c.get());
        if (!other || other == this || other->GroupIndex != GroupIndex || !other->Down) continue;
        other->Down = false;
        other->Invalidate();
    }
}

const TClassInfo TSpeedButton::Info =
    Published<TSpeedButton>("TSpeedButton", TGraphicElem::Info,
                            {
                                P<&TSpeedButton::AllowAllUp>("AllowAllUp"),
                                P<&TSpeedButton::GroupIndex>("GroupIndex"),
                                P<&TSpeedButton::Down, &TSpeedButton::DownSet>("Down"),
                                P<&TSpeedButton::Caption>("Caption"),
                                P<&TSpeedButton::Flat>("Flat"),
                                P<&TSpeedButton::Glyph>("Glyph"),
                                P<&TSpeedButton::Layout>("Layout"),
                                P<&TSpeedButton::Margin>("Margin").Pixels(),
                                P<&TSpeedButton::NumGlyphs>("NumGlyphs"),
                                P<&TSpeedButton::Spacing>("Spacing").Pixels(),
                            });
