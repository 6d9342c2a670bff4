// One command of a metafile, without the head that tells its kind and size. Commands that change nothing on a screen
// are unknown here; the few that draw, and are not drawn here, are told to TGdi::Skip.
#pragma once

#include "frames/pictures/gdi.h"

void PlayEnhanced(TGdi& gdi, quint16 kind, QByteArrayView record);
void PlayOld(TGdi& gdi, quint16 kind, QByteArrayView record);

TGdiObject GdiPen(quint32 style, double width, quint32 color);
TGdiObject GdiBrush(quint32 style, quint32 color, quint32 hatch);
TGdiObject GdiFont(double height, double turn, int weight, bool italic, bool underline, bool strikeOut,
                   const QString& face);
inline QColor GdiColor(quint32 color) {
    return TColor(qint32(color & 0xFFFFFF)).Q();
}
