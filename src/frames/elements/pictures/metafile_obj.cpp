#include "frames/elements/pictures/metafile_obj.h"

TMetaFileObj::TMetaFileObj(std::span<const TStateImage> states) : states(states) {
    Width = 50, Height = 70;
    for (const TStateImage& s : states) ImageNames << QString::fromUtf16(s.File);
}

void TMetaFileObj::SetState(int index) {
    if (index == state || index < 0 || index >= ImageNames.size()) return;
    state = index;
    Changed();
}

QString TMetaFileObj::StateInfo(int index) const {
    return index >= 0 && index < int(states.size()) ? QString::fromUtf16(states[size_t(index)].Meaning) : QString();
}

void TMetaFileObj::DrawImage(QPainter& p, int index) const {
    if (images.empty())
        for (const QString& name : ImageNames) images.push_back(ImageStorage.GetImage(name));
    if (index < int(images.size()) && images[size_t(index)]) images[size_t(index)]->Draw(p, ClientRect());
}

void TMetaFileObj::Paint(QPainter& p) {
    DrawImage(p, state);
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
}

void TMetaFileObj::PaintBlank(QPainter& p) {
    constexpr int largest = 2000;
    if (Width <= 0 || Height <= 0 || Width > largest || Height > largest) return TWindowElem::PaintBlank(p);
    QPixmap picture(Width, Height);
    picture.fill(Qt::transparent);
    {
        QPainter on(&picture);
        DrawImage(on, 0);
    }
    DrawSilhouette(p, picture, ClientRect());
}

const TClassInfo TMetaFileObj::Info = Published<TMetaFileObj>(
    "TMetaFileObj", TWindowElem::Info, {P<&TMetaFileObj::ImageNames, &TMetaFileObj::ImagesSet>("ImageNames")});
