// What a basin complex declares: fields, built-in members, messages, and what the project check says of it.
#include <bit>

#include "base/format.h"
#include "blocks/cement/basins/basin_complex.h"
#include "blocks/cement/basins/mechanism.h"
#include "blocks/cement/built_in_members.h"
#include "blocks/operator/inputs.h"
#include "blocks/operator/menus.h"
#include "engine/original.h"
#include "engine/project.h"

namespace {

TFieldRow ReserveRow(int number) {
    const QString name = Format(u"RESERV%d", number);
    return FieldAt(name, name, dtStatus, fdtBool,
                   [](TFB& fb) -> void* { return &static_cast<TBasComplex&>(fb).Reserve; });
}

void* FirstEightMills(TFB& fb) {
    static_assert(std::endian::native == std::endian::little);
    return &static_cast<TBasComplex&>(fb).Mills;
}

}  // namespace

TTypeDesc TBasComplex::Describe() {
    static const TValueNames access{{u"Разрешен"_s, u"Запрещен"_s}, {}},
        cardAccess{{u"Разрешена"_s, u"Запрещена"_s}, {}}, byHand{{u"Запрешено"_s, u"Разрешено"_s}, {}};
    return {
        .Key = kyBasComplex,
        .Fields =
            {F<&TBasComplex::VIMs>(u"VIMs"_s, u"Важные сообщения от бассейнов"_s, dtStatus),
             F<&TBasComplex::AVBH>(u"AVBH"_s, u"Множество битов-указателей заполненных ВБ"_s, dtStatus),
             F<&TBasComplex::GBLoad>(u"GBLoad"_s, u"Бит-указатель ГБ, в который идет слив"_s, dtStatus),
             F<&TBasComplex::SinkVBs>(u"SinkVBs"_s, u"Битовая маска вертикальных бассейнов-участников дозирования"_s,
                                      dtStatus),
             F<&TBasComplex::SinkCandidats>(u"SinkCandidats"_s,
                                            u"Битовая маска,неслитых вертикальных бассейнов, участников дозирования"_s,
                                            dtStatus),
             ReserveRow(2),
             F<&TBasComplex::Pumps>(u"Pumps"_s, u"Битовая маска включенных мельничных насосов"_s, dtStatus),
             F<&TBasComplex::VMills>(u"VMills"_s, u"Суммарная производительность помола"_s, dtStatus),
             F<&TBasComplex::nFillVBs>(u"nFillVBs"_s, u"Количество полностью ВБ полностью открытых на подачу."_s,
                                       dtStatus),
             ReserveRow(1),
             F<&TBasComplex::NewAnalys>(u"NewAnalys"_s, u"Извещение о новом анализе."_s, dtStatus).Names(NoYes),
             F<&TBasComplex::InpQuit>(u"InpQuit"_s, u"Извещение о состоявшемся вводе данных."_s, dtStatus),
             F<&TBasComplex::InpAcsHand>(u"InpAcsHand"_s, u"pEdRow^ в состоянии _Steady."_s, dtStatus).Names(access),
             F<&TBasComplex::InpAcsVdoses>(u"InpAcsVdoses"_s, u"Задача расчета смеси."_s, dtStatus).Names(access),
             F<&TBasComplex::InpAcsNameAn>(u"InpAcsNameAn"_s, u"Корректировка имени образца."_s, dtStatus)
                 .Names(access),
             F<&TBasComplex::InpAcsOxids>(u"InpAcsOxids"_s, u"Ввод оксидов."_s, dtStatus).Names(access),
             F<&TBasComplex::InpAcsTK>(u"InpAcsTK"_s, u"Корректировка технологической карты."_s, dtStatus)
                 .Names(cardAccess),
             F<&TBasComplex::Tst>(u"Tst"_s, u"Тест PPS"_s, dtStatus),
             F<&TBasComplex::StatPumpGBA>(u"StatPumpGBA"_s, u"Состояние насоса ГБА"_s, dtStatus).Names(BasinOffOn),
             F<&TBasComplex::TechCardIndex>(u"TechCardIndex"_s, u"Индекс технологической карты"_s, dtSetPoint),
             F<&TBasComplex::GBAOpenWaitTime>(u"GBAOpenWaitTime"_s,
                                              u"Время ожидания открытия бассейна агитатора(сек.)"_s, dtTuning),
             F<&TBasComplex::GBOpenWaitTime>(u"GBOpenWaitTime"_s,
                                             u"Время ожидания открытия горизонтального бассейна(сек.)"_s, dtTuning),
             F<&TBasComplex::CloseGBIfGBAClosed>(u"CloseGBIfGBAClosed"_s, u"Закрывать ГБ если насос ГБА не включен"_s,
                                                 dtSetPoint),
             F<&TBasComplex::SIM>(u"SIM"_s, u"Режим имитации 0 - нет имитации"_s, dtEditor),
             FieldAt(u"Mills"_s, u"Множество битов-указателей включенных мельниц"_s, dtEditor, fdtByte,
                     FirstEightMills),
             ReserveRow(9),
             ReserveRow(10),
             F<&TBasComplex::HandOxidInput>(u"HandOxidInput"_s, u"Ручное изменение данных о хим.составе смеси"_s,
                                            dtStatus)
                 .Names(byHand),
             ReserveRow(3),
             ReserveRow(4),
             ReserveRow(5),
             ReserveRow(6),
             F<&TBasComplex::ShiftStartDateTime>(u"ShiftStartDateTime"_s, u"Дата-время начала смены."_s, dtStatus),
             F<&TBasComplex::ShiftEndDateTime>(u"ShiftEndDateTime"_s, u"Дата-время окончания смены."_s, dtStatus),
             F<&TBasComplex::DosingInProgress>(u"DosingInProgress"_s, u"Производится дозирование"_s, dtStatus),
             F<&TBasComplex::LoadId>(u"LoadId"_s, u"Идентификатор текущей отгрузки(Не изменять)"_s, dtSavedStatus),
             F<&TBasComplex::DosingFinished>(u"DosingFinished"_s, u"Событие окончания процесса дозирования"_s,
                                             dtStatus)},
        .Refs = {R<&TBasComplex::TechCards>(rkFB, u"TechCards"_s, u"Набор технологических карт"_s, acRequired)
                     .Target(fkAggregate),
                 R<&TBasComplex::DoseSet>(rkFB, u"DoseSet"_s, u"Набор дозировок для бассейнов"_s, acRequired)
                     .Target(fkAggregate)},
        .OwnRefsOnly = true};
}

