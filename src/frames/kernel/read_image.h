// Reading a picture file that an engineer or a frame brings.
#pragma once

#include <QImage>

// Null when it is damaged or of another format: some of those name further files, or unpack to gigabytes. One that is
// too large throws.
QImage ReadImage(QByteArray file, const char* format);
