// The fields and the references of the basin manager.
#include "blocks/cement/manager/basin_manager.h"
#include "blocks/cement/manager/row_ranges.h"
#include "blocks/operator/inputs.h"
#include "blocks/operator/menus.h"

namespace {

std::vector<TFieldRow> ManagerFields() {
    using T = TSiloComplex;
    static const TValueNames modes{{u"Шихтовка"_s, u"Поток"_s, u"Порция"_s}, {}};
    const auto spare = [](const QString& name, TDataType type) { return ViewField<&T::Reserv>(name, name, type); };
    const auto last = [](const QString& oxide) {
        return ViewField<&T::LastOxide>(u"Last"_s + oxide, Format(u"Последнее данное от LabX(%s)", oxide), dtComputed);
    };
    return {spare(u"RESERV8"_s, dtStatus),
            spare(u"RESERV9"_s, dtComputed),
            F<&T::SampleNameLock>(u"SampleNameLock"_s, u"Блокировка ввода имени анализа"_s, dtComputed),
            F<&T::OnWrongName>(u"OnWrongName"_s, u"Введен неверный анализ"_s, dtComputed),
            last(u"Ca"_s),
            last(u"Fe"_s),
            last(u"Si"_s),
            last(u"Al"_s),
            last(u"Mg"_s),
            last(u"S"_s),
            last(u"K"_s),
            F<&T::LibIsNotInited>(u"LibIsNotInited"_s, u"Библиотека не инициализирована"_s, dtAlarm),
            F<&T::CalcId>(u"CalcId"_s, u"Архивный идентификатор"_s, dtSavedStatus),
            F<&T::InpParamsLock>(u"InpParamsLock"_s, u"Блокировка ввода бассейнов"_s, dtStatus),
            F<&T::CalcFinished>(u"CalcFinished"_s, u"Признак окончания расчета"_s, dtStatus),
            F<&T::CalcResult>(u"CalcResult"_s, u"Результат расчета смеси"_s, dtStatus),
            F<&T::UseFileLogging>(u"UseFileLogging"_s, u"Производить запись параметров в файл"_s, dtTuning),
            F<&T::OnHandAN>(u"OnHandAN"_s, u"Признак ручного ввода анализа"_s, dtStatus),
            F<&T::CurSiloIdent>(u"CurSiloIdent"_s, u"Идентификатор текущего бассейна(GlobalId)"_s, dtComputed),
            spare(u"RESERV4"_s, dtStatus),
            spare(u"RESERV5"_s, dtStatus),
            F<&T::FlowClcVol>(u"FlowClcVol"_s, u"Расчетный объем поточной корректировки"_s, dtTuning),
            F<&T::FlowVolTRHLD>(u"FlowVolTRHLD"_s, u"Запас на порционную корректировку"_s, dtTuning),
            F<&T::MenuCalcType>(u"MenuCalcType"_s, u"Тип расчета"_s, dtStatus),
            F<&T::SiloName>(u"SiloName"_s, u"Наименование текущего бассейна"_s, dtStatus),
            F<&T::MinSinkVolume>(u"MinSinkVolume"_s, u"Минимальный сливаемый объем"_s, dtTuning),
            F<&T::NoCorBas>(u"NoCorBas"_s, u"Отсутствует бассейн для корректировки"_s, dtStatus),
            F<&T::NoVBas>(u"NoVBas"_s, u"Отсутствует сливаемый бассейн"_s, dtStatus),
            F<&T::NoAvailVolume>(u"NoAvailVolume"_s, u"Суммарное количество дозировок превышает,допустимый объем"_s,
                                 dtStatus),
            F<&T::NoAvailWrkBas>(u"NoAvailWrkBas"_s, u"Отсутствуют свободные расчетные бассейны"_s, dtStatus),
            F<&T::CplxType>(u"CplxType"_s, u"Тип"_s, dtEditor).Names(modes)};
}

// A reference that takes blocks of its member's own type.
template <auto M>
TRefRow PartnerRef(const QString& name, const QString& caption, TRefAccess access) {
    using TPartner = std::remove_pointer_t<typename TMemberOf<decltype(M)>::Value>;
    return R<M>(rkFB, name, caption, access).Target(TPartner::StaticInfo().Key);
}

template <TOxide Oxide>
TRefRow OxideInputRef(const QString& name, const QString& caption) {
    return ElementRef<&TSiloComplex::OxideIn, Oxide>(rkFB, name, caption, acRequired)
        .Target(TFBInpFP::StaticInfo().Key);
}

std::vector<TRefRow> ManagerRefs() {
    using T = TSiloComplex;
    std::vector<TRefRow> refs{
        PartnerRef<&T::CalcBtn>(u"CalcBtn"_s, u"Кнопка расчета смеси"_s, acOptional),
        R<&T::DosesAgr>(rkFB, u"Doses"_s, u"Набор дозировок"_s, acRequired).Target(fkAggregate),
        R<&T::CardsAgr>(rkFB, u"TechCards"_s, u"Набор технологических карт"_s, acRequired).Target(fkAggregate),
        PartnerRef<&T::LabX>(u"LabX"_s, u"Прибор LabX"_s, acOptional),
        PartnerRef<&T::SimLabXBtn>(u"SimLabXBtn"_s, u"Кнопка имитации прихода данных от LabX"_s, acOptional),
        PartnerRef<&T::NameSample>(u"NameSample"_s, u"Элемент ввода имени образца"_s, acRequired),
        PartnerRef<&T::WetIn>(u"Wet"_s, u"Элемент ввода влажности"_s, acRequired),
        PartnerRef<&T::DensIn>(u"Dens"_s, u"Элемент ввода плотности"_s, acRequired),
        OxideInputRef<oxCa>(u"Ca"_s, u"Элемент ввода кальция"_s),
        OxideInputRef<oxFe>(u"Fe"_s, u"Элемент ввода для железа"_s),
        OxideInputRef<oxSi>(u"Si"_s, u"Элемент ввода для кремния"_s),
        OxideInputRef<oxAl>(u"Al"_s, u"Элемент ввода для алюминия"_s),
        OxideInputRef<oxMg>(u"Mg"_s, u"Элемент ввода для магния"_s),
        OxideInputRef<oxS>(u"S"_s, u"Элемент ввода для серы"_s),
        OxideInputRef<oxK>(u"K"_s, u"Элемент ввода для калия"_s),
        PartnerRef<&T::CurLev>(u"CurLev"_s, u"Элемент ввода уровня"_s, acRequired),
        PartnerRef<&T::BtnAccept>(u"BtnAccept"_s, u"Кнопка принятия данных бассейна"_s, acOptional),
        PartnerRef<&T::CalcTypeMenu>(u"CalcTypeMenu"_s, u"Меню выбора типа расчета"_s, acOptional),
        PartnerRef<&T::CardsMenu>(u"CardsMenu"_s, u"Меню технологических карт"_s, acOptional),
        PartnerRef<&T::CurVol>(u"CurVol"_s, u"Элемент ввода объема"_s, acOptional),
        PartnerRef<&T::AvgBtn>(u"AvgBtn"_s, u"Кнопка усреднения"_s, acOptional),
        PartnerRef<&T::FrIn>(u"FrBtn"_s, u"Элемент ввода для тонкости"_s, acRequired),
        PartnerRef<&T::FabIn>(u"FABBtn"_s, u"Элемент ввода для растекаемости"_s, acRequired),
        SpareRef(u"reserv1"_s),
        SpareRef(u"reserv2"_s),
        SpareRef(u"reserv3"_s)};
    AddRefRange<&T::Places>(refs, rkFB, {}, {}, {fkTypeGroup, grBasins});
    return refs;
}

}  // namespace

TTypeDesc TSiloComplex::Describe() {
    return {.Key = kySiloComplex, .Fields = ManagerFields(), .Refs = ManagerRefs(), .OwnRefsOnly = true};
}
