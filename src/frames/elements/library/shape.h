// A plain figure, and the base of everything that an element draws within a rectangle.
#pragma once

#include "frames/kernel/control.h"

FRAME_ENUM(TShapeType, stRectangle, stSquare, stRoundRect, stRoundSquare, stEllipse, stCircle)
FRAME_ENUM(TPenStyle, psSolid, psDash, psDot, psDashDot, psDashDotDot, psClear, psInsideFrame)
FRAME_ENUM(TPenMode, pmBlack, pmWhite, pmNop, pmNot, pmCopy, pmNotCopy, pmMergePenNot, pmMaskPenNot, pmMergeNotPen,
           pmMaskNotPen, pmMerge, pmNotMerge, pmMask, pmNotMask, pmXor, pmNotXor)
FRAME_ENUM(TBrushStyle, bsSolid, bsClear, bsHorizontal, bsVertical, bsFDiagonal, bsBDiagonal, bsCross, bsDiagCross)

struct TFramePen : TObj {
    TColor Color = clBlack;
    TPenMode Mode = pmCopy;
    TPenStyle Style = psSolid;
    qint32 Width = 1;

    QPen Q() const;
    static const TClassInfo Info;
};

struct TFrameBrush : TObj {
    TColor Color = clWhite;
    TBrushStyle Style = bsSolid;

    QBrush Q() const;
    static const TClassInfo Info;
};

class TShape : public TGraphicElem {
public:
    static const TClassInfo Info;
    TShape() { Width = Height = 65; }

    TFrameBrush Brush;
    TFramePen Pen;
    TShapeType Shape = stRectangle;

    void Paint(QPainter& p) override;
};
