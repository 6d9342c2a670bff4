// A library "mixing" that calls a dose that is no number a success, answers an unknown code, and can be made to wait.
#include <atomic>

#include "mixing/entries.h"

namespace {

TUseMode useModes[BlendPoolCount];
float volumes[BlendPoolCount];
std::atomic<bool> held = false;

}  // namespace

extern "C" {

void Hold(bool on) {
    held = on;
    held.notify_all();
}

std::uint8_t PutPoolsPtr(TPoolRecord* const*) {
    return 1;
}
TUseMode* GetBlendCompUseMode() {
    return useModes;
}
float* GetBlendV() {
    return volumes;
}
void PutTCardPtr(const TTechCardRecord*) {}
std::uint8_t MixBlend(std::int32_t) {
    return 9;
}
std::uint8_t MixOptBlend(std::int32_t) {
    held.wait(true);
    volumes[0] = NAN;
    return mixDone;
}
}
