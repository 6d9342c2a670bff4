#include "frames/elements/pictures/discrete_picture.h"

#include "base/format.h"

namespace {

void CheckField(const TFieldIdentity& field, QStringList& problems) {
    const QString& name = field.FieldName.Name;
    if (!name.isEmpty() && KindOfTag(name) != fdtBool) problems << Format(u"%s - неверная привязка к полю", name);
}

constexpr TStateImage bunker[] = {{u"Bunker.emf", u"Неактивен"}, {u"Bunker.emf", u"Активен"}};

}  // namespace

TDiscreteImage::TDiscreteImage() : TMetaFileObj(bunker) {
    QObject::connect(&timer, &QTimer::timeout, [this] {
        isHidden = !isHidden;
        Changed();
    });
}

void TDiscreteImage::SetBlink(bool on) {
    if (period <= 0 || IsDesigning()) return;
    on ? timer.start(period) : timer.stop();
    isHidden = false;
}

void TDiscreteImage::SetBlinkPeriod(int ms) {
    period = ms;
    if (!IsReading()) Loaded();
}

void TDiscreteImage::Loaded() {
    isHidden = false;
    if (period > 0 && !IsDesigning())
        timer.start(period);
    else
        timer.stop();
}

void TDiscreteImage::Paint(QPainter& p) {
    if (!isHidden) TMetaFileObj::Paint(p);
}

void TDiscreteImage::CheckDesign(QStringList& problems) {
    CheckField(FieldName, problems);
}
void TDiscretePicture::CheckDesign(QStringList& problems) {
    CheckField(FieldName, problems);
}

const TClassInfo TVOLQDVImage::Info =
    Published<TVOLQDVImage>("TVOLQDVImage", TMetaFileObj::Info,
                            {
                                P<&TDiscreteImage::FieldName>("FieldName"),
                                P<&TDiscreteImage::Blink, &TDiscreteImage::SetBlink>("Blink"),
                                P<&TDiscreteImage::BlinkPeriod, &TDiscreteImage::SetBlinkPeriod>("BlinkPeriod"),
                            });

const TClassInfo TVOLQBoolImg::Info =
    Published<TVOLQBoolImg>("TVOLQBoolImg", TVOLQMetaFile::Info,
                            {
                                P<&TDiscretePicture::Transparent, &TDiscretePicture::TransparentSet>("Transparent")
                                    .Always()
                                    .When<&TDiscretePicture::IsTransparentSet>(),
                                P<&TDiscretePicture::FieldName>("FieldName"),
                                P<&TDiscretePicture::OnPic>("OnPic"),
                                P<&TDiscretePicture::OffPic>("OffPic"),
                            });
