#include "blocks/cement/laboratory/analysis_history.h"

#include <algorithm>
#include <bit>

#include "base/format.h"
#include "blocks/cement/element_field.h"
#include "blocks/cement/mills/mill_keys.h"
#include "engine/project.h"

const TValueNames AnalysisTypeNames{{u"  "_s, u"Гипс(SO3)"_s, u"Тонкость(R8)"_s, u"Добавки"_s}, {}};
const TValueNames AnalysisStateNames{{u"  "_s, u"Новый анализ"_s, u"Подтвержденный"_s, u"Отмененный"_s}, {}};

TDateTime TAnalysRec::Time() const {
    return std::bit_cast<TDateTime>(TimeLow | quint64(TimeHigh) << 32);
}

void TAnalysRec::SetTime(TDateTime time) {
    const auto bits = std::bit_cast<quint64>(time);
    TimeLow = quint32(bits);
    TimeHigh = quint32(bits >> 32);
}

TFbCache::TFbCache(TProject* project, TFBKey type) {
    if (!project) return;
    project->ForEachFB([&](TFB& fb) {
        if (fb.Is(type)) blocks[fb.GlobalId()] = &fb;
    });
}

TFB* TFbCache::ByNumber(quint16 id) const {
    const auto found = blocks.find(id);
    return found == blocks.end() ? nullptr : found->second;
}

TTypeDesc TFbAnalysManager::Describe() {
    std::vector<TFieldRow> rows{F<&TFbAnalysManager::CHID>(u"CHID"_s, u"Признак обновления"_s, dtStatus)};
    for (int n = 1; const TDataType type : {dtSetPoint, dtSetPoint, dtSetPoint, dtStatus, dtStatus}) {
        const QString name = Format(u"RESERV%d", n++);
        rows.push_back(FieldAt(name, name, type, fdtBool,
                               [](TFB& fb) -> void* { return &static_cast<TFbAnalysManager&>(fb).reserve; }));
    }
    ForEachElement<std::tuple_size_v<TAnalysManager>>([&]<size_t I>() {
        const auto add = [&](auto field, QStringView name, const QString& caption) {
            rows.push_back(field(Format(u"%s%d", name, I), caption, dtStatus));
        };
        constexpr auto records = &TFbAnalysManager::Analyses;
        add(ElementField<records, I, &TAnalysRec::Type>, u"TypeKind", u"Тип и вид анализа"_s);
        add(ElementField<records, I, &TAnalysRec::MillSilo>, u"MillSilo", u"ID Мельницы и силоса"_s);
        add(ElementField<records, I, &TAnalysRec::TimeLow>, u"DTLOW", u"DTLOW"_s);
        add(ElementField<records, I, &TAnalysRec::TimeHigh>, u"DTHiGH", u"DTHiGH;"_s);
        add(ElementField<records, I, &TAnalysRec::Mass>, u"Mass", u"Порция"_s);
        add(ElementField<records, I, &TAnalysRec::Percent>, u"Percent", u"Процентное содержание"_s);
    });
    return {{fkService, 17}, fbNoFlags, std::move(rows)};
}

// The first unused record makes room, else the oldest.
void TFbAnalysManager::AddAnalysis(quint16 mill, quint16 silo, TDateTime time, float mass) {
    const auto room = std::ranges::find(Analyses.begin(), Analyses.end() - 1, TAnalysRec::unused, &TAnalysRec::State);
    std::shift_right(Analyses.begin(), room + 1, 1);
    TAnalysRec& newest = Analyses.front();
    newest = {.Type = TAnalysRec::gypsum, .State = TAnalysRec::fresh, .Mass = mass, .Percent = TAnalysRec::NotEntered};
    newest.SetMillAndSilo(mill, silo);
    newest.SetTime(time);
    CountChange();
}

void TFbAnalysManager::Clear() {
    Analyses.fill({});
    CountChange();
}

void TFbAnalysManager::CountChange() {
    constexpr quint16 highest = 65534;
    CHID = CHID < highest ? quint16(CHID + 1) : 0;
}

TFbCache TFbAnalysManager::MillCache() const {
    return {Project(), kyCemMill};
}

TFbCache TFbAnalysManager::SiloCache() const {
    return {Project(), kyCemSilo};
}