void TBasComplex::Constructed() {
    constexpr auto number = TFBInpFP::StaticInfo, button = TFBBtn::StaticInfo;
    static constexpr TBuiltInMember builtIn[] = {{u"EdHm", number},
                                                 {u"EdWet", number},
                                                 {u"EdDens", number},
                                                 {u"EdPPP", number},
                                                 {u"EdTK", TFBMenuDin::StaticInfo},
                                                 {u"VDose2", number},
                                                 {u"VDose3", number},
                                                 {u"VDose4", number},
                                                 {u"VDose5", number},
                                                 {u"VDose6", number},
                                                 {u"OPMenu", TFBMenuSt::StaticInfo},
                                                 {u"NameAn", TFBInpStr::StaticInfo},
                                                 {u"Ca", number},
                                                 {u"Fe", number},
                                                 {u"Si", number},
                                                 {u"Al", number},
                                                 {u"Mg", number},
                                                 {u"S", number},
                                                 {u"K", number},
                                                 {u"edKH", number},
                                                 {u"edP", number},
                                                 {u"edN", number},
                                                 {u"HA702", TPls::StaticInfo},
                                                 {u"HP307", TMechSt::StaticInfo},
                                                 {u"SB001", button},
                                                 {u"EdInpVOL", number},
                                                 {u"AlarmStop", button},
                                                 {u"DeadRestInp", number}};
    static_assert(std::size(builtIn) == cxDeadRestInp);
    TTableAgr::Constructed();
    MakeBuiltInMembers(*this, builtIn);
    if (TMechSt* agitatorPump = BuiltInMember<TMechSt>(*this, cxHP307)) agitatorPump->Typ = TMechSt::pump;
}

void TBasComplex::WireInputs() {
    const auto number = [this](int member, int input, const TBool* lock = nullptr) {
        WireInput(BuiltInMember<TFBInpFP>(*this, member), &InpQuit, input, lock);
    };
    number(cxEdHm, inpEmptiness);
    number(cxEdInpVOL, inpVolume);
    number(cxDeadRestInp, inpDeadRest);
    for (const int member : {cxEdWet, cxEdDens, cxEdPPP}) number(member, inpValue);
    for (int member = cxFirstOxide; member < cxEdKH; ++member) number(member, inpValue, &InpAcsOxids);
    for (int slot = 0; slot < DoseInputCount; ++slot) number(cxFirstDose + slot, inpFirstDose + slot);
    for (const int member : {cxEdKH, cxEdP, cxEdN}) WireInput(BuiltInMember<TFBInpFP>(*this, member), nullptr, inpNone);
    WireInput(BuiltInMember<TFBMenuSt>(*this, cxOPMenu), nullptr, inpNone);
    WireInput(BuiltInMember<TFBInpStr>(*this, cxNameAn), &InpQuit, inpSampleName, &InpAcsNameAn);
    WireInput(BuiltInMember<TFBBtn>(*this, cxSB001), &InpQuit, inpWetAndDensity);
    if (TFBMenuDin* cards = BuiltInMember<TFBMenuDin>(*this, cxEdTK)) cards->Table = TechCards;
}

