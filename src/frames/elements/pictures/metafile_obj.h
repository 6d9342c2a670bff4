// An element that shows one of several pictures of the folder Lib, by a state. Which file stands for which state is the
// engineer's to change; an heir brings files of its own and tells what each state means.
#pragma once

#include <span>

#include "frames/kernel/window_elem.h"
#include "frames/pictures/image_storage.h"

struct TStateImage {
    const char16_t *File, *Meaning;
};

template <class TBase>
class TStatePictures : public TBase {
public:
    QStringList ImageNames;

    int State() const { return state; }
    void SetState(int index);  // one that has no picture changes nothing
    QString StateInfo(int index) const;

    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;

protected:
    explicit TStatePictures(std::span<const TStateImage> states);
    void DrawImage(QPainter& p, int index) const;
    void ImagesSet() { images.clear(); }

private:
    const std::span<const TStateImage> states;
    int state = 0;
    mutable std::vector<TImgStorage::TPicture> images;  // loaded when they are first seen
};
extern template class TStatePictures<TWindowElem>;
extern template class TStatePictures<TGraphicElem>;

// With a window of its own, above the painted elements.
class TMetaFileObj : public TStatePictures<TWindowElem> {
public:
    static const TClassInfo Info;
    bool IsOpaque() const override { return false; }

protected:
    using TStatePictures::TStatePictures;
};

// Painted by its parent.
class TGraphicMetaFileObj : public TStatePictures<TGraphicElem> {
public:
    static const TClassInfo Info;

protected:
    using TStatePictures::TStatePictures;
};
