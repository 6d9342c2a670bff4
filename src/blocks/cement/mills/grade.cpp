#include "blocks/cement/mills/grade.h"

TTypeDesc TCementMark::Describe() {
    return {{fkCement, 2},
            fbNoFlags,
            {F<&TCementMark::R8L>(u"R8L"_s, u"Нижняя граница остатка на сите 008"_s, dtTuning),
             F<&TCementMark::R8H>(u"R8H"_s, u"Верхняя граница остатка на сите 008"_s, dtTuning),
             F<&TCementMark::R2L>(u"R2L"_s, u"Нижняя граница остатка на сите 002"_s, dtTuning),
             F<&TCementMark::R2H>(u"R2H"_s, u"Верхняя граница остатка на сите 002"_s, dtTuning),
             F<&TCementMark::SL>(u"SL"_s, u"Нижняя граница удельной поверхности"_s, dtTuning),
             F<&TCementMark::SH>(u"SH"_s, u"Верхняя граница удельной поверхности"_s, dtTuning),
             F<&TCementMark::SO3L>(u"SO3L"_s, u"Нижняя граница содержания гипса"_s, dtTuning),
             F<&TCementMark::SO3H>(u"SO3H"_s, u"Верхняя граница содержания гипса"_s, dtTuning),
             F<&TCementMark::SlagH>(u"SlagH"_s, u"Верхняя граница содержания шлака"_s, dtTuning),
             F<&TCementMark::SlagL>(u"SlagL"_s, u"Нижняя граница содержания шлака"_s, dtTuning),
             F<&TCementMark::Dens>(u"Dens"_s, u"Удельный вес"_s, dtTuning)}};
}

std::span<const TTableColumn> TCementMark::GetTableRef() const {
    static const std::vector<TTableColumn> columns = [] {
        constexpr quint32 white = 0xFFFFFF, blue = 0xFF0000;
        std::vector<TTableColumn> list;
        for (const TFieldRow& row : StaticInfo().Fields) {
            const bool density = IsField<&TCementMark::Dens>(row.Number);
            list.push_back({row.Number, density ? u"Dens "_s : row.Name, density ? u"кг/куб.м"_s : u"%"_s,
                            row.Number % 2 ? white : blue});
        }
        return list;
    }();
    return columns;
}
