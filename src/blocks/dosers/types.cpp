#include "blocks/dosers/driver.h"
#include "blocks/families.h"
#include "engine/registry.h"

void RegisterDoserTypes() {
    RegisterFBType<TFeeder>();
    RegisterFBType<TDriver>();
    RegisterFBType<TLLDriver>();
}
