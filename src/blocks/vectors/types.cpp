#include "blocks/families.h"
#include "blocks/vectors/conversions.h"
#include "blocks/vectors/debounce.h"
#include "blocks/vectors/limits.h"
#include "blocks/vectors/masks.h"
#include "blocks/vectors/pulses.h"
#include "blocks/vectors/reference_vector.h"
#include "blocks/vectors/running_time.h"
#include "blocks/vectors/universal_vector.h"
#include "engine/registry.h"

void RegisterVectorTypes() {
    RegisterFBType<TFBUniVector>();
    RegisterFBType<TFBRefVector>();
    RegisterFBType<TFBVSet>();
    RegisterFBType<TFBTOn>();
    RegisterFBType<TFBOnTime>();
    RegisterFBType<TFBSOnTime>();
    RegisterFBType<TFBLCnt>();
    RegisterFBType<TFBCnt2>();
    RegisterFBType<TFBInvE>();
    RegisterFBType<TFBEnumOR>();
    RegisterFBType<TFBSetOR>();
    RegisterFBType<TFBSetAND>();
    RegisterFBType<TFBMinMax>();
    RegisterFBType<TFBFltr>();
    RegisterFBType<TFBI2W>();
    RegisterFBType<TFBW2I>();
}
