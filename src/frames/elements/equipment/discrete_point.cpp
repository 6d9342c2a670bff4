#include "frames/elements/equipment/discrete_point.h"

std::vector<int> TDPoint::Shown() const {
    enum { dpLampOn, dpLampOff, dpSirenOn, dpSirenOff };
    if (DPShowType == dpstMegafon) return {State ? dpSirenOn : dpSirenOff};
    return {State != (DPShowType == dpstInvDPoint) ? dpLampOn : dpLampOff};
}

void TDPoint::Paint(QPainter& p) {
    if (!PicList) return TProtoMnemoElem::Paint(p);
    if (const TMetaFileEx* picture = PicList->GetPicture(PicList->IndexOfName(State ? OnPicName : OffPicName)))
        picture->Draw(p, ClientRect());
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
}

void TDPoint::PaintBlank(QPainter& p) {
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

const TClassInfo TDPoint::Info = Published<TDPoint>("TDPoint", TProtoMnemoElem::Info, {});

const TClassInfo TDataDPoint::Info = Published<TDataDPoint>("TDataDPoint", TDPoint::Info,
                                                            {
                                                                P<&TDataDPoint::oldFbName>("FbName").Old(),
                                                                P<&TDataDPoint::oldFieldName>("FieldName").Old(),
                                                                P<&TDPoint::PicList>("PicList"),
                                                                P<&TDPoint::OnPicName>("OnPicName"),
                                                                P<&TDPoint::OffPicName>("OffPicName"),
                                                                P<&TDataDPoint::FieldIdentity>("FieldIdentity"),
                                                                P<&TDataDPoint::DetailFramePath>("DetailFramePath"),
                                                                P<&TDPoint::DPShowType>("DPShowType"),
                                                                P<&TDataDPoint::ForceShowDetail>("ForceShowDetail"),
                                                            });
