// An element with a widget of its own: panels, edits, buttons, and pictures that must lie above the painted ones.
//
// Most need not make a widget: the canvas that they get here calls Paint, paints the graphic elements that lie on them
// and brings the mouse to whoever is under it. An element that is a standard control makes its Qt widget in MakeWidget
// and brings its properties there in ShowState, which runs after every change.
#pragma once

#include <QPointer>
#include <QWidget>

#include "frames/kernel/control.h"

class TWindowElem : public TControl {
public:
    static const TClassInfo Info;
    ~TWindowElem() override;

    qint32 TabOrder = -1;
    bool TabStop = false;

    void Open(QWidget* parent);                           // makes its widget, and those of the elements on it
    void Close();                                         // deletes the widgets; call it while the elements still exist
    QWidget* Widget() const { return widget; }            // null while nothing is shown
    void ShowChild(TWindowElem& child);                   // opens one that was added while this one is open
    virtual bool IsBeingTyped() const { return false; }   // it keeps the keyboard when another window comes up
    virtual bool TurnsOver() const { return false; }      // each click on it orders the opposite of the one before
    virtual bool OrdersByMoves() const { return false; }  // so does its cursor wherever a key brings it
    void Repaint(const QRect& r) const;
    void Changed() override;

    void PaintAll(QPainter& p, const QRect& part);  // with the graphic elements on it
    TControl* GraphicAt(QPoint at) const;           // the uppermost one, or null
    virtual bool IsOpaque() const { return true; }  // otherwise its parent shows through

protected:
    void ApplyEdit(const std::function<void()>& change) override;
    virtual QWidget* MakeWidget(QWidget* parent);
    virtual void ShowState();
    virtual QRect WidgetRect() const { return Bounds(); }

private:
    void OpenWidgets(QWidget* parent);
    void RenumberTabs();
    TWindowElem& TopWindow();

    QPointer<QWidget> widget;
    mutable int toPaint = 0;  // parts asked for since it was last painted
};

// The windowed elements directly on this one, as Tab visits them: those without a TabOrder come last, in file order.
std::vector<TWindowElem*> TabRow(const TComponent& parent);
