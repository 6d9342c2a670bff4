// A frame holds a thousand short texts, and the numbers among them change all the time. Qt lays out each of them anew
// by the rules of every script; a table of glyphs draws a plain line in a quarter of that time.
#pragma once

#include "frames/kernel/control.h"

void SetTextColor(QPainter& p, TColor color);  // like setPen, without making a pen each time

// Like QPainter::drawText, with the painter's pen and this font; nothing is drawn outside the clip. Setting a clip
// costs more than a short text does, so that is done only for a text that would stick out.
void DrawTextLine(QPainter& p, const TFont& font, const QRect& clip, const QRect& r, int flags, const QString& text);
void DrawTextLine(QPainter& p, const QRect& clip, const QRect& r, int flags, const QString& text);  // the painter's

// One more flag, for what the plant tells: a number that has lost a digit would read as another one, so "###" stands
// for one that does not fit. Of the words and of the unit the end is cut.
constexpr int KeepsDigits = 1 << 30;

// A text in a cell or a line of a list: inside it, a little away from its edges. With the painter's font and pen, or
// with the given font in its own colour.
void DrawTextInRect(QPainter& p, const QString& text, const QRect& r, TAlignment across, TTextVertAlignment down);
void DrawTextInRect(QPainter& p, const TFont& font, const QString& text, const QRect& r, TAlignment across,
                    TTextVertAlignment down, int moreFlags = 0);
