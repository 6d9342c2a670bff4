// One discrete field as a lamp or a siren, or as two pictures of a list on the frame.
#pragma once

#include "frames/elements/equipment/mnemo_elem.h"
#include "frames/kernel/element.h"
#include "frames/pictures/picture_list.h"

FRAME_ENUM(TDPShowType, dpstPoint, dpstMegafon, dpstInvDPoint)

// Frame files call it TDPoint, which in the code is the name of the block.
class TPointLamp : public TProtoMnemoElem {
public:
    static const TClassInfo Info;
    TPointLamp() : TProtoMnemoElem(u"DPPix") {}

    bool State = false;
    TDPShowType DPShowType = dpstPoint;
    TRef<TEMFPictureList> PicList{*this};  // with a list the element's own pictures are not shown
    TPicImageName OnPicName, OffPicName;

    std::vector<int> Shown() const override;
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;
};

class TDataDPoint : public TBound<TPointLamp> {
public:
    static const TClassInfo Info;

    TFieldIdentity FieldIdentity{"DiscreteField", 1 << fdtBool};
    TDetailPath DetailFramePath;
    bool ForceShowDetail = false;

    void Loaded() override;
    TMenuRows MenuRows() override;
    QString DetailFrame() const override { return DetailFramePath; }

protected:
    std::vector<TLink> Links() override { return {{FieldIdentity.FieldName.Name, &State}}; }

private:
    QString oldFbName, oldFieldName;  // as older frames store them, with the block's number behind
};
