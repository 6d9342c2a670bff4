// The drawing machine that metafiles were recorded from: selected pens, brushes and fonts, two coordinate systems, a
// current position, a path and a clip, all of which can be saved and restored. Both kinds of metafile speak to it.
#pragma once

#include <map>
#include <optional>
#include <variant>
#include <vector>

#include <QPainter>
#include <QPainterPath>

#include "frames/kernel/look.h"

struct TGdiFont {
    TFont Font;
    double Turn = 0;  // degrees, against the clock
};
using TGdiObject = std::variant<std::monostate, QPen, QBrush, TGdiFont>;

enum TGdiPart : quint8 { gpLine = 1, gpArea = 2, gpBoth = 3 };
enum TGdiArc : quint8 { gaArc, gaChord, gaPie };

struct TGdiState {
    QPen Pen{Qt::black, 0};
    QBrush Brush{Qt::white};
    TGdiFont Font;
    QColor TextColor = Qt::black, Back = Qt::white;
    bool IsOpaque = true;  // gaps of hatches and behind texts are filled with Back
    quint32 TextAlign = 0;
    Qt::FillRule Fill = Qt::OddEvenFill;
    bool ArcClockwise = false;
    QPointF At;

    int MapMode = 1;
    QPointF WindowOrg, ViewOrg;
    QSizeF Window{1, 1}, View{1, 1};
    QTransform World;
    std::optional<QPainterPath> Clip;  // on the device
};

class TGdi {
public:
    // frame: the part of the recorded device that fills the image. unit: device pixels a millimetre.
    TGdi(QImage& onto, const QRectF& frame, QSizeF unit);

    TGdiState S;
    void Save() { saved.push_back(S); }
    void Restore(int level);  // -1 the last one, 1 the first one

    void Keep(quint32 handle, TGdiObject object) { objects[handle] = std::move(object); }
    quint32 KeepAnywhere(TGdiObject object);  // under the first free number
    void Select(quint32 handle);
    void Drop(quint32 handle) { objects.erase(handle); }

    void Figure(const QPainterPath& path, TGdiPart parts = gpBoth);
    void Polygon(const QPolygonF& points);
    void Line(const QPolygonF& points, bool isBezier,
              bool continues);  // continues: from the current position, to the end
    void Rectangle(const QRectF& r, QSizeF corner = {});
    void Ellipse(const QRectF& r);
    void Arc(TGdiArc kind, const QRectF& r, QPointF from, QPointF to, bool continues = false);

    void BeginPath();
    void CloseFigure();
    void EndPath() { recording = false; }
    void DrawPath(TGdiPart parts);
    void ClipTo(const QPainterPath& logical, Qt::ClipOperation how);
    void ClipToDevice(const QPainterPath& device, Qt::ClipOperation how);
    void ClipToPath(Qt::ClipOperation how);

    // widths: the way to the next letter for each, as the recording machine had them; empty: those of our font.
    void Text(QPointF at, const QString& text, const std::vector<double>& widths);
    void FillRect(const QRectF& r, const QBrush& brush);
    void Blit(const QRectF& r, const QImage& image, quint32 rop);

    QTransform ToDevice() const;

private:
    QPainterPath Start() const;
    void Prepare();
    void Paint(const QPainterPath& path, TGdiPart parts);

    QPainter p;
    QTransform outer;  // from the recorded device to the image
    const QSizeF unit;
    std::vector<TGdiState> saved;
    std::map<quint32, TGdiObject> objects;
    QPainterPath path;
    bool recording = false;
    QImage mask;  // of a picture that is drawn in two steps
};

QImage DibImage(QByteArrayView info, QByteArrayView bits);
QImage PartOf(const QImage& image, const QRectF& part);  // the whole where the part is not in it
