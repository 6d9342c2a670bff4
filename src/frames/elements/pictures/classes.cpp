#include "frames/elements/classes.h"

#include "frames/elements/pictures/discrete_picture.h"
#include "frames/elements/pictures/unit_picture.h"
#include "frames/pictures/image_list.h"

TClasses PictureClasses() {
    return {&TEMFPictureList::Info, &TImageList::Info,  &TQvImageList::Info, &TMetaImage::Info,
            &TData_Valve::Info,     &TData_Motor::Info, &TVOLQDVImage::Info, &TVOLQBoolImg::Info};
}
