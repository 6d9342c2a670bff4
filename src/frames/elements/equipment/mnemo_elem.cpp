#include "frames/elements/equipment/mnemo_elem.h"

#include "base/bytes.h"
#include "base/format.h"
#include "frames/kernel/stored_image.h"

namespace {

// A BMP file has no half-transparent pixels, so the edges of a picture are blended with the usual grey of a frame.
QByteArray AsBitmap(const QPixmap& picture) {
    constexpr QRgb nothing = 0xFFFF00FF;
    const QImage shape = picture.toImage().convertToFormat(QImage::Format_ARGB32);
    QImage image(shape.size(), QImage::Format_RGB32);
    image.fill(clBtnFace.Q());
    QPainter(&image).drawImage(0, 0, shape);
    for (int y = 0; y < shape.height(); ++y)
        for (int x = 0; x < shape.width(); ++x)
            if (qAlpha(shape.pixel(x, y)) < 64) image.setPixel(x, y, nothing);
    image.setPixel(0, shape.height() - 1, nothing);  // this corner tells which colour is left out
    return BitmapFile(image.convertToFormat(QImage::Format_RGB888));
}

}  // namespace

TProtoMnemoElem::TProtoMnemoElem(QStringView set, bool isDefault)
    : TProtoMnemoElem(*FindDefaultImageList(set), isDefault) {}

TProtoMnemoElem::TProtoMnemoElem(const TDefaultImageList& set, bool isDefault)
    : DefultPictures(isDefault), defaults(set) {
    Width = defaults.Size.width(), Height = defaults.Size.height();
    LoadDefaultPictures();
}

void TProtoMnemoElem::LoadDefaultPictures() {
    pictures.clear();
    for (int i = 0; i < defaults.Count; ++i) pictures.push_back({defaults.PictureName(i).toString(), {}, {}, i});
}

void TProtoMnemoElem::RestoreDefaults() {
    LoadDefaultPictures();
    DefultPictures = true;
    Changed();
}

void TProtoMnemoElem::LoadPicture(int i, const QByteArray& bitmap) {
    const QImage image = QImage::fromData(bitmap, "BMP");
    if (image.isNull()) throw EValue(u"Файл не является изображением BMP"_s);
    pictures[size_t(i)] = {PictureName(i), bitmap, QPixmap::fromImage(WithoutBackground(image))};
    DefultPictures = false;
}

void TProtoMnemoElem::AddPicture(const QString& name) {
    pictures.push_back({name, {}, {}});
    DefultPictures = false;
}

void TProtoMnemoElem::DeletePicture(int i) {
    if (i < 0 || i >= PictureCount()) throw EError(u"Ошибка удаления картинки"_s);
    pictures.erase(pictures.begin() + i);
    DefultPictures = false;
}

void TProtoMnemoElem::ExchangePictures(int i, int k) {
    if (i == k) return;
    std::swap(pictures[size_t(i)], pictures[size_t(k)]);
    DefultPictures = false;
}

void (*TProtoMnemoElem::EditPictures)(TProtoMnemoElem&) = nullptr;

TMenuRows TProtoMnemoElem::DesignRows() {
    return {{defaults.EditorCaption.toString(), [this] { EditPictures(*this); }, EditPictures != nullptr}};
}

QByteArray TProtoMnemoElem::PictureFile(int i) const {
    const TPicture& picture = pictures[size_t(i)];
    return picture.Default < 0 ? picture.File : AsBitmap(defaults.Picture(picture.Default));
}

QPixmap TProtoMnemoElem::GetPicture(int i, qreal pixelRatio) const {
    if (i < 0 || i >= PictureCount()) return {};
    const TPicture& picture = pictures[size_t(i)];
    return picture.Default >= 0 ? defaults.Picture(picture.Default, pixelRatio) : picture.Image;
}

void TProtoMnemoElem::PaintPictures(QPainter& p) const {
    for (const int i : Shown()) p.drawPixmap(0, 0, Picture(i, p));
}

void TProtoMnemoElem::Paint(QPainter& p) {
    PaintPictures(p);
    if (IsDesigning()) DrawDesignFrame(p, ClientRect());
}

void TProtoMnemoElem::PaintBlank(QPainter& p) {
    const std::vector<int> shown = Shown();
    DrawSilhouette(p, shown.empty() ? QPixmap() : Picture(shown[0], p), ClientRect());
}

// int32 count, then int32 size and file of each; nothing while the pictures are those of the program.
QByteArray TProtoMnemoElem::BitMaps() const {
    if (DefultPictures) return {};
    TByteWriter block;
    block.I32(PictureCount());
    for (int i = 0; i < PictureCount(); ++i) {
        const QByteArray file = PictureFile(i);
        block.I32(qint32(file.size()));
        block.Bytes(file);
    }
    return block.Release();
}

void TProtoMnemoElem::ReadBitMaps(const QByteArray& block) {
    if (DefultPictures) return LoadDefaultPictures();
    TByteReader r(block);
    const qint32 count = r.I32();
    if (count < 0 || count > r.Left() / 4) throw EValue(u"Рисунки повреждены"_s);
    std::vector<TPicture> read{size_t(count)};
    for (TPicture& picture : read) {
        picture.File = r.Take(r.I32()).toByteArray();
        if (picture.File.isEmpty()) continue;
        const QImage image = QImage::fromData(picture.File, "BMP");
        if (image.isNull())
            TellDamage(Format(u"Рисунок %d повреждён", &picture - read.data()));
        else
            picture.Image = QPixmap::fromImage(WithoutBackground(image));
    }
    if (read.size() < size_t(defaults.Count)) read.resize(size_t(defaults.Count));
    pictures = std::move(read);
}

TValue TProtoMnemoElem::BitMapNames() const {
    TValueList names;
    for (const TPicture& picture : pictures) names.Values.push_back(picture.Name);
    return names;
}

void TProtoMnemoElem::ReadBitMapNames(const TValue& value) {
    const QStringList names = value.Texts();
    if (names.size() > PictureCount()) throw EValue(u"Имён больше, чем рисунков"_s);
    for (qsizetype i = 0; i < names.size(); ++i) pictures[size_t(i)].Name = names[i];
}

const TClassInfo TProtoMnemoElem::Info =
    Published<TProtoMnemoElem>("TProtoMnemoElem", TShape::Info,
                               {
                                   P<&TProtoMnemoElem::DefultPictures>("DefultPictures").Always().Last(),
                                   P<&TProtoMnemoElem::BitMaps, &TProtoMnemoElem::ReadBitMaps>("BitMaps")
                                       .Always()
                                       .Last()
                                       .When<&TProtoMnemoElem::HasPictures>(),
                                   P<&TProtoMnemoElem::BitMapNames, &TProtoMnemoElem::ReadBitMapNames>("BitMapNames")
                                       .Always()
                                       .Last()
                                       .When<&TProtoMnemoElem::HasPictures>(),
                               });
