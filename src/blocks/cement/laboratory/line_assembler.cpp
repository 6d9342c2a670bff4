#include "blocks/cement/laboratory/line_assembler.h"

#include <utility>

#include "base/text.h"

std::optional<TLineAssembler::TLine> TLineAssembler::Take(char byte) {
    silence.Start();
    const size_t code = quint8(byte);
    if (code >= controls.size()) {
        controls.reset();
        if (buffer.size() < MaxLength)
            buffer += byte;
        else
            overflow = true;
        return {};
    }
    const bool endsLine = controls.none() || controls[code];
    if (endsLine) controls.reset();
    controls.set(code);
    return endsLine ? std::optional(Complete()) : std::nullopt;
}

std::optional<TLineAssembler::TLine> TLineAssembler::TakeSilence(quint32 pause) {
    if (pause == 0 || !silence.Running() || silence.Elapsed() < pause) return {};
    controls.reset();
    return buffer.isEmpty() ? std::nullopt : std::optional(Complete());
}

TLineAssembler::TLine TLineAssembler::Complete() {
    silence.Reset();
    return {From1251(std::exchange(buffer, {})), std::exchange(overflow, false)};
}
