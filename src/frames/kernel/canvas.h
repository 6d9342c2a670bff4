// The widget of an element that paints itself. It also carries the graphic elements on it: paints them in file order
// and brings them the mouse, the hints and the cursor.
#pragma once

#include <QWidget>

#include "frames/kernel/data_source.h"
#include "frames/kernel/window_elem.h"

class TCanvas : public QWidget {
public:
    TCanvas(TWindowElem& owner, QWidget* parent);
    ~TCanvas() override;

protected:
    bool event(QEvent* e) override;
    void paintEvent(QPaintEvent* e) override;
    void mousePressEvent(QMouseEvent* e) override;
    void mouseMoveEvent(QMouseEvent* e) override;
    void mouseReleaseEvent(QMouseEvent* e) override;
    void mouseDoubleClickEvent(QMouseEvent* e) override;

private:
    TControl& At(QPoint at) const;
    TMouse Mouse(const TControl& target, const QMouseEvent& e) const;
    void Release(const TMouse& m);
    void Over(TControl* c);

    TWindowElem& owner;
    TRef<TControl> pressed;  // has the mouse until the button is let go
    TRef<TControl> over;
    Qt::MouseButton button = Qt::NoButton;
    TConnectionNo pressedUnder = TConnectionNo::None;
};
