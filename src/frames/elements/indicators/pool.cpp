#include "frames/elements/indicators/pool.h"

#include <cmath>

#include "frames/elements/fields/input_links.h"

int TCustomDataPool2::LevelPixels() const {
    const double range = double(Max) - Min;
    const double shown = !IsDesigning() ? level : range > 0 ? std::nearbyint(range / 2) : 0;
    const double pixels = range == 0 ? 0 : Height * shown / range;
    return pixels >= Height ? Height : pixels > 0 ? int(std::lrint(pixels)) : 0;
}

void TCustomDataPool2::Paint(QPainter& p) {
    if (isInRepair) {
        p.fillRect(ClientRect(), clGray);
        p.setPen(QPen(Qt::black, 2));
        p.drawRect(ClientRect().adjusted(1, 1, -1, -1));
        p.drawLine(0, 0, Width, Height);
        p.drawLine(0, Height, Width, 0);
    } else {
        const int top = ShowType == bstFilling ? Height - LevelPixels() : LevelPixels();
        p.fillRect(ClientRect(), BGColor);
        p.fillRect(QRect(0, top, Width, Height - top), isOverfilled ? OverFill : isFilling ? FillColor : OkColor);
    }
    PaintEdge(p);
}

// Hatched, since a plain empty bar would read as an empty basin.
void TCustomDataPool2::PaintBlank(QPainter& p) {
    p.fillRect(ClientRect(), BGColor);
    p.fillRect(ClientRect(), QBrush(clBtnShadow.Q(), Qt::BDiagPattern));
    PaintEdge(p);
}

void TCustomDataPool2::PaintEdge(QPainter& p) const {
    p.setPen(clGray.Q());
    p.drawRect(ClientRect().adjusted(0, 0, -1, -1));
}

TDataPool2::TDataPool2() {
    for (TFieldIdentity* link : Identities())
        link->CheckFieldName = [](QStringView path) { return KindOfTag(path) != fdtUnknown; };
}

std::vector<TLink> TDataPool2::Links() {
    if (IsDesigning()) return {};  // the engineer sees a sample
    return {TLink(ValueID.FittingPath(), &level).Needed(),
            {RepairID.FittingPath(), &isInRepair},
            {FillId.FittingPath(), &isFilling},
            {OverFillId.FittingPath(), &isOverfilled}};
}

void TDataPool2::CheckDesign(QStringList& problems) {
    if (Min == Max) problems << u"Минимальное значение не должно быть равно максимальному."_s;
    if (Min > Max) problems << u"Минимальное значение не должно быть больше максимального."_s;
    for (const TFieldIdentity* link : Identities())
        if (link->IsBroken()) problems << WrongBindingText(*link);
}

const TClassInfo TCustomDataPool2::Info =
    Published<TCustomDataPool2>("TCustomDataPool2", TWindowElem::Info,
                                {
                                    P<&TCustomDataPool2::BGColor>("BGColor"),
                                    P<&TCustomDataPool2::OkColor>("OkColor"),
                                    P<&TCustomDataPool2::FillColor>("FillColor"),
                                    P<&TCustomDataPool2::OverFill>("OverFill"),
                                    P<&TCustomDataPool2::ShowType>("ShowType").Always(),
                                    P<&TCustomDataPool2::Max>("Max").Always(),
                                    P<&TCustomDataPool2::Min>("Min").Always(),
                                    P<&TCustomDataPool2::CurValue>("CurValue").Always(),
                                });
const TClassInfo TDataPool2::Info = Published<TDataPool2>("TDataPool2", TCustomDataPool2::Info,
                                                          {
                                                              P<&TDataPool2::ValueID>("ValueID"),
                                                              P<&TDataPool2::RepairID>("RepairID"),
                                                              P<&TDataPool2::FillId>("FillId"),
                                                              P<&TDataPool2::OverFillId>("OverFillId"),
                                                              P<&TDataPool2::DeadRestID>("DeadRestID"),
                                                          });
