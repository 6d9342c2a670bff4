// The small pictures that menus, tool bars and lists of the whole system share. Menu files name those of the main list
// by number, so a new one goes to its end.
#pragma once

#include <QIcon>

enum TSystemPictures : quint8 { SystemMain, SystemCheckBox, SystemFilters, SystemUserRights };

constexpr int DetailPicture = 0;  // in the main list: marks what opens details

int SystemPictureCount(TSystemPictures list);
QIcon SystemPicture(TSystemPictures list, int index);  // an empty one outside the list
