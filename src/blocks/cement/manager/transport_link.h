// A link of the slurry's way through the works: a vector of the five things that slurry is made of.
#pragma once

#include "engine/param_vector.h"

class TFBQMdl final : public TFBType<TFBQMdl, TFBVectorBase> {
public:
    static TTypeDesc Describe() {
        return {{fkParamVector, 2},
                fbNoFlags,
                {Ingredient<1>(u"Lm"_s, u"Мел"_s), Ingredient<2>(u"Cl"_s, u"Глиняный шлам"_s),
                 Ingredient<3>(u"Fe"_s, u"Огарки"_s), Ingredient<4>(u"Osh"_s, u"Зола"_s),
                 Ingredient<5>(u"W"_s, u"Вода"_s)}};
    }

private:
    template <int N>
    static TFieldRow Ingredient(const QString& name, const QString& caption) {
        return FieldAt(name, caption, dtSavedStatus, fdtFloat,
                       [](TFB& fb) { return static_cast<TFBQMdl&>(fb).Element(N); });
    }
};
