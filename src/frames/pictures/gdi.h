// The drawing machine that metafiles were recorded from: selected pens, brushes and fonts, two coordinate systems, a
// current position, a path and a clip, all of which can be saved and restored. Both kinds of metafile speak to it.
#pragma once

#include <map>
#include <optional>
#include <variant>
#include <vector>

#include <QPainter>
#include <QPainterPath>
#include <QStringList>

#include "frames/kernel/look.h"

struct TGdiFont {
    TFont Font;
    double Turn = 0;  // degrees, against the clock
};
using TGdiObject = std::variant<std::monostate, QPen, QBrush, TGdiFont>;

enum TGdiPart : quint8 { gpLine = 1, gpArea = 2, gpBoth = 3 };
enum TGdiArc : quint8 { gaArc, gaChord, gaPie };

// The values of these enumerations are those of the file formats.
enum TGdiClip : quint32 { gcAnd = 1, gcOr, gcXor, gcDiff, gcCopy };
enum TGdiMapMode : qint32 { gmPixels = 1, gmTenthsOfMm = 2, gmTwips = 6, gmIsotropic = 7, gmAnisotropic = 8 };
// How the bits of a colour combine with those below it: one of 16 truth tables, counted from 1.
enum TGdiMix : quint32 { gxBlack = 1, gxKeep = 11, gxCopy = 13, gxWhite = 16 };
// The same for a bitmap, the brush and what is below: bits 16 to 23 hold the truth table.
constexpr quint32 GdiCopyBitmap = 0x00CC0020;

struct TGdiVertex {
    QPointF At;
    QColor Color;
};

struct TGdiState {
    QPen Pen{Qt::black, 0};
    QBrush Brush{Qt::white};
    TGdiFont Font;
    QColor TextColor = Qt::black, Back = Qt::white;
    bool IsOpaque = true;  // gaps of hatches and behind texts are filled with Back
    quint32 TextAlign = 0;
    Qt::FillRule Fill = Qt::OddEvenFill;
    bool ArcClockwise = false;
    TGdiMix Mix = gxCopy;
    QPointF At;

    TGdiMapMode MapMode = gmPixels;
    QPointF WindowOrg, ViewOrg;
    QSizeF Window{1, 1}, View{1, 1};
    QTransform World;
    std::optional<QPainterPath> Clip;  // on the device

    static void Scale(QSizeF& extent, double xNum, double xDenom, double yNum, double yDenom) {
        if (xDenom != 0 && yDenom != 0) extent = {extent.width() * xNum / xDenom, extent.height() * yNum / yDenom};
    }
};

class TGdi {
public:
    // frame: the part of the recorded device that fills the image. unit: device pixels a millimetre.
    // Colours can be mixed bit by bit only on an opaque image and without smoothing. Such an image is drawn
    // `oversampling` times larger than it is shown, and smoothed when it is reduced.
    TGdi(QImage& onto, const QRectF& frame, QSizeF unit, int oversampling = 1);

    bool NeedsOpaqueImage() const { return needsOpaque; }  // a command was left out because the image is transparent

    void Skip(const QString& command) {
        if (!skipped.contains(command)) skipped << command;
    }
    const QStringList& Skipped() const { return skipped; }  // commands that would draw, and are unknown here

    TGdiState S;
    void Save() { saved.push_back(S); }
    void Restore(int level);  // -1 the last one, 1 the first one

    void Keep(quint32 handle, TGdiObject object) { objects[handle] = std::move(object); }
    quint32 KeepAnywhere(TGdiObject object);  // gives the object the first free handle
    void Select(quint32 handle);
    void Drop(quint32 handle) { objects.erase(handle); }

    void Figure(const QPainterPath& path, TGdiPart parts = gpBoth);
    void Polygon(const QPolygonF& points);
    void Line(const QPolygonF& points, bool isBezier,
              bool continues);  // continues: begins at the current position and moves it
    void Rectangle(const QRectF& r, QSizeF corner = {});
    void Ellipse(const QRectF& r);
    void Arc(TGdiArc kind, const QRectF& r, QPointF from, QPointF to, bool continues = false);

    void BeginPath();
    void CloseFigure();
    void EndPath() { recording = false; }
    void DrawPath(TGdiPart parts);
    void ClipToRect(const QRectF& logical, TGdiClip how);
    void ClipToDevice(const QPainterPath& device, TGdiClip how);
    void ClipToPath(TGdiClip how);
    void MoveClip(QPointF by);  // in logical units

    // widths: the advance of each letter in the font that the text was recorded with; empty: those of our font.
    void Text(QPointF at, const QString& text, const std::vector<double>& widths);
    void FillRect(const QRectF& r, const QBrush& brush);
    void FillGradient(const TGdiVertex& from, const TGdiVertex& to, Qt::Orientation direction);  // two corners
    void FillGradient(const TGdiVertex& a, const TGdiVertex& b, const TGdiVertex& c);
    void BlitBrush(const QRectF& r, quint32 rop);
    // A negative width or height mirrors the image.
    void Blit(const QRectF& r, const QImage& image, quint32 rop, double opacity = 1);

    QTransform ToDevice() const;

private:
    QPainterPath Start() const;
    bool Prepare(TGdiMix mix = gxCopy);  // sets the painter up; false when nothing is to be drawn
    void Paint(const QPainterPath& path, TGdiPart parts);
    void Fill(const QPolygonF& area, const QBrush& brush, TGdiMix mix = gxCopy);

    QPainter p;
    QTransform outer;  // from the recorded device to the image
    const QRectF frame;
    const QSizeF unit;
    const int oversampling;
    const bool opaque;
    bool needsOpaque = false;
    QStringList skipped;
    std::vector<TGdiState> saved;
    std::map<quint32, TGdiObject> objects;
    QPainterPath path;
    bool recording = false;
};

QImage DibImage(QByteArrayView info, QByteArrayView bits);       // null when it is damaged
QImage AlphaDibImage(QByteArrayView info, QByteArrayView bits);  // 32 bits a pixel, with premultiplied alpha
// The whole image when the part does not lie inside it. A negative width or height mirrors the result.
QImage PartOf(const QImage& image, const QRectF& part);
