// Reading a picture file that an engineer or a frame brings.
#pragma once

#include <QImage>

QImage ReadImage(QByteArray file, const char* format = nullptr);  // null when it is damaged; one too large throws
