// Records what a QPainter draws as a metafile: filled shapes and plain lines in opaque colours. The system itself never
// records metafiles; the pictures of the folder Lib and those of the tests are made with this.
#pragma once

#include <cmath>

#include <QPaintDevice>
#include <QPaintEngine>
#include <QPainterPath>

#include "base/bytes.h"

class TEmfEngine final : public QPaintEngine {
public:
    explicit TEmfEngine(QSize size) : QPaintEngine(AllFeatures), size(size) {}

    bool begin(QPaintDevice*) override { return true; }
    bool end() override { return true; }
    Type type() const override { return User; }
    void updateState(const QPaintEngineState& s) override {
        if (s.state() & DirtyTransform) transform = s.transform();
        if (s.state() & DirtyPen) pen = s.pen();
        if (s.state() & DirtyBrush) brush = s.brush();
    }
    void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}
    void drawPolygon(const QPointF* points, int count, PolygonDrawMode mode) override {
        QPainterPath path;
        path.addPolygon(QPolygonF(QList<QPointF>(points, points + count)));
        if (mode != PolylineMode) path.closeSubpath();
        drawPath(path);
    }

    void drawPath(const QPainterPath& path) override {
        const bool fills = brush.style() != Qt::NoBrush, draws = pen.style() != Qt::NoPen;
        if (path.isEmpty() || !(fills || draws)) return;
        if (fills) Record(39, {1, 0, Color(brush.color()), 0});  // a brush, and it is taken
        Record(37, {fills ? 1 : 0x80000005});
        if (draws) {
            const double width = pen.widthF() * std::sqrt(std::abs(transform.determinant())) * Fine;
            const quint32 caps = pen.capStyle() == Qt::RoundCap ? 0 : 0x200,
                          joins = pen.joinStyle() == Qt::RoundJoin ? 0 : 0x2000;
            Record(95,
                   {2, 0, 0, 0, 0, 0x10000 | caps | joins, quint32(std::lrint(width)), 0, Color(pen.color()), 0, 0});
        }
        Record(37, {draws ? 2 : 0x80000008});
        Record(19, {path.fillRule() == Qt::WindingFill ? 2u : 1u});
        Record(59, {});
        Outline(transform.map(path));
        Record(60, {});
        Record(fills && draws ? 63 : fills ? 62 : 64, {0, 0, 0, 0});
        if (fills) Record(40, {1});
        if (draws) Record(40, {2});
    }

    QByteArray File() const {
        TByteWriter file;
        const auto fine = [](int n) { return quint32(n * Fine); };
        constexpr quint32 pixels = 3200, millimetres = 800;  // four pixels a millimetre
        const quint32 width = quint32(size.width()), height = quint32(size.height());
        TEmfEngine head(size);
        head.Record(17, {8});
        head.Record(9, {fine(size.width()), fine(size.height())});
        head.Record(11, {width, height});
        const QByteArray body =
            head.records.Data() + records.Data() + QByteArray::fromHex("0e00000014000000000000001000000014000000");
        for (quint32 v : {1u,
                          88u,
                          0u,
                          0u,
                          width,
                          height,
                          0u,
                          0u,
                          width * 25,
                          height * 25,
                          0x464D4520u,
                          0x10000u,
                          quint32(body.size()) + 88,
                          head.count + count + 2,
                          3u,
                          0u,
                          0u,
                          0u,
                          pixels,
                          pixels,
                          millimetres,
                          millimetres})
            file.U32(v);
        file.Bytes(body);
        return file.Release();
    }

private:
    static constexpr int Fine = 16;  // steps in a pixel

    static quint32 Color(const QColor& c) { return quint32(c.red() | c.green() << 8 | c.blue() << 16); }

    void Record(quint32 kind, std::initializer_list<quint32> values) {
        records.U32(kind);
        records.U32(quint32(8 + 4 * values.size()));
        for (quint32 v : values) records.U32(v);
        ++count;
    }
    void Points(quint32 kind, std::initializer_list<QPointF> points) {
        Record(kind, {});
        records.PutAt<quint32>(records.Pos() - 4, quint32(28 + 4 * points.size()));
        for (int i = 0; i < 4; ++i) records.U32(0);
        records.U32(quint32(points.size()));
        for (QPointF p : points)
            for (double v : {p.x(), p.y()}) records.Put<qint16>(qint16(std::lrint(v * Fine)));
    }
    void Outline(const QPainterPath& path) {
        QPointF start;
        for (int i = 0; i < path.elementCount(); ++i) {
            const QPainterPath::Element e = path.elementAt(i);
            if (e.isMoveTo()) {
                start = e;
                Record(27, {quint32(std::lrint(e.x * Fine)), quint32(std::lrint(e.y * Fine))});
            } else if (e.isLineTo()) {
                Points(89, {e});
            } else {
                Points(88, {e, path.elementAt(i + 1), path.elementAt(i + 2)});
                i += 2;
            }
            const bool last = i + 1 == path.elementCount() || path.elementAt(i + 1).isMoveTo();
            if (last && !e.isMoveTo() && QPointF(path.elementAt(i)) == start) Record(61, {});
        }
    }

    const QSize size;
    TByteWriter records;
    quint32 count = 0;
    QTransform transform;
    QPen pen;
    QBrush brush;
};

class TEmfDevice final : public QPaintDevice {
public:
    explicit TEmfDevice(QSize size) : size(size), engine(size) {}
    QPaintEngine* paintEngine() const override { return &engine; }
    QByteArray File() const { return engine.File(); }

protected:
    int metric(PaintDeviceMetric m) const override {
        switch (m) {
            case PdmWidth: return size.width();
            case PdmHeight: return size.height();
            case PdmNumColors: return 0;
            case PdmDepth: return 24;
            case PdmDpiX:
            case PdmDpiY:
            case PdmPhysicalDpiX:
            case PdmPhysicalDpiY: return 96;
            case PdmDevicePixelRatio: return 1;
            case PdmDevicePixelRatioScaled: return int(devicePixelRatioFScale());
            default: return 0;
        }
    }

private:
    const QSize size;
    mutable TEmfEngine engine;
};
