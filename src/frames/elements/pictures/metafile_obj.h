// An element that shows one of several pictures of the folder Lib, by a state. Which file stands for which state is the
// engineer's to change; an heir brings files of its own and tells what each state means.
#pragma once

#include <span>

#include "frames/kernel/window_elem.h"
#include "frames/pictures/image_storage.h"

struct TStateImage {
    const char16_t *File, *Meaning;
};

class TMetaFileObj : public TWindowElem {
public:
    static const TClassInfo Info;

    QStringList ImageNames;
    bool IsOpaque() const override { return false; }

    int State() const { return state; }
    void SetState(int index);  // one that has no picture changes nothing
    QString StateInfo(int index) const;

    void Paint(QPainter& p) override;
    void PaintBlank(QPainter& p) override;

protected:
    explicit TMetaFileObj(std::span<const TStateImage> states);
    void DrawImage(QPainter& p, int index) const;

private:
    void ImagesSet() { images.clear(); }

    const std::span<const TStateImage> states;
    int state = 0;
    mutable std::vector<TImgStorage::TPicture> images;  // loaded when they are first seen
};
