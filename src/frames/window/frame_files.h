// Where frame files are found. Frames and menus name them without a folder; the folders of the plant's menu and main
// frame are searched too, once a program has added them.
#pragma once

#include <QString>

QString FindFrameFile(const QString& name);  // empty when there is none
void AddToSearchPath(const QString& folder);
