// The travel of a simulated drive: a slider, and below it the places where its switches act.
#pragma once

#include <functional>

#include <QSlider>

struct TSliderMark {
    qint64 Value = 0;
    QString Text;
    bool Red = false;        // the signal is on
    bool TextRight = false;  // of the line
    bool operator==(const TSliderMark&) const = default;
};

class TMarkedSlider final : public QWidget {
public:
    TMarkedSlider();

    void SetRange(qint64 min, qint64 max);
    int Value() const { return slider->value(); }
    void SetValue(qint64 value);
    void SetReadOnly(bool on);  // the thumb only shows; a double click still counts
    bool IsDragged() const { return slider->isSliderDown(); }
    void SetMarks(std::vector<TSliderMark> marks);  // paints only when they differ

    std::function<void(int value)> OnMoved;  // by the user, with the mouse or the keys
    std::function<void(int value)> OnDoubleClick;

protected:
    void paintEvent(QPaintEvent*) override;
    bool eventFilter(QObject* watched, QEvent* e) override;
    void mouseDoubleClickEvent(QMouseEvent* e) override;

private:
    QFont MarkFont() const;
    int ThumbWidth() const;
    int XOf(qint64 value) const;

    QSlider* const slider = new QSlider(Qt::Horizontal);
    std::vector<TSliderMark> marks;
};
