// What a basin declares: fields, references, columns, messages, and what the project check says of it.
#include "base/format.h"
#include "blocks/cement/basins/basin.h"
#include "blocks/cement/id_field.h"
#include "engine/project.h"

TTypeDesc TRawSilo::Describe() {
    constexpr TFBKey gateValve{fkUlu, 2}, pulses{fkPoint, 3};
    return {
        kyRawSilo,
        fbNoFlags,
        {F<&TRawSilo::Sim>(u"Sim"_s, u"Тип имитации сигнала"_s, dtEditor),
         F<&TRawSilo::D>(u"D"_s, u"Диаметр цилиндрической  части"_s, dtEditor),
         F<&TRawSilo::Hbas>(u"Hbas"_s, u"Полная высота бассейна"_s, dtEditor),
         F<&TRawSilo::Vcon>(u"Vcon"_s, u"Объем конусной части бассейна"_s, dtComputed),
         F<&TRawSilo::LLB>(u"LLB"_s, u"Минимально допустимая пустота"_s, dtTuning),
         F<&TRawSilo::Lhmg>(u"Lhmg"_s, u"Уровень включения гомогенизации"_s, dtTuning),
         F<&TRawSilo::Ltube>(u"Ltube"_s, u"Уровень начала цилиндрической части силоса"_s, dtEditor),
         F<&TRawSilo::WrongGBOpening>(u"WrongGBOpening"_s, u"Недопустимое открытие горизонтального бассейна на слив."_s,
                                      dtAlarm),
         F<&TRawSilo::VO>(u"VO"_s, u"Объем мертвого остатка"_s, dtTuning),
         F<&TRawSilo::DLest>(u"DLest"_s, u"НГ допустимых расхождений в измерении и оценке уровня"_s, dtTuning),
         F<&TRawSilo::DLLB>(u"DLLB"_s, u"НГ фиксации значимых изменений LCur"_s, dtTuning),
         F<&TRawSilo::DLcntHB>(u"DLcntHB"_s, u"ВГ паузы в значимых изменениях LCur (секунд)"_s, dtTuning),
         F<&TRawSilo::CloseLag>(u"CloseLag"_s, u"Настроечное время закрытия задвижки слива(для ВБ)"_s, dtTuning),
         F<&TRawSilo::DVSink>(u"DVSink"_s, u"Оценка среднечасового объема слива"_s, dtTuning),
         F<&TRawSilo::Repair>(u"Repair"_s, u"Признак ремонта"_s, dtTuning),
         F<&TRawSilo::IsLA>(u"IsLA"_s, u"Доверие к уровнемеру"_s, dtTuning),
         F<&TRawSilo::IsLS>(u"IsLS"_s, u"Доверие датчику переполнения"_s, dtTuning),
         F<&TRawSilo::BasType>(u"BasType"_s, u"Тип бассейна:Неопределен, ВБ, ГБ, ГБА, РБ-расчетный/спецанализ"_s,
                               dtEditor),
         F<&TRawSilo::ProbesFixed>(u"ProbesFixed"_s, u"Событие фиксации данных по анализам бассейна"_s, dtStatus),
         F<&TRawSilo::VDoseReal>(u"VDoseReal"_s, u"Объем шлама, предназначенный для слива"_s, dtStatus),
         F<&TRawSilo::DVcur>(u"DVcur"_s, u"Текущая оценка среднечасового изменения объема"_s, dtComputed),
         F<&TRawSilo::DLcnt>(u"DLcnt"_s, u"пауза в значимых изменениях LCur (секунд)"_s, dtComputed),
         F<&TRawSilo::LCalc>(u"LCalc"_s, u"Пустота по средней производительности мельниц"_s, dtComputed),
         F<&TRawSilo::LCur>(u"LCur"_s, u"Текущее верифицированное значение пустоты"_s, dtStatus),
         F<&TRawSilo::StatStr>(u"StatStr"_s, u"Символьное отображение статуса бассейна в таблице"_s, dtStatus),
         F<&TRawSilo::Ready>(u"Ready"_s, u"Степень готовности ВБ к сливу"_s, dtStatus),
         F<&TRawSilo::Vnet>(u"Vnet"_s, u"Объем шлама в бассейне, куб.м."_s, dtStatus),
         F<&TRawSilo::Vmax>(u"Vmax"_s, u"Допустимый объем заполнения бассейна, кубм"_s, dtStatus),
         F<&TRawSilo::VDose>(u"VDose"_s, u"Объем шлама, аргумент в задаче расчета смеси,куб.м."_s, dtStatus),
         F<&TRawSilo::VStop>(u"VStop"_s, u"Объем шлама, при котором слив из ВБ прекращается"_s, dtStatus),
         F<&TRawSilo::Step>(u"Step"_s, u"Текущая фаза"_s, dtStatus),
         F<&TRawSilo::Ca>(u"Ca"_s, u"Процентное содержание кальция(Ca) в шламе"_s, dtSetPoint),
         F<&TRawSilo::Fe>(u"Fe"_s, u"Процентное содержание железа(Fe) в шламе"_s, dtSetPoint),
         F<&TRawSilo::Si>(u"Si"_s, u"Процентное содержание кремния(Si) в шламе"_s, dtSetPoint),
         F<&TRawSilo::Al>(u"Al"_s, u"Процентное содержание алюминия(Al) в шламе"_s, dtSetPoint),
         F<&TRawSilo::Mg>(u"Mg"_s, u"Процентное содержание  магния (Mg) в шламе"_s, dtSetPoint),
         F<&TRawSilo::S>(u"S"_s, u"Процентное содержание  серы(S) в шламе"_s, dtSetPoint),
         F<&TRawSilo::K>(u"K"_s, u"Процентное содержание  калия (K) в шламе"_s, dtSetPoint),
         F<&TRawSilo::KH>(u"KH"_s, u"Коэффициент насыщения"_s, dtSetPoint),
         F<&TRawSilo::P>(u"P"_s, u"Глиноземный модуль"_s, dtSetPoint),
         F<&TRawSilo::N>(u"N"_s, u"Силикатный модуль"_s, dtSetPoint),
         F<&TRawSilo::Wet>(u"Wet"_s, u"Влажность материала в бассейне"_s, dtSetPoint),
         F<&TRawSilo::OptCrit>(u"OptCrit"_s, u"Комплексный критерий качества"_s, dtStatus),
         F<&TRawSilo::Dens>(u"Dens"_s, u"Плотность сырья"_s, dtSetPoint),
         F<&TRawSilo::PPP>(u"PPP"_s, u" "_s, dtSetPoint),
         F<&TRawSilo::T>(u"T"_s, u" "_s, dtSetPoint),
         F<&TRawSilo::Hman>(u"Hman"_s, u" "_s, dtSetPoint),
         F<&TRawSilo::ALeak>(u"ALeak"_s, u"Утечка шлама"_s, dtAlarm),
         F<&TRawSilo::AVHH>(u"AVHH"_s, u"Аварийное переполнение бассейна"_s, dtAlarm),
         F<&TRawSilo::AVCHH>(u"AVCHH"_s, u"Переполнение бассейна"_s, dtAlarm),
         F<&TRawSilo::ALSLA>(u"ALSLA"_s, u"Расхождение дискретного и аналогового уровней"_s, dtAlarm),
         F<&TRawSilo::BasState>(u"BasState"_s, u"Состояние бассейна"_s, dtStatus),
         F<&TRawSilo::MinSinkVolume>(u"MinSinkVolume"_s, u"Минимальный сливаемый объем"_s, dtTuning),
         F<&TRawSilo::HmState>(u"HmState"_s, u"Статус гомогенезации"_s, dtStatus),
         F<&TRawSilo::LeakCtrlTime>(u"LeakCtrlTime"_s, u"Переодичность контроля уровня на утечку.(Сек)"_s, dtTuning),
         F<&TRawSilo::LPrecTimeAgo>(u"LPrecTimeAgo"_s, u"Значение пустоты во время предыдущей проверки"_s, dtStatus),
         F<&TRawSilo::KnownLeak>(u"KnownLeak"_s, u"Допустимое значение утечки(м)за время контроля(LeakCtrlTime)"_s,
                                 dtTuning),
         F<&TRawSilo::StopVol>(u"StopVol"_s, u"Упреждение максимальной загрузки бассейна(для ВБ).м."_s, dtTuning),
         F<&TRawSilo::PassingMode>(u"PassingMode"_s, u"Оба клапана бассейна открыты"_s, dtAlarm),
         F<&TRawSilo::AVCHCPLX>(u"AVCHCPLX"_s, u"Комплексный признак переполнения бассейна"_s, dtAlarm),
         F<&TRawSilo::CanAcceptSludge>(u"CanAcceptSludge"_s, u"Признак допустимости заполнения бассейна"_s, dtStatus)
             .Names(NoYes),
         GlobalIdField<&TRawSilo::ID>(u"Глобальный идентификатор бассейна"_s),
         F<&TRawSilo::StableMeasureZone>(u"StableMeasureZone"_s, u"Зона стабильных измерений(для ВБ)"_s, dtTuning),
         F<&TRawSilo::TowerDiam>(u"TowerDiam"_s, u"Диаметр башни в центре бассейна(м)"_s, dtEditor),
         F<&TRawSilo::EngName>(u"EngName"_s,
                               u"Английское название бассейна(используемое для работы со спектрометром)"_s, dtTuningSU),
         F<&TRawSilo::DCon>(u"DCon"_s, u"Диаметр основания конической части(м)"_s, dtEditor),
         F<&TRawSilo::HMGCloseDelay>(u"HMGCloseDelay"_s,
                                     u"Задержка отключения гомогенезации при останове загрузки(сек)"_s, dtTuning),
         F<&TRawSilo::CLF>(u"CLF"_s, u"Коэффициент сглаживания уровня(значения от 0 до 1) "_s, dtTuning),
         F<&TRawSilo::TCLF>(u"TCLF"_s, u"Шаг сглаживания(Сек)"_s, dtTuning),
         F<&TRawSilo::DL_OK>(u"DL_OK"_s, u"Порог нелинейной фильтрации(Для ГБ)"_s, dtTuning),
         F<&TRawSilo::OutVBVolume>(u"OutVBVolume"_s, {}, dtStatus),
         F<&TRawSilo::FillingDone>(u"FillingDone"_s, u"Признак окончания загрузки(Вертикального бассейна)"_s, dtStatus),
         F<&TRawSilo::SunkGBVolume>(u"SunkGBVolume"_s, u"Объем слитый из горизонтального бассейна"_s, dtStatus),
         F<&TRawSilo::GbSinkDone>(u"GbSinkDone"_s, u"Признак окончания выгрузки горизонтального бассейна"_s, dtStatus),
         F<&TRawSilo::AdvSinkState>(u"AdvSinkState"_s, u"Состояние авансового слива(0-Нет,1-ГОТОВ,2-БЫЛ)"_s, dtStatus),
         F<&TRawSilo::DateStart>(u"DateStart"_s, u"Время начала дозирования бассейна"_s, dtStatus),
         F<&TRawSilo::DateEnd>(u"DateEnd"_s, u"Время окончания дозирования бассейна"_s, dtStatus),
         F<&TRawSilo::DestSilo>(u"DestSilo"_s, u"Идентификатор бассейна приемника"_s, dtStatus),
         F<&TRawSilo::DosingDone>(u"DosingDone"_s, u"Дозирование бассейна закончено"_s, dtStatus),
         F<&TRawSilo::DateGBStartSink>(u"DateGBStartSink"_s, u"Время начала слива горизонтального бассейна"_s,
                                       dtStatus),
         F<&TRawSilo::DateGBEndSink>(u"DateGBEndSink"_s, u"Время окончания слива горизонтального бассейна"_s,
                                     dtStatus)},
        {R<&TRawSilo::HI>(rkFloat, u"HI"_s, u"Показания уровнемера"_s, acOptional),
         R<&TRawSilo::PPS>(rkFB, u"PPS"_s, u"ППС"_s, acOptional).Target(pulses),
         R<&TRawSilo::SSL>(rkBool, u"SSL"_s, u"Сигнализатор ВГ загрузки"_s, acOptional),
         R<&TRawSilo::VLVIn>(rkFB, u"VLVIn"_s, u"Задвижка, управляющая подачей шлама в бассейн"_s, acOptional)
             .Target(gateValve),
         R<&TRawSilo::VLVOut>(rkFB, u"VLVOut"_s, u"Задвижка, управляющая сливом"_s, acOptional).Target(gateValve),
         R<&TRawSilo::Hmg>(rkFB, u"Hmg"_s, u"Устройство гомогенизации"_s, acOptional).Target(fkUlu),
         R<&TRawSilo::SinkStatus>(rkBool, u"SinkStatus"_s, u"Cтатус выгрузки басссейна агитатора"_s, acOptional)}};
}

