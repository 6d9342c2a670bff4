// The drawings behind default_pictures.h, a file for each piece of equipment. A picture is drawn at its own size; where
// an element shows several, each leaves open what the others tell.
#pragma once

#include <span>

#include "frames/pictures/art/marks.h"

namespace Art {

struct TStatePicture {
    const char16_t* Name;
    void (*Draw)(QPainter& p);
};

extern const std::span<const TStatePicture> MotorPictures, StatusMotorPictures, ValvePictures, PlainValvePictures,
    PointPictures, ServoPictures, PidValvePictures, PidPictures, FeederPictures;

}  // namespace Art
