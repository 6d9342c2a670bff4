// The small silent clips that frames play: AVI files whose pictures are uncompressed or run-length coded (RLE8).
#pragma once

#include <memory>
#include <vector>

#include <QImage>

struct TAviClip {
    std::vector<QImage> Pictures;  // at least one, all of one size
    int Interval = 100;            // milliseconds from one to the next
};

TAviClip ReadAviClip(QByteArrayView file);  // throws for a file that is damaged, coded otherwise or too large
// Elements that play the same file share its pictures. Throws EInOutError with the file's name.
std::shared_ptr<const TAviClip> LoadAviClip(const QString& fileName);
