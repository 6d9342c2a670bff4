#include "blocks/cement/manager/blend_calc.h"

#include <algorithm>

#include "base/arithmetic.h"
#include "blocks/cement/manager/blend_log.h"
#include "blocks/cement/mixing_libraries.h"

namespace {

bool IsFiniteRecord(const TBlendRecord& r) {
    return r.Slurry().IsFinite() && std::isfinite(double(r.Volume) + r.MinVolume + r.AvailableVolume + r.WetMass +
                                                  r.DryMass + r.MinCriterion + r.MinX + r.MaxX);
}

}  // namespace

TBlendCalc& BlendCalc() {
    static TBlendCalc calculator;
    return calculator;
}

bool TBlendCalc::IsAvailable() {
    if (!library) library = LoadBlendMixing();
    return library.has_value();
}

std::uint8_t TBlendCalc::Calc(TCalcParam& param, bool log) {
    if (!IsAvailable()) return blendNoLibrary;
    if (param.Args.size() > MaxArgs) ThrowOutOfRange();
    std::optional<TBlendLog> record;
    if (log) record.emplace(param);

    param.Result = {};
    std::uint8_t code = blendException;
    try {
        code = CallLibrary(param);
    } catch (const std::exception& e) {
        if (record) record->AddException(QString::fromUtf8(e.what()));
    } catch (...) {  // a plant's own library may throw anything
        if (record) record->AddException({});
    }
    if (record) record->Finish(param, code);
    return code;
}

std::uint8_t TBlendCalc::CallLibrary(TCalcParam& param) const {
    TBlendEntry* const entries[] = {nullptr, library->MixBlend, library->OptBlendCorrection, library->OptFlowCorrection,
                                    library->OptFurneceCorrection};
    if (param.CalcType == calcNone || param.CalcType > calcBatching) return blendUnknownType;

    const size_t count = param.Args.size();
    std::array<TBlendRecord, MaxArgs + 1> records;
    for (size_t i = 0; i < count; ++i) records[i] = param.Args[i].Data;
    const std::uint8_t code =
        entries[param.CalcType](records.data(), int(count), param.TechCard ? &*param.TechCard : nullptr);
    if (code != mixDone) return code;
    if (!std::ranges::all_of(records, IsFiniteRecord)) return mixNoSolution;
    for (size_t i = 0; i < count; ++i) param.Args[i].Data = records[i];
    param.Result = records[count];
    return mixDone;
}
