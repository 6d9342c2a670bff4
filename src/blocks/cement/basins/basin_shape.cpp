#include "blocks/cement/basins/basin_shape.h"

#include "base/arithmetic.h"
#include "base/format.h"
#include "blocks/cement/id_field.h"
#include "engine/project.h"

TTypeDesc TRawSilo2::Describe() {
    return {{fkCement, 20},
            fbNoFlags,
            {GlobalIdField<&TRawSilo2::ID>(u"Идентификатор бассейна"_s),
             F<&TRawSilo2::DCell>(u"DCell"_s, u"Диаметр цилиндрической  части"_s, dtEditor),
             F<&TRawSilo2::DCon>(u"DCon"_s, u"Диаметр основания конической части(м)"_s, dtEditor),
             F<&TRawSilo2::HBas>(u"HBas"_s, u"Полная высота бассейна"_s, dtEditor),
             F<&TRawSilo2::TowerDiam>(u"TowerDiam"_s, u"Диаметр башни в центре бассейна(м)"_s, dtEditor),
             F<&TRawSilo2::LTube>(u"LTube"_s, u"Уровень начала цилиндрической части силоса"_s, dtEditor),
             F<&TRawSilo2::HWarn>(u"HWarn"_s, u"Уровень предупредительной границы"_s, dtTuning),
             F<&TRawSilo2::HAlarm>(u"HAlarm"_s, u"Уровень аварийной границы"_s, dtTuning),
             F<&TRawSilo2::LCur>(u"LCur"_s, u"Текущее верифицированное значение пустоты"_s, dtSetPoint),
             F<&TRawSilo2::Vnet>(u"Vnet"_s, u"Объем шлама в бассейне, куб.м."_s, dtSetPoint),
             F<&TRawSilo2::Mode>(u"Mode"_s, u"Режим использования"_s, dtSetPoint),
             F<&TRawSilo2::Fill>(u"Fill"_s, u"Заполнен до предупредительной границы"_s, dtAlarmSU),
             F<&TRawSilo2::OverFill>(u"OverFill"_s, u"Заполнен до аварийной границы"_s, dtAlarmSU)}};
}

float TRawSilo2::VolumeAt(float emptiness) const {
    return Narrow<float>(shape.VolumeAt(emptiness));
}

float TRawSilo2::LevelByVolume(float volume) const {
    return Narrow<float>(shape.LevelByVolume(volume));
}

void TRawSilo2::Serve() {
    // The flags are set even when the conversion fails.
    Guarded(u"TRawSilo2.Serve", this, [this] {
        switch (Mode) {
            case volumeFromEmptiness: Vnet = VolumeAt(LCur); break;
            case emptinessFromVolume: LCur = LevelByVolume(Vnet); break;
            default: Mode = noConversion;
        }
    });
    Fill = LCur < HWarn;
    OverFill = LCur < HAlarm;
}

QString TRawSilo2::CheckConfig() {
    if (HBas > 0 && HWarn >= HAlarm) return {};
    return Format(u"В ФБ %s %s", Project() ? Project()->GetFullFBName(this) : Name(),
                  HBas > 0 ? u"Значение HWarn < HAlarm" : u"Значение Hbas должно быть > 0");
}
