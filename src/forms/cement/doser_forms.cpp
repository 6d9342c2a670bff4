#include "forms/cement/doser_forms.h"

#include "blocks/dosers/driver.h"
#include "blocks/dosers/feeder_state.h"
#include "forms/cement/state_rows.h"

void TFeederProps::Build() {
    const TCodec hundredths = TCodec::Fixed(2);
    Page(pgRefs).Hide();
    Page(pgTunings)
        .Edit<&TFeeder::MAX_OUTPUT>(u"Максимальная производительность, т/ч (MAX_OUTPUT)"_s, hundredths)
        .FromLevel(smTuning);

    TRows& s = Page(pgStatus);
    s.Show<&TFeeder::FB>(u"Текущая производительность (FB)"_s, hundredths);
    s.Show<&TFeeder::CmpPercent>(u"Процент ввода компонента (CompPercent)"_s, hundredths);
    s.Show<&TFeeder::LoadPercent>(u"Процент нагрузки на ленту (LoadPercent)"_s, hundredths);

    const auto alarm = [this, &feeder = FB<TFeeder>()](TFeederStatusBit bit, const QString& caption) {
        Page(pgAlarms).Flag(caption, [&feeder, bit] { return (feeder.St & bit) != 0; }).Of({&feeder.St});
    };
    alarm(fsEmergencyStop, u"Аварийный останов"_s);
    alarm(fsBeltAstray, u"Сход ленты"_s);
    alarm(fsFallsShort, u"Дозатор не может справиться с заданной производительностью"_s);
    alarm(fsInstrumentFault, u"Отказ прибора \"Вантор\""_s);
}

void TDriverProps::Build() {
    BuildTunings();
    BuildStatus();
    BuildAlarms();
    AddCommandPage();
    Page(pgSimulate).Check<&TDriver::Sim>(u"Включить имитацию"_s);
}

void TDriverProps::BuildTunings() {
    TRows& t = Page(pgTunings);
    t.FromLevel(smAdmin);
    t.Edit<&TDriver::Tgr>(u"Время, за которое должны поменяться уставки, чтобы в сумме-100%(Tgr)"_s);
    t.Edit<&TDriver::TMdl>(u"Время между усреднениями, в 10мс (TMdl)"_s);
    t.Choice<&TDriver::EU>(u"Единицы измерения (EU)"_s, {{u"Кг"_s, 0}, {u"Т"_s, 1}});
    t.Check<&TDriver::SaveToFlash>(u"Записывать или нет во Flash задание (SaveFlash)"_s).FromLevel(smTuning);
}

void TDriverProps::BuildStatus() {
    const TDriver& driver = FB<TDriver>();
    const TCodec fine = TCodec::Fixed(4);
    TRows& s = Page(pgStatus);
    s.Show<&TDriver::FB>(u"Текущая производительность ВСЕХ дозаторов (FB)"_s, fine);
    s.Show<&TDriver::SP>(u"Уставка (SP)"_s, fine);
    s.Show<&TDriver::FBIntegr>(u"Интегральная производительность (FBIntegr)"_s, fine);
    s.Show<&TDriver::Nfdrs>(u"Количество дозаторов (Nfdrs)"_s);
    const auto state = [&](const QString& caption, const TValueNames& names, const TBool& member) {
        AddStateRow(s, caption, names, [&member] { return bool(member); }).Of({&member});
    };
    state(u"Состояние дозатора"_s, {{u"Останов"_s, u"Работа"_s}, {}}, driver.S1);
    state(u"Состояние ленты"_s, {{u"Не запущена"_s, u"Запущена"_s}, {}}, driver.S2);
    s.Flag<&TDriver::L0>(u"Блокировка"_s);
}

void TDriverProps::BuildAlarms() {
    TRows& a = Page(pgAlarms);
    a.Flag<&TDriver::AL_SLEEP>(u"ОС- оператор слишком долго вводит данные (AL_SLEEP)"_s);
    a.Flag<&TDriver::AL_IOFAIL>(u"Авария- ошибка ввода-вывода (AL_IOFAIL)"_s);
    a.Flag<&TDriver::AL_IL>(u"Аларм - остановка по блокировке (AL_IL)"_s);
    a.Flag<&TDriver::AL_STOP>(u"Аларм - аварийный останов (AL_STOP)"_s);
    a.Flag<&TDriver::AL_ESC>(u"Аларм - отказ прибора ВАНТОР (AL_ESC)"_s);
}
