#include "engine/field_vector.h"

#include "engine/project.h"

TFBVect* FieldVectorOf(const TProject& project, int id) {
    return dynamic_cast<TFBVect*>(project.FBByGlobalId(id));
}
