// The few colours and shapes that make up the look of a list, all from the palette, so that a dark desk for the night
// shift darkens the lists too.
#pragma once

#include <QApplication>
#include <QWidget>

inline QColor Mix(const QColor& a, const QColor& b, double part) {
    const auto one = [&](int x, int y) { return int(x + (y - x) * part); };
    return {one(a.red(), b.red()), one(a.green(), b.green()), one(a.blue(), b.blue())};
}

struct TGridColors {
    explicit TGridColors(const QPalette& p)
        : Base(p.color(QPalette::Base)),
          Text(p.color(QPalette::Text)),
          Line(Mix(Base, Text, 0.13)),
          Fixed(Mix(Base, Text, 0.06)),  // headers, and columns that do not scroll
          CurrentRow(Mix(Base, p.color(QPalette::Highlight), 0.13)),
          Highlight(p.color(QPalette::Highlight)),
          HighlightedText(p.color(QPalette::HighlightedText)),
          Filtered(p.color(QPalette::Link)) {}  // captions of filtered columns, marks while only they are shown

    QColor Base, Text, Line, Fixed, CurrentRow, Highlight, HighlightedText, Filtered;
};

constexpr int CellMargin = 4;

// Sets the mouse cursor of all windows for a scope: an hourglass during long work, an arrow for a question amid it.
class TShownCursor {
public:
    explicit TShownCursor(Qt::CursorShape shape) { QApplication::setOverrideCursor(shape); }
    ~TShownCursor() { QApplication::restoreOverrideCursor(); }
    TShownCursor(const TShownCursor&) = delete;
};

// Shows a hint over an area until the mouse leaves it. A long text stays longer, so that it can be read.
void ShowHint(QWidget* over, const QPoint& at, const QString& text, const QRect& area);