void TBasComplex::InitFieldState(int n) {
    TTableAgr::InitFieldState(n);
    if (IsField<&TBasComplex::InpAcsOxids, &TBasComplex::HandOxidInput>(n)) States[size_t(n - 1)].Archive = true;
}

QString TBasComplex::ValueName(int n, const TFieldValue& value) const {
    return IsField<&TFBObj::Command>(n) ? QString() : TTableAgr::ValueName(n, value);
}

std::optional<TMsgInfo> TBasComplex::MessageInfo(int n) const {
    static constexpr struct {
        quint8 Level;
        const char16_t* Text;
    } messages[] = {
        {2, u"Сообщение, которое не должно быть видно."},
        {3, u"Не подготовлен ни один вертикальный бассейн."},
        {3, u"Не подготовлен ни один горизонтальный бассейн."},
        {3, u"Дозировки не заполнены."},
        {3, u"Не выполнены условия для оптимального расчета смеси."},
        {3, u"Не выбран режим расчета(Смесь/Оптимальная смесь.)"},
        {3, u"Имя образца задано неверно."},
        {3, u"Недостаточно материала для дозирования."},
        {5, u"Невозможно инициализировать технологическую карту."},
        {5, u"Неизвестное событие ввода."},
        {3, u"Не выполнены условия для работы комплекса бассейнов."},
        {3, u"Расчеты смеси успешно выполнены."},
        {3,
         u"Открыта выпускная задвижка бассейна \n\r"
         u"в который должен быть произведен слив."},
        {3, u"Рассчетное решение не найдено."},
        {3, u"Расчет не выполнен.Общий объем компонентов = 0."},
        {3, u""},
        {3, u"Расчет не выполнен.Минимальное отклонение меньше 0."},
        {3, u"Сумма процентных содержаний оксидов превышает 100."},
        {6, u"Нет емкости для замола."},
        {3, u"Процесс дозирования уже запущен."},
        {3, u"Процесс дозирования не запущен."},
        {3,
         u"Выполнение расчета смеси невозможно т.к. \n\r"
         u"один из бассейнов участников дозирования\n\r"
         u"сливается авансом."},
    };
    static_assert(std::size(messages) == xmDrainedInAdvance + 1);
    if (n < 0 || n > xmDrainedInAdvance) return {};
    return TMsgInfo{messages[n].Level, QString::fromUtf16(messages[n].Text)};
}

QString TBasComplex::CheckConfig() {
    QString found;
    const TBasComplex& table = OriginalOf(*this);  // a working copy has no members
    if (!TechCards) AddLine(found, u"Неопределена ссылка на агрегат <набор технологических карт>"_s);
    if (!DoseSet) AddLine(found, u"Неопределена ссылка на агрегат <набор дозировок бассейнов>"_s);
    if (table.basins.size() != table.rows.size())
        AddLine(found, u"В комплексе бассейнов ФБ-элементом таблицы должен быть бассейн"_s);
    // The dose inputs and the mixing library know a basin by its row.
    constexpr struct {
        TBasType Kind;
        int First, Last;
    } places[] = {{basVertical, 1, 5}, {basHorizontal, 6, 9}, {basAgitator, 10, 10}, {basCalculated, 11, 11}};
    const TRawSilo* result = table.BasinOfRow(TBlendJob::ResultPool + 1);
    const bool mayBeSpare = result && result->BasType == basCalculated;  // where a smaller department has no basin
    for (int row = 1; const TRawSilo* basin : table.basins) {
        for (const auto& [kind, first, last] : places)
            if (basin->BasType == kind && (row < first || row > last) && !(kind == basCalculated && mayBeSpare))
                AddLine(found, Format(u"Бассейн %s стоит в строке %d, а должен стоять в строках с %d по %d",
                                      basin->Name(), row, first, last));
        ++row;
    }
    for (const TRawSilo* one : table.basins)
        for (const TRawSilo* other : table.basins) {
            const QString english = one->EngName.trimmed();
            if (one == other || english.isEmpty() || !SameText(english, other->EngName.trimmed())) continue;
            AddLine(found, u"В комплексе бассейнов не должно быть двух"_s);
            AddLine(found, u" бассейнов с одинаковыми английскими названиями"_s);
            AddLine(found, Format(u"Бассейн %s и бассейн %s", one->Name(), other->Name()));
        }
    if (!Project() || !Project()->Shifts) AddLine(found, u"Отсутвует ФБ \"Рабочие смены\""_s);
    return found.isEmpty() ? found : JoinLines(Project() ? Project()->GetFullFBName(this) : Name(), found);
}
