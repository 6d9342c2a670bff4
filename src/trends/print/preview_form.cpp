#include "trends/print/preview_form.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QGroupBox>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

#include "base/text.h"
#include "widgets/chart/chart.h"

class TGraphPreviewForm::TPage final : public QWidget {
public:
    explicit TPage(TGraphPreviewForm& form) : form(form) {
        setObjectName(u"Page"_s);
        setMinimumSize(300, 300);
        setMouseTracking(true);
    }

    bool ShowMargins = true;
    QImage Picture;  // of the paper; null when it has to be drawn anew

private:
    QRect Paper() const {
        constexpr int border = 14;
        QRect paper(QPoint(), form.Chosen.Printer().pageLayout().paintRectPoints().size().scaled(
                                  size() - QSize(2 * border, 2 * border), Qt::KeepAspectRatio));
        paper.moveCenter(rect().center());
        return paper;
    }
    QRect Area() const { return PrintArea(Paper().size(), form.Margins()).translated(Paper().topLeft()); }

    void paintEvent(QPaintEvent*) override {
        const QRect paper = Paper();
        if (Picture.size() != paper.size()) {
            Picture = QImage(paper.size(), QImage::Format_RGB32);
            Picture.fill(Qt::white);
            TChartPainter painter(Picture);
            form.DrawOn(painter, paper.size());
        }
        QPainter painter(this);
        painter.fillRect(rect(), Qt::gray);
        painter.fillRect(paper.translated(4, 4), Qt::darkGray);
        painter.drawImage(paper.topLeft(), Picture);
        if (!ShowMargins) return;
        const QRect area = Area();
        painter.setPen(QPen(Qt::darkCyan, 0, Qt::DashLine));
        for (const int x : {area.left(), area.right()}) painter.drawLine(x, paper.top(), x, paper.bottom());
        for (const int y : {area.top(), area.bottom()}) painter.drawLine(paper.left(), y, paper.right(), y);
    }

    // Inside the margins all four are taken, and the chart moves as a whole.
    Qt::Edges EdgesAt(QPoint at) const {
        constexpr int reach = 4;
        const QRect area = Area();
        if (!area.adjusted(-reach, -reach, reach, reach).contains(at)) return {};
        Qt::Edges edges;
        edges.setFlag(Qt::LeftEdge, at.x() <= area.left() + reach)
            .setFlag(Qt::RightEdge, at.x() >= area.right() - reach);
        edges.setFlag(Qt::TopEdge, at.y() <= area.top() + reach)
            .setFlag(Qt::BottomEdge, at.y() >= area.bottom() - reach);
        return edges ? edges : Qt::LeftEdge | Qt::RightEdge | Qt::TopEdge | Qt::BottomEdge;
    }
    void mousePressEvent(QMouseEvent* event) override {
        held = EdgesAt(pressedAt = event->pos());
        before = form.Margins();
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        if (!(event->buttons() & Qt::LeftButton)) {
            const Qt::Edges edges = EdgesAt(event->pos());
            const bool across = edges & (Qt::LeftEdge | Qt::RightEdge), down = edges & (Qt::TopEdge | Qt::BottomEdge);
            return setCursor(!edges    ? Qt::ArrowCursor
                             : !down   ? Qt::SizeHorCursor
                             : !across ? Qt::SizeVerCursor
                                       : Qt::SizeAllCursor);
        }
        const QPoint moved = event->pos() - pressedAt;
        const int dx = qRound(100.0 * moved.x() / Paper().width()), dy = qRound(100.0 * moved.y() / Paper().height());
        const auto by = [this](Qt::Edge edge, int percent) { return held & edge ? percent : 0; };
        const QMargins wanted = before + QMargins(by(Qt::LeftEdge, dx), by(Qt::TopEdge, dy), by(Qt::RightEdge, -dx),
                                                  by(Qt::BottomEdge, -dy));
        if (wanted != form.Margins()) form.SetMargins(wanted);
    }

    TGraphPreviewForm& form;
    Qt::Edges held;
    QPoint pressedAt;
    QMargins before;
};

TGraphPreviewForm::TGraphPreviewForm(QWidget* parent, TPrintCopy copy, const QString& settingsKey)
    : TGraphPrintForm(parent, u"Предварительный просмотр графика для печати"_s, QPageLayout::Landscape, settingsKey),
      copy(std::move(copy)),
      page(new TPage(*this)) {
    auto* showMargins = new QCheckBox(u"Поля видны"_s);
    showMargins->setChecked(true);
    connect(showMargins, &QCheckBox::toggled, this, [this](bool on) {
        page->ShowMargins = on;
        page->update();
    });
    auto* resolution = new QScrollBar(Qt::Horizontal);
    resolution->setRange(-100, 0);
    resolution->setValue(0);
    connect(resolution, &QScrollBar::valueChanged, this, [this](int value) {
        detail = -value;
        PageChanged();
    });
    auto* detailBox = new QGroupBox(u"Детализация:"_s);
    (new QVBoxLayout(detailBox))->addWidget(resolution);
    Side->addWidget(showMargins);
    Side->addWidget(detailBox);
    Side->addStretch();
    Middle->addWidget(page, 1);
    resize(1000, 680);
}

QString TGraphPreviewForm::DocumentTitle() const {
    return u"График: "_s + copy.DisplayNames.first();
}

void TGraphPreviewForm::DrawPage(TChartPainter& painter, const QRect& area, double inches) const {
    copy.Draw(painter, area, inches, Chosen.IsColor(), detail);
}

void TGraphPreviewForm::PageChanged() {
    page->Picture = {};
    page->update();
}
