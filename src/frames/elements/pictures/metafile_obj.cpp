#include "frames/elements/pictures/metafile_obj.h"

template <class TBase>
TStatePictures<TBase>::TStatePictures(std::span<const TStateImage> states) : states(states) {
    this->Width = 50, this->Height = 70;
    for (const TStateImage& s : states) ImageNames << QString::fromUtf16(s.File);
}

template <class TBase>
void TStatePictures<TBase>::SetState(int index) {
    if (index == state || index < 0 || index >= ImageNames.size()) return;
    state = index;
    this->Changed();
}

template <class TBase>
QString TStatePictures<TBase>::StateInfo(int index) const {
    return index >= 0 && index < int(states.size()) ? QString::fromUtf16(states[size_t(index)].Meaning) : QString();
}

template <class TBase>
void TStatePictures<TBase>::DrawImage(QPainter& p, int index) const {
    if (images.empty())
        for (const QString& name : ImageNames) images.push_back(ImageStorage.GetImage(name));
    if (index < int(images.size()) && images[size_t(index)]) images[size_t(index)]->Draw(p, this->ClientRect());
}

template <class TBase>
void TStatePictures<TBase>::Paint(QPainter& p) {
    DrawImage(p, state);
    if (this->IsDesigning()) DrawDesignFrame(p, this->ClientRect());
}

template <class TBase>
void TStatePictures<TBase>::PaintBlank(QPainter& p) {
    constexpr int largest = 2000;
    const QSize size = this->ClientRect().size();
    if (size.isEmpty() || size.width() > largest || size.height() > largest) return TBase::PaintBlank(p);
    QPixmap picture(size);
    picture.fill(Qt::transparent);
    {
        QPainter on(&picture);
        DrawImage(on, 0);
    }
    DrawSilhouette(p, picture, this->ClientRect());
}

template class TStatePictures<TWindowElem>;
template class TStatePictures<TGraphicElem>;

const TClassInfo TMetaFileObj::Info = Published<TMetaFileObj>(
    "TMetaFileObj", TWindowElem::Info, {P<&TMetaFileObj::ImageNames, &TMetaFileObj::ImagesSet>("ImageNames")});
const TClassInfo TGraphicMetaFileObj::Info = Published<TGraphicMetaFileObj>(
    "TGraphicMetaFileObj", TGraphicElem::Info,
    {P<&TGraphicMetaFileObj::ImageNames, &TGraphicMetaFileObj::ImagesSet>("ImageNames")});
