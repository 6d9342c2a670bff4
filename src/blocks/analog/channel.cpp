#include "blocks/analog/channel.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "engine/device.h"
#include "engine/naming.h"
#include "engine/registry.h"

TAnalogScale TAnalogScale::Of(quint16& adMin, quint16& adMax, float& xbMin, float& xbMax) {
    if (adMin == adMax) adMax = Narrow<quint16>(adMin + 1);
    if (xbMin == xbMax) xbMax = xbMin + 1;
    return {FDiv(double(xbMax) - double(xbMin), double(adMax) - double(adMin)), adMin, double(xbMin)};
}

quint16 TAnalogScale::Limited(double codes, int offset) {
    if (!std::isfinite(codes)) ThrowOutOfRange();
    return quint16(std::clamp(std::nearbyint(codes) + offset, 0.0, 65535.0));
}

std::optional<TModuleRange> ModuleRangeOf(const TFB& fb, int reference) {
    TDevice* dev = fb.Device();
    Assert(dev);
    TFBAddr a = fb.RefAt(reference);
    const TFB* target = dev->FBByAddr(a);
    if (target && FBInTypeGroup(*target, grLinkedContainers)) {
        a = target->RefAt(int(a.Field));
        target = dev->FBByAddr(a);
    }
    if (!target || !(target->Is(kyCodeInputs) || target->Is(kyCodeOutputs))) return {};
    const auto code = [target](QStringView name) {
        return int(IntegerValue(target->FieldAddr(target->FieldNumberByName(name)), fdtWord));
    };
    const int shift = target->FieldNumberByName(u"IsWord") && code(u"IsWord") & 0xFF ? 0 : 0x8000;
    return TModuleRange{target, code(u"MinValue") ^ shift, code(u"MaxValue") ^ shift};
}

void CheckModuleRange(const TFB& fb, int reference, int adMin, int adMax, QString& text) {
    const auto range = ModuleRangeOf(fb, reference);
    if (!range) return;
    if (adMin < range->Min)
        AddLine(
            text,
            Format(
                u"В %s минимум диапазона показаний АД (%d) должна быть БОЛЬШЕ (или равен) минимума диапазона %s (%d)",
                DescribeFB(&fb), adMin, DescribeFB(range->Module), range->Min));
    if (range->Max < adMax)
        AddLine(
            text,
            Format(
                u"В %s максимум диапазона показаний АД (%d) должна быть МЕНЬШЕ (или равен) максимума диапазона %s (%d)",
                DescribeFB(&fb), adMax, DescribeFB(range->Module), range->Max));
}