// Which references are required depends on the kind of basin.
const TRefInfo* TRawSilo::RefInfo(int n) const {
    static const std::vector<TRefInfo> required = [] {
        std::vector<TRefInfo> refs(StaticInfo().Refs.begin(), StaticInfo().Refs.end());
        for (TRefInfo& ref : refs) ref.Access = acRequired;
        return refs;
    }();
    const bool valve = n == RefNo<&TRawSilo::VLVIn>() || n == RefNo<&TRawSilo::VLVOut>();
    const bool needed = (valve && HasValves()) || (n == RefNo<&TRawSilo::HI>() && HoldsSlurry()) ||
                        (n == RefNo<&TRawSilo::SSL>() && BasType == basVertical) ||
                        (n == RefNo<&TRawSilo::SinkStatus>() && BasType == basAgitator);
    return needed ? &required[size_t(n - 1)] : TFBObj::RefInfo(n);
}

void TRawSilo::InitFieldState(int n) {
    TFBObj::InitFieldState(n);
    TFieldState& state = States[size_t(n - 1)];
    if (IsField<&TRawSilo::WrongGBOpening, &TRawSilo::PassingMode>(n)) state.Archive = true;
    if (IsField<&TRawSilo::Hbas, &TRawSilo::Repair, &TRawSilo::IsLA, &TRawSilo::MinSinkVolume>(n))
        state.Transfer = true;
}

