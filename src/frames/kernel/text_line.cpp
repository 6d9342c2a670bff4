#include "frames/kernel/text_line.h"

#include <algorithm>
#include <array>
#include <memory>

#include <QFontMetrics>
#include <QGlyphRun>
#include <QHash>
#include <QRawFont>
#include <QRegularExpression>
#include <QVarLengthArray>

namespace {

struct TGlyphs {
    static constexpr char16_t End = 0x483;  // Latin, Greek and Cyrillic letters; marks to combine follow

    explicit TGlyphs(const QFont& font)
        : Font(font),
          Raw(QRawFont::fromFont(font)),
          Ascent(Raw.ascent()),
          Height(QFontMetrics(font).height()),
          IsLined(font.underline() || font.strikeOut()) {}

    struct TGlyph {
        quint32 Index = 0;
        int Width = -1;  // not looked up yet
        QRect Ink = {};  // from its place on the base line
    };
    const TGlyph& Of(char16_t c) {
        TGlyph& g = known[c];
        if (g.Width < 0) {
            const QList<quint32> index = Raw.glyphIndexesForString(QString(QChar(c)));
            const QList<QPointF> advance = Raw.advancesForGlyphIndexes(index);
            g = {index.value(0), qRound(advance.value(0).x()), Raw.boundingRect(index.value(0)).toAlignedRect()};
        }
        return g;
    }

    const QFont Font;
    const QRawFont Raw;
    const qreal Ascent;
    const int Height;
    const bool IsLined;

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

// Neighbours mostly have the same font.
TGlyphs& GlyphsOf(const TFont& font) {
    static TFont last;
    static TGlyphs* glyphs = nullptr;
    if (!glyphs || font.Height != last.Height || font.Style != last.Style || font.Pitch != last.Pitch ||
        font.Name != last.Name) {
        last = font;
        glyphs = &GlyphsOf(font.Q());
    }
    return *glyphs;
}

// A text as a row of glyphs at their places.
class TPlainLine {
public:
    // False for a text that only Qt can lay out.
    bool Lay(TGlyphs& glyphs, const QRect& r, int flags, const QString& text) {
        if ((flags & Qt::TextWordWrap) || glyphs.IsLined || !std::ranges::all_of(text, IsPlain)) return false;
        int width = 0;
        for (const QChar c : text) {
            const TGlyphs::TGlyph& g = glyphs.Of(c.unicode());
            if (g.Index == 0) return false;  // another font has it
            indexes.push_back(g.Index);
            places.push_back(QPointF(width, 0));
            ink |= g.Ink.translated(width, 0);
            width += g.Width;
        }
        const int right = r.width() - width, low = r.height() - glyphs.Height;
        const int x = flags & Qt::AlignRight ? right : flags & Qt::AlignHCenter ? right / 2 : 0;
        const qreal y = flags & Qt::AlignBottom ? low : flags & Qt::AlignVCenter ? low / 2.0 : 0;
        start = r.topLeft() + QPointF(x, y + glyphs.Ascent);
        return true;
    }

    bool LiesIn(const QRect& r) const { return r.contains(QRectF(ink).translated(start).toAlignedRect()); }

    void Draw(QPainter& p, const TGlyphs& glyphs) const {
        QGlyphRun run;
        run.setRawFont(glyphs.Raw);
        run.setRawData(indexes.constData(), places.constData(), int(indexes.size()));
        p.drawGlyphRun(start, run);
    }

private:
    QVarLengthArray<quint32, 64> indexes;
    QVarLengthArray<QPointF, 64> places;
    QPointF start;
    QRect ink;
};

// The text without the numbers that end beyond the width. A digit behind a letter, as in "м3", belongs to the unit.
QString KeepWholeNumbers(const QFontMetrics& metrics, int width, QString text) {
    static const QRegularExpression number(uR"((?<![\p{L}\d])[-+]?\d(?:[\d.,\s]*\d)?(?:[eE][-+]?\d+)?)"_s);
    QRegularExpressionMatch found;
    for (qsizetype from = 0; (found = number.match(text, from)).hasMatch(); from = found.capturedEnd())
        if (metrics.horizontalAdvance(text.first(found.capturedEnd())) > width)
            return text.first(found.capturedStart()) + u"###"_s;
    return text;
}

void DrawLine(QPainter& p, TGlyphs& glyphs, const QRect& clip, const QRect& r, int flags, const QString& text) {
    if (text.isEmpty()) return;
    TPlainLine line;
    const bool isPlain = line.Lay(glyphs, r, flags, text);
    if (isPlain && line.LiesIn(clip)) return line.Draw(p, glyphs);
    if (flags & KeepsDigits) {
        const QFontMetrics metrics(glyphs.Font);
        const int width = clip.right() + 1 - r.left();
        const QString whole = KeepWholeNumbers(metrics, width, text);
        flags &= ~KeepsDigits;
        if (metrics.horizontalAdvance(whole) > width) flags &= ~(Qt::AlignRight | Qt::AlignHCenter);
        return DrawLine(p, glyphs, clip, r, flags, whole);
    }
    p.save();
    p.setClipRect(clip, Qt::IntersectClip);
    p.setFont(glyphs.Font);
    isPlain ? line.Draw(p, glyphs) : p.drawText(r, flags, text);
    p.restore();
}

void DrawInRect(QPainter& p, TGlyphs& glyphs, const QString& text, const QRect& r, TAlignment across,
                TTextVertAlignment down, int moreFlags = 0) {
    static constexpr int sides[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter};
    const int spare = r.height() - glyphs.Height;
    const int top = down == vrtTopJustify ? 2 : down == vrtBottomJustify ? std::max(2, spare) : std::max(1, spare / 2);
    DrawLine(p, glyphs, r, r.adjusted(2, top, -2, 0), sides[across] | Qt::TextExpandTabs | moreFlags, text);
}

}  // namespace

void SetTextColor(QPainter& p, TColor color) {
    static QPen pen;
    if (const QColor wanted = color; pen.color() != wanted) pen = QPen(wanted);
    p.setPen(pen);  // costs nothing when the painter has it
}

void DrawTextLine(QPainter& p, const TFont& font, const QRect& clip, const QRect& r, int flags, const QString& text) {
    DrawLine(p, GlyphsOf(font), clip, r, flags, text);
}

void DrawTextLine(QPainter& p, const QRect& clip, const QRect& r, int flags, const QString& text) {
    DrawLine(p, GlyphsOf(p.font()), clip, r, flags, text);
}

void DrawTextInRect(QPainter& p, const QString& text, const QRect& r, TAlignment across, TTextVertAlignment down) {
    DrawInRect(p, GlyphsOf(p.font()), text, r, across, down);
}

void DrawTextInRect(QPainter& p, const TFont& font, const QString& text, const QRect& r, TAlignment across,
                    TTextVertAlignment down, int moreFlags) {
    SetTextColor(p, font.Color);
    DrawInRect(p, GlyphsOf(font), text, r, across, down, moreFlags);
}
