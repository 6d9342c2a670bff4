// A library "blend_mixing" that throws, calls a dose that is no number a success, and answers a code of its own.
#include <stdexcept>

#include "mixing/entries.h"

extern "C" {

std::uint8_t MixBlend(TBlendRecord*, std::int32_t, const TTechCardRecord*) {
    throw std::runtime_error("out of order");
}
std::uint8_t OptBlendCorrection(TBlendRecord* records, std::int32_t, const TTechCardRecord*) {
    records[0].Volume = NAN;
    return mixDone;
}
std::uint8_t OptFlowCorrection(TBlendRecord*, std::int32_t, const TTechCardRecord*) {
    return 7;
}
std::uint8_t OptFurneceCorrection(TBlendRecord*, std::int32_t, const TTechCardRecord*) {
    return 7;
}
}