// Without these a basin would lose its volume, and no dose would end.
bool TRawSilo::Accepts(int n, TFieldValue& value) {
    const bool needed = HasValves() && (IsField<&TRawSilo::D, &TRawSilo::DVSink>(n) ||
                                        (IsField<&TRawSilo::StableMeasureZone>(n) && BasType == basVertical));
    return TFBObj::Accepts(n, value) && !(needed && value.Number() <= 0);
}

QString TRawSilo::ValueName(int n, const TFieldValue& value) const {
    return IsField<&TRawSilo::CanAcceptSludge>(n) || n > FixedFields() ? TFBObj::ValueName(n, value) : QString();
}

std::span<const TTableColumn> TRawSilo::GetTableRef() const {
    constexpr quint32 grey = 0x808080, yellow = 0x00FFFF, magenta = 0xFF00FF;
    static const QString cubic = u"куб.м."_s, percent = u"%"_s, ratio = u"усл.ед."_s;
    static const TTableColumn columns[] = {
        {quint8(FieldNo<&TRawSilo::StatStr>()), u"Стат"_s, {}, grey},
        {quint8(FieldNo<&TRawSilo::LCur>()), u"L - м"_s, u"м."_s, grey},
        {quint8(FieldNo<&TRawSilo::Vnet>()), u"V-м3"_s, cubic, grey},
        {quint8(FieldNo<&TRawSilo::Vmax>()), u"Vmax-м3"_s, cubic, grey},
        {quint8(FieldNo<&TRawSilo::Wet>()), u"W"_s, percent, yellow},
        {quint8(FieldNo<&TRawSilo::Dens>()), u"Dens"_s, u"кг./м3."_s, yellow},
        {quint8(FieldNo<&TRawSilo::Ca>()), u"Ca"_s, percent, yellow},
        {quint8(FieldNo<&TRawSilo::Fe>()), u"Fe"_s, percent, yellow},
        {quint8(FieldNo<&TRawSilo::Si>()), u"Si"_s, percent, yellow},
        {quint8(FieldNo<&TRawSilo::Al>()), u"Al"_s, percent, yellow},
        {quint8(FieldNo<&TRawSilo::Mg>()), u"Mg"_s, percent, yellow},
        {quint8(FieldNo<&TRawSilo::S>()), u"S"_s, percent, yellow},
        {quint8(FieldNo<&TRawSilo::K>()), u"K"_s, percent, yellow},
        {quint8(FieldNo<&TRawSilo::KH>()), u"KH"_s, ratio, magenta},
        {quint8(FieldNo<&TRawSilo::P>()), u"P"_s, ratio, magenta},
        {quint8(FieldNo<&TRawSilo::N>()), u"N"_s, ratio, magenta},
        {quint8(FieldNo<&TRawSilo::VDose>()), u"Vdose"_s, cubic, grey},
        {quint8(FieldNo<&TRawSilo::VStop>()), u"VStop"_s, cubic, grey},
    };
    return columns;
}

