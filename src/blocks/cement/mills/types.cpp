#include "blocks/cement/mills/cement_complex.h"
#include "blocks/cement/mills/cement_mill.h"
#include "blocks/cement/mills/cement_silo.h"
#include "blocks/cement/mills/dosed_mill.h"
#include "blocks/cement/mills/grade.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterMillTypes() {
    RegisterFBTypes<TCementMark, TCemSiloDemo, TCemMillDemo, TCemComplexDemo, TTrvMill>();
}
