#include "frames/elements/pictures/meta_image.h"

void TVOLQMetaFile::DrawPicture(QPainter& p, const TPicRef& ref) const {
    if (const TMetaFileEx* picture = ref.Picture()) picture->Draw(p, ClientRect());
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
}

const TClassInfo TVOLQMetaFile::Info = Published<TVOLQMetaFile>("TVOLQMetaFile", TWindowElem::Info, {});

const TClassInfo TMetaImage::Info =
    Published<TMetaImage>("TMetaImage", TVOLQMetaFile::Info, {P<&TMetaImage::Picture>("Picture")});
