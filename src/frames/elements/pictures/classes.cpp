#include "frames/elements/classes.h"

#include "frames/elements/pictures/meta_image.h"
#include "frames/pictures/image_list.h"

TClasses PictureClasses() {
    return {&TEMFPictureList::Info, &TImageList::Info, &TQvImageList::Info, &TMetaImage::Info};
}
