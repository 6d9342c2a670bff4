#include "grid/line_icon.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPainterPath>
#include <QPalette>

QIcon LineIcon(QLatin1StringView strokes) {
    QPainterPath lines, shapes, stroke;
    const auto end = [&](bool fill) {
        (fill ? shapes : lines).addPath(stroke);
        stroke = {};
    };
    const auto point = [](const QString& s) {
        return QPointF(s.section(u',', 0, 0).toDouble(), s.section(u',', 1).toDouble());
    };
    const QStringList words = QString(strokes).split(u' ', Qt::SkipEmptyParts);
    for (qsizetype i = 0; i < words.size(); ++i) {
        const QString& word = words[i];
        if (word == u"Z" || word == u"F") {
            stroke.closeSubpath();
            end(word == u"F");
        } else if (word[0] == u'O') {
            const double r = words.value(++i).toDouble();
            stroke.addEllipse(point(word.mid(1)), r, r);
            end(false);
        } else if (word[0] == u'M') {
            end(false);
            stroke.moveTo(point(word.mid(1)));
        } else {
            stroke.lineTo(point(word));
        }
    }
    end(false);

    QIcon icon;
    const QColor color = QGuiApplication::palette().color(QPalette::ButtonText);
    for (int size : {16, 24, 32, 48}) {
        QPixmap picture(size, size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.scale(size / 16.0, size / 16.0);
        painter.setPen(QPen(color, 1.3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPath(lines);
        painter.fillPath(shapes, color);
        icon.addPixmap(picture);
    }
    return icon;
}