std::optional<TMsgInfo> TRawSilo::MessageInfo(int n) const {
    static constexpr struct {
        quint8 Level;
        const char16_t* Text;
    } messages[] = {
        {4,
         u"Дозировка для бассейна %s, превышает\n\r"
         u"количество имеющегося  материала."},
        {4,
         u"Недопустимая величина уровня мертвого остатка \n\r"
         u"Бассейн %s ."},
        {3, u"Бассейн заполнен."},
        {4, u"Впускная задвижка бассейна %s не закрыта."},
        {4, u"Выпускная задвижка бассейна %s не закрыта."},
        {4, u"Выпускная задвижка %s бассейна %s находится в ручном режиме."},
        {3, u"Недостаточный объем бассейна %s ."},
        {3,
         u"Бассейн %s был использован для авансового слива.\n\r"
         u"Для того что бы бассейн вновь мог быть участником\n\r"
         u"дозирования необходимо ввести данные о химическом \n\r"
         u"составе, влажности и плотности материала,\n\r"
         u"использовавшегося ранее."},
        {3,
         u"Дозирование бассейна %s завершено.\n\r"
         u"Для окончательного персчета данных химического\n\r"
         u"состава, необходимо ввести данные химического\n\r"
         u"состава смеси бассейнов %s ."},
        {3,
         u"Бассейн %s не может быть полностью или\n\r"
         u"частично слит, так как не расчитаны \n\r"
         u"или не введены данные химического состава\n\r"
         u"смеси горизонтального бассейна участника\n\r"
         u"дозирования."},
        {3,
         u"Бассейн %s не может быть использован для\n\r"
         u"принятия шлама по той причине что, по бассейнам\n\r"
         u",сливаемым в него ранее авансом %s не введены \n\r"
         u"данные химического состава смеси."},
        {3, u"Дозирование бассейна %s завершено."},
        {3,
         u"Нельзя открывать бассейн %s на слив\n\r"
         u"по причине того, что в нем еще не произведен пересчет\n\r"
         u"данных химического состава.Для произведения пересчета,\n\r"
         u"необходимо ввести данные химического состава бассейнов %s."},
        {3,
         u"Предпринята попытка открытия на слив горизонтального \n\r"
         u"бассейна %s, в котором не рассчитаны или не введены\n\r"
         u"данные химического состава.Для сохранения целостности данных\n\r"
         u"химического состава бассейна агитатора бассейн должен быть\n\r"
         u"немедленно закрыт."},
        {3,
         u"Предпринята попытка открытия второй\n\r"
         u"задвижки бассейна %s.Задвижка\n\r"
         u"должна быть немедленно закрыта."},
        {3,
         u"Данные по бассейну %s занесены \n\r"
         u"в счет авансового слива"},
        {3,
         u"Фиксировать данные химического состава\n\r"
         u"горизонтального бассейна можно только\n\r"
         u"при остановленом дозировании"},
        {3,
         u"Все горизонтальные бассейны кроме \n\r"
         u"басейна %s должны быть закрыты на подачу"},
        {3, u"Бассейн %s открыт на слив"},
        {3,
         u"Слив бассейна %s прекращен\r\n"
         u"слитый объем = %8.2f"},
        {4,
         u"Бассейн %s пропущен. Он выбран следующим\n\r"
         u"на заполнение, но сейчас не может быть открыт."},
        {4, u"Введенный уровень или объем вне бассейна %s"},
        {4, u"Бассейн %s участвует в дозировании, поэтому его нельзя открыть на слив"},
        {4,
         u"Уровень бассейна %s повысился, хотя подачи в него не было.\n\r"
         u"Данные химического состава сброшены, их необходимо ввести заново."},
    };
    static_assert(std::size(messages) == smAnalysisDropped);
    if (n < smDoseTooLarge || n > smAnalysisDropped) return {};
    const auto [level, text] = messages[n - 1];
    if (n == smOutletByHand) return TMsgInfo{level, Format(text, VLVOut ? VLVOut.Unit->Name() : QString(), Name())};
    if (n == smDrainStopped) return TMsgInfo{level, Format(text, Name(), SunkGBVolume)};
    const QStringList awaited = AwaitedBasins();
    return TMsgInfo{level, Format(text, Name(), awaited.isEmpty() ? QString() : Format(u"(%s)", awaited.join(u',')))};
}

