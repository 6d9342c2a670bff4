// The clear sheet that lies over a design frame. It shows the outlines of what is selected and the icons of invisible
// components, and it alone gets the mouse and the keys: no element under it is pressed, opened or typed into.
#pragma once

#include <QWidget>

#include "screenwright/designer.h"
#include "screenwright/document/edits.h"

class TSelectionSheet : public QWidget, private TDesignObserver {
public:
    TSelectionSheet(TFrame& frame, QWidget* viewport);  // the frame's widget stands in the same viewport

    std::function<const TClassInfo*()> TakeArmedClass;  // of the palette button that is down, which is released
    std::function<void(QPoint onScreen)> OnMenu;

    std::vector<TComponent*> Outlined() const;  // in the order of their selection
    bool IsMultiSelection() const { return isMulti; }

    void DeleteSelected(bool isCut);
    void Paste(QPoint onScreen);  // at the nearest point of the container that can be seen
    void Align(TAlignOperation operation);
    void Refresh();  // after outlined components or icons may have moved

protected:
    bool event(QEvent* e) override;
    void paintEvent(QPaintEvent* e) override;
    void mousePressEvent(QMouseEvent* e) override;
    void mouseMoveEvent(QMouseEvent* e) override;
    void mouseReleaseEvent(QMouseEvent* e) override;
    void keyPressEvent(QKeyEvent* e) override;
    void contextMenuEvent(QContextMenuEvent* e) override;

private:
    // What a press of the left button has begun.
    struct TGesture {
        enum TKind : quint8 { gkNone, gkMove, gkSize, gkOwnEditing } Kind = gkNone;
        TComponentPtr Target = {};
        QPoint From = {};  // on the frame
        QRect Start = {};  // the target's bounds then
        QRect Reach = {};  // where the pointer can take it
        bool HasStarted = false;
        bool SelectsOnRelease = false;  // if it stays a click
    };

    // An outline or an icon as it was painted: only those that differ are painted again.
    struct TMark {
        QRect Place;
        const TComponent* Of;
        bool IsBlue;
        bool operator==(const TMark&) const = default;
    };

    void ComponentShown(TComponent& c) override;
    void ComponentInserted(TComponent& c) override { ComponentModified(c); }
    void ComponentModified(TComponent& c) override;
    void ComponentDeleted(TComponent& c) override;
    void RootChanged(TFrame* root) override;

    QPoint OnFrame(QPoint onSheet) const { return onSheet - frame.Widget()->pos(); }
    TComponent* OutlineAt(QPoint at) const;
    void Press(const QMouseEvent& e);
    void Click(TComponent& c, bool joins);
    void Begin(TGesture::TKind kind, TComponent& target, QPoint at);
    void Drag(QPoint at);
    void CancelGesture();
    void PassToElement(void (TControl::*handler)(const TMouse&), TComponent& target, const QMouseEvent& e);
    void ShowCursor(QPoint at);
    void Nudge(QPoint by, bool sizes);

    TFrame& frame;
    std::vector<TComponentPtr> outlined;
    bool isMulti = false;
    TGesture gesture;
    std::vector<TMark> drawn;
};
