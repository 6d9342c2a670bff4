// Plays the commands of a metafile: EMF, and WMF with the placeable header that tells its size.
#pragma once

#include <QImage>

QSize MetafileSize(QByteArrayView file);               // in pixels; throws EValue when it is no metafile
void PlayMetafile(QByteArrayView file, QImage& onto);  // fills the image; commands that are damaged are left out