QString TRawSilo::CheckConfig() {
    Assert(BasType <= basCalculated);
    QString found;
    const auto tell = [&](bool wrong, const QString& text) {
        if (wrong) AddLine(found, text);
    };
    const bool vertical = BasType == basVertical;
    tell(BasType == basUndefined, u"Неопределен тип бассейна"_s);
    tell(HasValves() && !VLVIn, u"Неопределена ссылка на впускную задвижку"_s);
    tell(HasValves() && !VLVOut, u"Неопределена ссылка на выпускную задвижку"_s);
    tell(BasType == basAgitator && !SinkStatus, u"Неопределена ссылка на статус выгрузки бассейна-агитатора"_s);
    tell(HoldsSlurry() && !HI, vertical ? u"Неопределена ссылка на фильтрованное показание уровнемера"_s
                                        : u"Неопределена ссылка на показания уровнемера"_s);
    tell(vertical && !SSL, u"Неопределена сылка на дискретный датчик загрузки "_s);
    tell(vertical && LLB >= Lhmg,
         u"Уровень включения гомогенезации(Lhmg)должен быть больше минимальной пустоты заполнения"_s);
    tell(HoldsSlurry() && (CLF < 0 || CLF > 1),
         u"Значение коэффициента сглаживаня уровня(CLF)должно быть в пределах от 0 до 1 включительно"_s);
    tell(HoldsSlurry() && TCLF < 0, u"Значение шага фильтрации(TCLF)должно положительной величиной"_s);
    tell(vertical && StableMeasureZone <= 0,
         u"Не задана зона измерения уровнемера(StableMeasureZone): его показаниям никто не поверит"_s);
    tell((BasType == basHorizontal || BasType == basAgitator) && (DL_OK <= 0 || CLF <= 0),
         u"Не заданы допустимый скачок уровня(DL_OK) или коэффициент сглаживания(CLF): уровень останется прежним"_s);
    tell(HasValves() && DVSink <= 0, u"Не задана скорость слива(DVSink): без уровнемера дозирование не закончится"_s);
    tell(BasType == basCalculated && Repair, u"Для рассчетного бассейна признак ремонта должен быть сброшен"_s);

    tell(TowerDiam < 0, u"Значение диаметра башни бассейна не должно быть отрицательной величиной"_s);
    tell(TowerDiam > D, u"Значение диаметра башни не должно превышать диаметр бассейна"_s);
    tell(EngName.trimmed().isEmpty(), u"Неопределено английское название бассейна"_s);
    constexpr quint8 firstRussianLetter = 192;
    tell(std::ranges::any_of(To1251(EngName), [](char c) { return quint8(c) >= firstRussianLetter; }),
         u"В английском названии бассейна присутствуют русские символы"_s);
    tell(LeakCtrlTime <= 0, u"Величина времени контроля утечки(LeakCtrlTime)должна быть >0"_s);
    tell(KnownLeak <= 0, u"Параметр допустимой утечки (KnownLeak)должен быть >0"_s);
    tell(DCon < 0, u"Параметр диаметра основания конуса(DCon) должен быть больше 0"_s);
    tell(HoldsSlurry() && Shape().VolumeAt(LLB) <= VO,
         u"Значение объема мертвого остатка(VO)должно быть меньше рабочего объема бассейна"_s);
    return found.isEmpty() ? found : JoinLines(Project() ? Project()->GetFullFBName(this) : Name(), found);
}
