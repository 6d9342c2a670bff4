#include "frames/elements/classes.h"

#include "frames/elements/pictures/animate.h"
#include "frames/elements/pictures/discrete_picture.h"
#include "frames/elements/pictures/unit_picture.h"
#include "frames/pictures/image_list.h"

TClasses PictureClasses() {
    return {
        {TEMFPictureList::Info, PalettePage::Invisible, u"Список МетаИзображений"},
        {TImageList::Info, PalettePage::Invisible, u"Список Изображений"},
        {TQvImageList::Info, PalettePage::Invisible, u"Список Изображений2"},
        {TMetaImage::Info, PalettePage::Plant, u"Рисунок"},
        {TData_Valve::Info, PalettePage::Units, u"Клапан"},
        {TData_Motor::Info, PalettePage::Units, u"Мотор"},
        {TVOLQDVImage::Info, PalettePage::Units, u"Дискретная катринка"},
        {TVOLQBoolImg::Info, PalettePage::Units, u"Дискретная катринка 2"},
        {TDataAnimate::Info, PalettePage::Plant, u"Динамический элемент"},
    };
}
