#include "widgets/icon.h"

#include <QApplication>
#include <QFile>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QStyle>
#include <QStyleOption>
#include <QSvgRenderer>

#include "base/format.h"
#include "base/text.h"
#include "widgets/picture_cache.h"

namespace {

// Draws a file when a size is first asked for, so a tool bar of eighty icons costs only what is shown of it.
class TSvgIconEngine final : public QIconEngine {
public:
    explicit TSvgIconEngine(const QString& file) : file(file) {}

    QIconEngine* clone() const override { return new TSvgIconEngine(file); }
    QSize actualSize(const QSize& size, QIcon::Mode, QIcon::State) override {
        return QSize(1, 1).scaled(size, Qt::KeepAspectRatio);
    }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override {
        painter->drawPixmap(rect, pixmap(rect.size() * painter->device()->devicePixelRatio(), mode, state));
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        if (size.isEmpty()) return {};
        QStyleOption option;
        option.palette = QApplication::palette();
        const QString key =
            Format(u"%s %d %d %d", file, std::min(size.width(), size.height()), int(mode), option.palette.cacheKey());
        return CachedPicture(key, [&] {
            const QPixmap picture = Render(actualSize(size, mode, state), option.palette.color(QPalette::ButtonText));
            return mode == QIcon::Normal ? picture : QApplication::style()->generatedIconPixmap(mode, picture, &option);
        });
    }

private:
    QPixmap Render(const QSize& size, const QColor& ink) const {
        QPixmap picture(size);
        picture.fill(Qt::transparent);
        QFile source(file);
        if (!source.open(QIODevice::ReadOnly)) return picture;
        QPainter painter(&picture);
        QSvgRenderer(source.readAll().replace("currentColor", ink.name().toLatin1())).render(&painter);
        return picture;
    }

    const QString file;
};

}  // namespace

QIcon NamedIcon(QAnyStringView name) {
    const QString file = u":/icons/"_s + name.toString() + u".svg"_s;
    return QFile::exists(file) ? QIcon(new TSvgIconEngine(file)) : QIcon();
}
