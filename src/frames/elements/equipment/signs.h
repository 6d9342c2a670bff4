// Small signs for the plates that tell a state by the colour of a cell: each says by its shape what the colour says.
#pragma once

#include <QPainter>

enum class TSign { None, Runs, Time, Lock, Stop, Cross, Warning, Alarm };

void DrawSign(QPainter& p, TSign sign, const QRect& cell, const QColor& ink);  // in the middle of the cell
QColor InkOn(const QColor& ground);                                            // black or white
