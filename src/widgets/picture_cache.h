// Small pictures that are dear to make and often painted. Qt's own cache is switched off (startup/program.cpp).
#pragma once

#include <functional>

#include <QPixmap>

QPixmap CachedPicture(const QString& key, const std::function<QPixmap()>& make);  // for the window thread
