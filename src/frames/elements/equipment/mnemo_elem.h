// The base of equipment that shows its state by pictures: one for what it does, others on top for what else is to be
// said. An heir names its set of pictures and tells which of them to show.
//
// The pictures are those of the program until an engineer gives an element its own; only then the frame file holds any.
#pragma once

#include "frames/elements/library/shape.h"
#include "frames/pictures/default_pictures.h"

class TProtoMnemoElem : public TShape {
public:
    static const TClassInfo Info;

    bool DefultPictures;  // spelled as frame files have it

    int PictureCount() const { return int(pictures.size()); }
    const QString& PictureName(int i) const { return pictures[size_t(i)].Name; }
    void RestoreDefaults();

    virtual std::vector<int> Shown() const = 0;  // the lowest first
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;

protected:
    explicit TProtoMnemoElem(QStringView defaults, bool isDefault = true);

private:
    struct TPicture {
        QString Name;
        QByteArray File;  // a bitmap; empty: that of the program, or none
        QPixmap Image;
        int Default = -1;
    };
    QPixmap Picture(int i, const QPainter& p) const;
    void LoadDefaultPictures();
    bool HasPictures() const { return !pictures.empty(); }
    QByteArray BitMaps() const;
    void ReadBitMaps(const QByteArray& block);
    TValue BitMapNames() const;
    void ReadBitMapNames(const TValue& names);

    const TDefaultImageList& defaults;
    std::vector<TPicture> pictures;
};
