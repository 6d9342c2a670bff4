// What can be seen on a frame. A graphic element is painted by its parent, in file order, always below the windowed
// ones; a windowed element has a Qt widget of its own (window_elem.h).
#pragma once

#include <QPainter>
#include <QRect>

#include "frames/kernel/component.h"
#include "frames/kernel/look.h"

class TWindowElem;

FRAME_ENUM(TAlign, alNone, alTop, alBottom, alLeft, alRight, alClient, alCustom)
FRAME_ENUM(TAnchorKind, akLeft, akTop, akRight, akBottom)
FRAME_ENUM(TBorderStyle, bsNone, bsSingle, bsSizeable, bsDialog, bsToolWindow, bsSizeToolWin)
FRAME_ENUM(TAlignment, taLeftJustify, taRightJustify, taCenter)
FRAME_ENUM(TTextVertAlignment, vrtTopJustify, vrtBottomJustify, vrtCenter)

struct TMouse {
    QPoint At{-1, -1};  // in the element; outside when a press was cut short
    Qt::MouseButton Button = Qt::NoButton;
    Qt::MouseButtons Held = {};
    Qt::KeyboardModifiers Keys = {};

    bool IsCutShort() const { return At == TMouse().At; }
};

// Limits of a control's size, whoever sizes it; 0 is no limit.
struct TSizeConstraints : TObj {
    static const TClassInfo Info;

    qint32 MaxHeight = 0, MaxWidth = 0, MinHeight = 0, MinWidth = 0;

    QSize Limit(QSize size) const;
};

class TControl : public TComponent {
public:
    static const TClassInfo Info;

    qint32 Left = 0, Top = 0, Width = 0, Height = 0;
    TAlign Align = alNone;
    TSetOf<TAnchorKind> Anchors{akLeft, akTop};
    bool Enabled = true, Visible = true;
    QString Hint;
    bool ShowHint = false, ParentShowHint = true;
    TCursor Cursor;
    TSizeConstraints Constraints;
    TRef<TComponent> PopupMenu{*this};  // its MenuRows are offered in place of the control's own

    // While ParentColor and ParentFont are set these two follow the parent, so they are always the ones to paint with.
    TColor Color = clBtnFace;
    TFont Font;
    bool ParentColor = true, ParentFont = true;

    QRect Bounds() const { return {Left, Top, Width, Height}; }
    QRect ClientRect() const { return {0, 0, Width, Height}; }
    virtual QRect LayoutRect() const { return ClientRect(); }  // what Align of its children may fill
    void SetBounds(const QRect& r);                            // lays its children out anew
    void SetColor(TColor color);                               // its own from now on
    void SetVisible(bool on);
    void SetEnabled(bool on);

    virtual void Paint(QPainter&) {}       // in its own coordinates, clipped to its bounds
    virtual void PaintBlank(QPainter& p);  // in place of Paint while it has no value: dashes in a grey outline
    void Draw(QPainter& p);                // one of these two; a fault in them is logged
    // For elements that stand by the hundred: it gets neither a clip nor its font, stays inside its bounds by itself
    // (text_line.h), and leaves the painter as it was but for pen, brush and font.
    virtual bool ClipsItself() const { return false; }
    // Whose MenuRows a right click at this point of it offers in place of its own; null: nobody's.
    virtual TComponent* PopupMenuAt(QPoint) { return PopupMenu.Get(); }
    virtual void MouseDown(const TMouse&) {}
    virtual void MouseMove(const TMouse&) {}  // also outside the element while a button is held
    virtual void MouseUp(const TMouse&) {}    // comes after every MouseDown, however the press ends
    virtual void DoubleClick(const TMouse&) {}
    virtual void MouseOver(bool /*on*/) {}  // the pointer has entered or left
    virtual void Resized() {}
    virtual void FontChanged() {}  // by the engineer, here or on a parent that it follows
    virtual QString ShownHint() const { return Hint; }

    void Changed() override { Invalidate(); }
    void Invalidate() const;  // paint it again soon

    TWindowElem* WindowParent() const;  // whose widget shows this one
    QPoint PlaceIn(const TComponent& ancestor) const;

    void FollowParent();  // copies the parent's font, colour and ShowHint where it follows them; its children too

protected:
    void ApplyEdit(const std::function<void()>& change) override;

private:
    friend class TLayout;
    void LookChanged(bool isFont);
    void ConstraintsSet();
    void FontSet();
    void ColorSet();
    void ShowHintSet();
    bool OwnColor() const { return !ParentColor; }
    bool OwnFont() const { return !ParentFont; }
    bool OwnShowHint() const { return !ParentShowHint; }

    QRect anchored;  // the place that the anchors keep, in a parent of this size
    QSize anchoredIn;
};

inline const QString NoValueText = u"---"_s;

// Equipment without a value: the bare grey shape of its picture, with a question mark.
void DrawSilhouette(QPainter& p, QPixmap picture, const QRect& r);

// The dashed outline that an element shows in the designer.
void DrawDesignFrame(QPainter& p, const QRect& r);

// Painted by its parent.
class TGraphicElem : public TControl {
public:
    static const TClassInfo Info;
};
