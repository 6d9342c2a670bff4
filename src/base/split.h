// Lists that are kept as one text: commands, captions of a menu, lines.
#pragma once

#include <QStringList>

// An empty piece keeps its place, which is often its number. A separator at the very end starts no further piece.
inline QStringList SplitByChar(const QString& text, QChar separator) {
    QStringList pieces = text.split(separator);
    if (pieces.last().isEmpty()) pieces.removeLast();
    return pieces;
}
