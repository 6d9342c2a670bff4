// Servo drives: where they move, and which way is barred. One kind of block tells it by a status word, the other by
// separate fields.
#pragma once

#include "frames/elements/equipment/mnemo_elem.h"
#include "frames/elements/equipment/set_point_edit.h"
#include "frames/kernel/element.h"

class TQvDrawServo : public TProtoMnemoElem {
public:
    bool Moves = false, GoesUp = false;
    bool NoUp = false, NoDown = false, TimedOut = false;

    std::vector<int> Shown() const override;
    void Paint(QPainter& p) override { PaintPictures(p); }

protected:
    TQvDrawServo() : TProtoMnemoElem(u"ServoDefPics") {}
};

class TDataServo : public TBound<TQvDrawServo> {
public:
    static const TClassInfo Info;

    TFbName FbName;
    TDetailPath DetailFramePath;
    bool ForceShowDetail = false;

    TMenuRows MenuRows() override;
    QString DetailFrame() const override { return DetailFramePath; }

protected:
    std::vector<TLink> Links() override;
};

class TDataIServo : public TWithOpenedSetPoint<TQvDrawServo> {
public:
    static const TClassInfo Info;
    TDataIServo();

    TDetailPath DetailFramePath;
    bool ForceShowDetail = false;

    QString DetailFrame() const override { return DetailFramePath; }
    TMenuRows MenuRows() override;

protected:
    std::vector<TLink> Links() override;
};
