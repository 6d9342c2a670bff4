// A picture on a frame, and the base of those that change with the plant. It lies above the painted elements, and what
// is behind it shows through.
#pragma once

#include "frames/kernel/window_elem.h"
#include "frames/pictures/picture_list.h"

class TVOLQMetaFile : public TWindowElem {
public:
    static const TClassInfo Info;
    TVOLQMetaFile() { Width = 50, Height = 70; }

    bool IsOpaque() const override { return false; }

protected:
    void DrawPicture(QPainter& p, const TPicRef& picture) const;  // over the whole element
};

class TMetaImage : public TVOLQMetaFile {
public:
    static const TClassInfo Info;

    TPicRef Picture{*this};

    void Paint(QPainter& p) override { DrawPicture(p, Picture); }
};
