#include "frames/pictures/default_pictures.h"

#include <algorithm>
#include <map>
#include <vector>

#include "base/text.h"
#include "frames/pictures/art/sets.h"

namespace {

struct TSet {
    TDefaultImageList List;
    std::span<const Art::TStatePicture> Pictures;
};

const std::vector<TSet>& Sets() {
    using namespace Art;
    const auto set = [](QStringView name, QSize size, std::span<const TStatePicture> pictures,
                        QStringView editor = u"Редактор прототипа") {
        return TSet{{name, size, int(pictures.size()), editor}, pictures};
    };
    static const std::vector<TSet> sets = {
        set(u"ValveDefaultPics", {60, 60}, PlainValvePictures),
        set(u"DPointDefPics", {60, 60}, PointPictures.first(2)),
        set(u"MotorDefPics", {60, 50}, MotorPictures),
        set(u"FeederDefPics", {60, 60}, FeederPictures),
        set(u"ServoDefPics", {30, 30}, ServoPictures, u"Редактор SERVO"),
        set(u"VLVPics", {60, 60}, ValvePictures, u"Редактор клапана"),
        set(u"MotorPix", {60, 50}, MotorPictures, u"Редактор мотора"),
        set(u"DPPix", {60, 60}, PointPictures, u"Редактор дискретной точки"),
        set(u"StatMotorPix", {60, 50}, StatusMotorPictures, u"Статусный мотор"),
        set(u"PIDPix", {60, 100}, PidPictures, u"ПИД-Регулятор"),
        set(u"PIDVLVPix", {60, 50}, PidValvePictures, u"ПИД-клапан"),
    };
    return sets;
}

const TSet* Find(QStringView name) {
    const auto found =
        std::find_if(Sets().begin(), Sets().end(), [&](const TSet& s) { return SameText(s.List.Name, name); });
    return found == Sets().end() ? nullptr : &*found;
}

}  // namespace

const TDefaultImageList* FindDefaultImageList(QStringView name) {
    const TSet* set = Find(name);
    return set ? &set->List : nullptr;
}

QStringView TDefaultImageList::PictureName(int i) const {
    return Find(Name)->Pictures[size_t(i)].Name;
}

QPixmap TDefaultImageList::Picture(int i, qreal ratio) const {
    static std::map<std::tuple<QStringView, int, qreal>, QPixmap> drawn;
    QPixmap& picture = drawn[{Name, i, ratio}];
    if (picture.isNull()) {
        picture = QPixmap(Size * ratio);
        picture.setDevicePixelRatio(ratio);
        picture.fill(Qt::transparent);
        QPainter p(&picture);
        p.setRenderHint(QPainter::Antialiasing);
        Find(Name)->Pictures[size_t(i)].Draw(p);
    }
    return picture;
}
