// A frame holds a thousand short texts, and the numbers among them change all the time. Qt lays out each of them anew
// by the rules of every script; a table of glyphs draws a plain line in a quarter of that time.
#pragma once

#include "frames/kernel/control.h"

// With the painter's font and pen, like QPainter::drawText. Any text but a plain line is handed to drawText.
void DrawTextLine(QPainter& p, const QRect& r, int flags, const QString& text);

// A text in a cell or a line of a list: inside it, a little away from its edges.
void DrawTextInRect(QPainter& p, const QString& text, const QRect& r, TAlignment across, TTextVertAlignment down,
                    bool wordWrap = false);
