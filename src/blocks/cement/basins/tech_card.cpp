#include "blocks/cement/basins/tech_card.h"

TTypeDesc TBCTechCard::Describe() {
    return {kyTechCard,
            fbNoFlags,
            {F<&TBCTechCard::CaLB>(u"CaLB"_s, u"Нижняя граница содержания кальция"_s, dtSetPoint),
             F<&TBCTechCard::SiLb>(u"SiLb"_s, u"Нижняя граница содержания кремния"_s, dtSetPoint),
             F<&TBCTechCard::AlLB>(u"AlLB"_s, u"Нижняя граница содержания алюминия"_s, dtSetPoint),
             F<&TBCTechCard::MgLB>(u"MgLB"_s, u"Нижняя граница содержания магния"_s, dtSetPoint),
             F<&TBCTechCard::KLB>(u"KLB"_s, u"Нижняя граница содержания калия"_s, dtSetPoint),
             F<&TBCTechCard::SLB>(u"SLB"_s, u"Нижняя граница содержания серы"_s, dtSetPoint),
             F<&TBCTechCard::FeLB>(u"FeLB"_s, u"Нижняя граница содержания железа"_s, dtSetPoint),
             F<&TBCTechCard::CaHB>(u"CaHB"_s, u"Верхняя граница содержания кальция"_s, dtSetPoint),
             F<&TBCTechCard::SiHB>(u"SiHB"_s, u"Верхняя граница содержания кремния"_s, dtSetPoint),
             F<&TBCTechCard::AlHB>(u"AlHB"_s, u"Верхняя граница содержания алюминия"_s, dtSetPoint),
             F<&TBCTechCard::MgHB>(u"MgHB"_s, u"Верхняя граница содержания магния"_s, dtSetPoint),
             F<&TBCTechCard::KHB>(u"KHB"_s, u"Верхняя граница содержания калия"_s, dtSetPoint),
             F<&TBCTechCard::SHB>(u"SHB"_s, u"Верхняя граница содержания серы"_s, dtSetPoint),
             F<&TBCTechCard::FeHB>(u"FeHB"_s, u"Верхняя граница содержания железа"_s, dtSetPoint),
             F<&TBCTechCard::prKH>(u"prKH"_s, u"Модуль KH"_s, dtSetPoint),
             F<&TBCTechCard::prP>(u"prP"_s, u"Модуль P"_s, dtSetPoint),
             F<&TBCTechCard::prN>(u"prN"_s, u"Модуль N"_s, dtSetPoint),
             F<&TBCTechCard::DevKH>(u"DevKH"_s, u"Отклонение модуля KH"_s, dtSetPoint),
             F<&TBCTechCard::DevP>(u"DevP"_s, u"Отклонение модуля P"_s, dtSetPoint),
             F<&TBCTechCard::DevNN>(u"DevNN"_s, u"Отклонение модуля N"_s, dtSetPoint)}};
}

std::span<const TTableColumn> TBCTechCard::GetTableRef() const {
    constexpr quint32 blue = 0xFF0000, white = 0xFFFFFF;
    static const TTableColumn columns[] = {
        {quint8(FieldNo<&TBCTechCard::CaLB>()), u"Ca НГ"_s, u"%"_s, blue},
        {quint8(FieldNo<&TBCTechCard::CaHB>()), u"Ca ВГ"_s, u"%"_s, white},
        {quint8(FieldNo<&TBCTechCard::SiLb>()), u"Si НГ"_s, u"%"_s, blue},
        {quint8(FieldNo<&TBCTechCard::SiHB>()), u"Si ВГ"_s, u"%"_s, white},
        {quint8(FieldNo<&TBCTechCard::AlLB>()), u"Al НГ"_s, u"%"_s, blue},
        {quint8(FieldNo<&TBCTechCard::AlHB>()), u"Al ВГ"_s, u"%"_s, white},
        {quint8(FieldNo<&TBCTechCard::MgLB>()), u"Mg НГ"_s, u"%"_s, blue},
        {quint8(FieldNo<&TBCTechCard::MgHB>()), u"Mg ВГ"_s, u"%"_s, white},
        {quint8(FieldNo<&TBCTechCard::KLB>()), u"KL НГ"_s, u"%"_s, blue},
        {quint8(FieldNo<&TBCTechCard::KHB>()), u"KH ВГ"_s, u"%"_s, white},
        {quint8(FieldNo<&TBCTechCard::SLB>()), u"SL НГ"_s, u"%"_s, blue},
        {quint8(FieldNo<&TBCTechCard::SHB>()), u"SH ВГ"_s, u"%"_s, white},
        {quint8(FieldNo<&TBCTechCard::FeLB>()), u"Fe НГ"_s, u"%"_s, blue},
        {quint8(FieldNo<&TBCTechCard::FeHB>()), u"Fe ВГ"_s, u"%"_s, white},
        {quint8(FieldNo<&TBCTechCard::prKH>()), u"prKH"_s, {}, blue},
        {quint8(FieldNo<&TBCTechCard::prP>()), u"prP"_s, {}, white},
        {quint8(FieldNo<&TBCTechCard::prN>()), u"prNN"_s, {}, blue},
        {quint8(FieldNo<&TBCTechCard::DevKH>()), u"DevKH"_s, {}, white},
        {quint8(FieldNo<&TBCTechCard::DevP>()), u"DevP"_s, {}, blue},
        {quint8(FieldNo<&TBCTechCard::DevNN>()), u"DevNN"_s, {}, white},
    };
    return columns;
}

TTechCardRecord TBCTechCard::Record() const {
    return {{CaLB, SiLb, AlLB, MgLB, KLB, SLB, FeLB},
            {CaHB, SiHB, AlHB, MgHB, KHB, SHB, FeHB},
            prKH,
            prP,
            prN,
            DevKH,
            DevP,
            DevNN};
}
