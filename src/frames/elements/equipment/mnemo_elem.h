// The base of equipment that shows its state by pictures: one for what it does, others on top for what else is to be
// said. An heir names its set of pictures and tells which of them to show.
//
// The pictures are those of the program until an engineer gives an element its own; only then the frame file holds any.
#pragma once

#include "frames/elements/library/shape.h"
#include "frames/pictures/default_pictures.h"

// What the designer's picture editor may do with an element's pictures.
enum TEditorOption : quint16 {
    eoAdd = 1,
    eoDelete = 2,
    eoUp = 4,
    eoDown = 8,
    eoToEnd = 0x10,
    eoToBeginning = 0x20,
    eoSave = 0x40,
    eoRename = 0x80,
    eoRestore = 0x100,
    eoLoad = 0x400,
};

class TProtoMnemoElem : public TShape {
public:
    static const TClassInfo Info;

    bool DefultPictures;  // spelled as frame files have it

    int PictureCount() const { return int(pictures.size()); }
    const QString& PictureName(int i) const { return pictures[size_t(i)].Name; }
    QPixmap GetPicture(int i, qreal pixelRatio = 1) const;  // null where there is none
    QByteArray PictureFile(int i) const;                    // as a bitmap

    // The work of the picture editor. All but the first two make the pictures the frame's own.
    void RestoreDefaults();
    void RenamePicture(int i, const QString& name) { pictures[size_t(i)].Name = name; }
    void LoadPicture(int i, const QByteArray& bitmap);  // throws EValue
    void AddPicture(const QString& name);
    void DeletePicture(int i);
    void ExchangePictures(int i, int k);

    // The states of equipment know their pictures by place, so the list itself is left alone.
    virtual quint16 EditorOptions() const { return eoRestore | eoLoad; }
    static void (*EditPictures)(TProtoMnemoElem& element);  // installed by the designer
    TMenuRows DesignRows() override;

    virtual std::vector<int> Shown() const = 0;  // the lowest first
    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;

protected:
    explicit TProtoMnemoElem(QStringView defaults, bool isDefault = true);
    explicit TProtoMnemoElem(const TDefaultImageList& defaults, bool isDefault = true);
    void PaintPictures(QPainter& p) const;  // without the designer's outline

private:
    struct TPicture {
        QString Name;
        QByteArray File;  // a bitmap; empty: that of the program, or none
        QPixmap Image;
        int Default = -1;
    };
    QPixmap Picture(int i, const QPainter& p) const { return GetPicture(i, p.device()->devicePixelRatioF()); }
    void LoadDefaultPictures();
    bool HasPictures() const { return !pictures.empty(); }
    QByteArray BitMaps() const;
    void ReadBitMaps(const QByteArray& block);
    TValue BitMapNames() const;
    void ReadBitMapNames(const TValue& names);

    const TDefaultImageList& defaults;
    std::vector<TPicture> pictures;
};
