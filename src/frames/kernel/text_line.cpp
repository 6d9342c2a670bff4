#include "frames/kernel/text_line.h"

#include <algorithm>
#include <array>
#include <memory>

#include <QFontMetrics>
#include <QGlyphRun>
#include <QHash>
#include <QRawFont>
#include <QVarLengthArray>

namespace {

struct TGlyphs {
    static constexpr char16_t End = 0x483;  // Latin, Greek and Cyrillic letters; marks to combine follow

    explicit TGlyphs(const QFont& font)
        : Raw(QRawFont::fromFont(font)), Ascent(QFontMetrics(font).ascent()), Height(QFontMetrics(font).height()) {}

    struct TGlyph {
        quint32 Index = 0;
        int Width = -1;  // not looked up yet
    };
    const TGlyph& Of(char16_t c) {
        TGlyph& g = known[c];
        if (g.Width < 0) {
            const QList<quint32> index = Raw.glyphIndexesForString(QString(QChar(c)));
            const QList<QPointF> advance = Raw.advancesForGlyphIndexes(index);
            g = {index.value(0), qRound(advance.value(0).x())};
        }
        return g;
    }

    const QRawFont Raw;
    const int Ascent, Height;

private:
    std::array<TGlyph, End> known;
};

bool IsPlain(QChar ch) {
    const char16_t c = ch.unicode();
    return c >= ' ' && c != '&' && c < TGlyphs::End && (c < 0x7F || c >= 0xA0) && (c < 0x300 || c >= 0x370);
}

TGlyphs& GlyphsOf(const QFont& font) {
    static QHash<QFont, std::shared_ptr<TGlyphs>> all;
    std::shared_ptr<TGlyphs>& found = all[font];
    if (!found) found = std::make_shared<TGlyphs>(font);
    return *found;
}

bool DrawPlain(QPainter& p, const QRect& r, int flags, const QString& text) {
    const QFont& font = p.font();
    if (font.underline() || font.strikeOut() || !std::all_of(text.begin(), text.end(), IsPlain)) return false;
    TGlyphs& glyphs = GlyphsOf(font);
    QVarLengthArray<quint32, 64> indexes;
    QVarLengthArray<QPointF, 64> places;
    int width = 0;
    for (const QChar c : text) {
        const TGlyphs::TGlyph& g = glyphs.Of(c.unicode());
        if (g.Index == 0) return false;  // another font has it
        indexes.push_back(g.Index);
        places.push_back(QPointF(width, 0));
        width += g.Width;
    }
    const int right = r.width() - width, low = r.height() - glyphs.Height;
    const int x = flags & Qt::AlignRight ? right : flags & Qt::AlignHCenter ? right / 2 : 0;
    const qreal y = flags & Qt::AlignBottom ? low : flags & Qt::AlignVCenter ? low / 2.0 : 0;
    QGlyphRun run;
    run.setRawFont(glyphs.Raw);
    run.setRawData(indexes.constData(), places.constData(), int(indexes.size()));
    p.drawGlyphRun(r.topLeft() + QPointF(x, y + glyphs.Raw.ascent()), run);
    return true;
}

}  // namespace

void DrawTextLine(QPainter& p, const QRect& r, int flags, const QString& text) {
    if ((flags & Qt::TextWordWrap) || !DrawPlain(p, r, flags, text)) p.drawText(r, flags, text);
}

void DrawTextInRect(QPainter& p, const QString& text, const QRect& r, TAlignment across, TTextVertAlignment down,
                    bool wordWrap) {
    static constexpr int sides[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter};
    const int spare = r.height() - p.fontMetrics().height();
    const int top = down == vrtTopJustify ? 2 : down == vrtBottomJustify ? std::max(2, spare) : std::max(1, spare / 2);
    p.save();
    p.setClipRect(r, Qt::IntersectClip);
    DrawTextLine(p, r.adjusted(2, top, -2, 0), sides[across] | Qt::TextExpandTabs | (wordWrap ? Qt::TextWordWrap : 0),
                 text);
    p.restore();
}
