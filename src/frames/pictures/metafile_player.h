// Plays the commands of a metafile: EMF, and WMF with the placeable header that tells its size.
#pragma once

#include <QImage>

QSize MetafileSize(QByteArrayView file);               // in pixels; throws EValue when it is no metafile
QImage PlayMetafile(QByteArrayView file, QSize size);  // transparent where nothing is drawn; skips damaged commands
