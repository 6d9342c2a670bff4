// Plant text as "plant build" makes an image of it: only such a plant can be saved by its server.
#pragma once

#include "blocks/register.h"
#include "plant/plant_text.h"

inline QByteArray BuiltImage(const QString& text) {
    RegisterBlocks();
    TProject project;
    const TProjectScope bound(&project);
    BuildPlant(project, text.split(u'\n'), QString());
    return project.Save();
}
