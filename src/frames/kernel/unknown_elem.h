// An object of a class that this program doesn't know, as that of a plug-in which is switched off. In the designer it
// keeps its place in the file with all below it, holds its names, and goes back to the file as it came.
#pragma once

#include "frames/kernel/control.h"

class TUnknownElem : public TGraphicElem {
public:
    static const TClassInfo Info;

    static TUnknownElem& StandIn(TComponent& parent, const TNode& node);  // and one for each object below it
    TNode Stored() const;  // without its children; with the name and the place that the engineer has given it

    void Paint(QPainter& p) override;
    void CheckDesign(QStringList& problems) override;

private:
    TNode original;
    QRect readBounds;
};
