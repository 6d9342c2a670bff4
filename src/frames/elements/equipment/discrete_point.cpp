#include "frames/elements/equipment/discrete_point.h"

std::vector<int> TPointLamp::Shown() const {
    enum { dpLampOn, dpLampOff, dpSirenOn, dpSirenOff };
    if (DPShowType == dpstMegafon) return {State ? dpSirenOn : dpSirenOff};
    return {State != (DPShowType == dpstInvDPoint) ? dpLampOn : dpLampOff};
}

void TPointLamp::Paint(QPainter& p) {
    if (!PicList) return TProtoMnemoElem::Paint(p);
    if (const TMetaFileEx* picture = PicList->GetPicture(PicList->IndexOfName(State ? OnPicName : OffPicName)))
        picture->Draw(p, ClientRect());
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
}

void TPointLamp::PaintBlank(QPainter& p) {
    PicList ? TControl::PaintBlank(p) : TProtoMnemoElem::PaintBlank(p);
}

// Older frames name the block and its field apart, or the whole field in place of the block.
void TDataDPoint::Loaded() {
    constexpr int dotsOfField = 3;
    const QStringList block = SplitWords(std::exchange(oldFbName, {}), u" ");
    const QString field = SplitWords(std::exchange(oldFieldName, {}), u" ").value(0, u"XI"_s);
    if (block.isEmpty() || !FieldIdentity.FieldName.IsEmpty()) return;
    const QString path = block[0].count(u'.') == dotsOfField ? block[0] : block[0] + u'.' + field;
    FieldIdentity.FieldName.Read(path + u' ' + block.value(1));
}

TMenuRows TDataDPoint::MenuRows() {
    const TFieldName& field = FieldIdentity.FieldName;
    return {DetailRow(field.Name.contains(u'.') ? field.Fb() : field.Name, ForceShowDetail), DetailFrameRow(*this)};
}

const TClassInfo TPointLamp::Info = Published<TPointLamp>("TDPoint", TProtoMnemoElem::Info, {});

const TClassInfo TDataDPoint::Info = Published<TDataDPoint>("TDataDPoint", TPointLamp::Info,
                                                            {
                                                                P<&TDataDPoint::oldFbName>("FbName").Old(),
                                                                P<&TDataDPoint::oldFieldName>("FieldName").Old(),
                                                                P<&TPointLamp::PicList>("PicList"),
                                                                P<&TPointLamp::OnPicName>("OnPicName"),
                                                                P<&TPointLamp::OffPicName>("OffPicName"),
                                                                P<&TDataDPoint::FieldIdentity>("FieldIdentity"),
                                                                P<&TDataDPoint::DetailFramePath>("DetailFramePath"),
                                                                P<&TPointLamp::DPShowType>("DPShowType"),
                                                                P<&TDataDPoint::ForceShowDetail>("ForceShowDetail"),
                                                            });
