// The rows of the wall for points, servos, steps, dosers, regulators, meters and pumps.
#pragma once

#include "frames_wall.h"

inline void AddPointAndServoRows(TWall& wall) {
    const QString fb = u" FbName = '@'"_s, point = u"TDataDPoint FieldIdentity.FieldName = '@.S'"_s;
    const TState none{u"нет данных"_s, {}};
    const std::vector<TState> onOff{{u"да"_s, u"S=1"_s}, {u"нет"_s, u"S=0"_s}, none};
    wall.Row(u"Дискр. точка"_s, point, {60, 60}, onOff);
    wall.Row(u"То же, сирена"_s, point + u" DPShowType = dpstMegafon"_s, {60, 60}, onOff);
    wall.Row(u"То же, из списка"_s, point + u" PicList = Pics OnPicName = 'On' OffPicName = 'Off'"_s, {40, 56}, onOff);
    wall.Row(u"Исп. механизм"_s, u"TDataServo"_s + fb, {30, 30},
             {{u"вверх"_s, u"Status=3"_s},
              {u"вниз"_s, u"Status=1"_s},
              {u"стоит"_s, u"Status=2"_s},
              {u"не идёт вверх"_s, u"Status=3 AL_NOUP=1"_s},
              {u"не идёт вниз"_s, u"Status=1 AL_NODOWN=1"_s},
              none});
    const QString sound = u"SP=0.0 AL_NOUP=0 AL_NODOWN=0 "_s;
    wall.Row(u"Исп. механизм2"_s, u"TDataIServo"_s + fb, {30, 30},
             {{u"вверх"_s, sound + u"GS=1 ADir=1 AL_TMO=0"_s},
              {u"вниз"_s, sound + u"GS=1 ADir=0 AL_TMO=0"_s},
              {u"время вышло"_s, sound + u"GS=0 ADir=0 AL_TMO=1"_s},
              none});
}

inline void AddPlateRows(TWall& wall) {
    const QString fb = u" FbName = '@'"_s;
    const TState none{u"нет данных"_s, {}};
    const QString step = u"Cond001.WaitMan=0 Cond001.GoOn=1 Cond001.Name='Откат Cond002.Name='Полон Active="_s;
    const QString free = u" Cond002.WaitMan=0 Cond002.GoOn=3"_s;
    wall.Row(u"Шаг"_s, u"TDataSFCStep FixedRectCaption = 'Загрузка'"_s + fb, {110, 42},
             {{u"не активен"_s, step + u'0' + free},
              {u"активен"_s, step + u'1' + free},
              {u"пауза"_s, step + u"1 Cond002.WaitMan=0 Cond002.GoOn=2"_s},
              {u"ждёт"_s, step + u"1 WaitMan=1 Cond002.WaitMan=1 Cond002.GoOn=2"_s},
              {u"по таймеру"_s, step + u"0 AL_Timer=1"_s + free},
              {u"блокировка"_s, step + u"0 AL_IL=1"_s + free},
              none});
    const QString drive = u"FB=42.5 FBIntegr=18230.25 EU=1 ManualMode="_s;
    wall.Row(u"AEDriver"_s, u"TDataAEDriver"_s + fb, {180, 40},
             {{u"норма"_s, drive + u'0'},
              {u"пульт, спит, блокировка"_s, drive + u"1 AL_SLEEP=1 AL_IL=1"_s},
              {u"стоп, сход ленты"_s, drive + u"0 AL_STOP=1 AL_ESC=1"_s},
              {u"отказ связи"_s, drive + u"0 AL_IOFAIL=1"_s},
              none});
    const QString belt = u"EdVal=55.0 XBMin=0.0 XBMax=100.0 FB=12.75 St="_s;
    wall.Row(u"Лент. дозатор"_s, u"TDataBeltFeeder ValueFormat = '0.0'"_s + fb, {80, 100},
             {{u"работает"_s, belt + u"8 LoadPercent=52.0"_s},
              {u"стоит"_s, belt + u"0 LoadPercent=0.0"_s},
              {u"мало"_s, belt + u"9 LoadPercent=20.0"_s},
              {u"сход ленты"_s, belt + u"10 LoadPercent=75.0"_s},
              {u"авария"_s, belt + u"32 LoadPercent=50.0"_s},
              {u"всё сразу"_s, belt + u"35 LoadPercent=120.0"_s},
              none});
    const QString pid = u"EdVal=5.0 XBMin=0.0 XBMax=10.0 Mode="_s;
    wall.Row(
        u"PID-регулятор"_s, u"TDataPID"_s + fb, {60, 100},
        {{u"норма"_s, pid + u'2'}, {u"отклонение"_s, pid + u"2 HighDV=1"_s}, {u"режим 0 или 4"_s, pid + u'0'}, none});
    const QString air = u"XT=1250.5 XTep=84200.0 XI=0.42 EU='м3/ч "_s;
    wall.Row(u"Расходомер"_s, u"TDataAirMeter ShowEU = True ValueFormat = '0.0'"_s + fb, {180, 48},
             {{u"норма"_s, air},
              {u"предупреждение, авария датчика"_s, air + u"XAlBounds=3 XAHH=1"_s},
              {u"авария, предупреждение датчика"_s, air + u"XAlm=1 XAL=1"_s},
              none});
}

inline void AddPumpRows(TWall& wall) {
    const QString fb = u" FbName = '@'"_s;
    const TState none{u"нет данных"_s, {}};
    wall.Row(u"ПКН"_s, u"TDataPKN TankHeight = 80 TankLength = 60 Distance = 140"_s + fb, {261, 97},
             {{u"первая выгружает, вторая грузится"_s,
               u"PKNOk=1 PSL12=1 LSH10=1 PSL10=0 LSH11=0 PSL11=0 HV101=0 HV102=1 HV103=1 HV111=1 HV112=0 HV113=0"_s},
              {u"авария, обе пусты"_s,
               u"PKNOk=0 PSL12=0 LSH10=0 PSL10=1 LSH11=0 PSL11=1 HV101=0 HV102=0 HV103=0 HV111=0 HV112=0 HV113=0"_s},
              none});
    wall.Row(u"Однокам. ПКН"_s, u"TDataPKN1 ShowQty = True"_s + fb, {70, 150},
             {{u"загрузка"_s, u"CementQTY=3.2 LSH=0 CementInValve=1 CementOutValve=0 AirInValve=0 AirOutValve=1"_s},
              {u"полон"_s, u"CementQTY=12.5 LSH=1 CementInValve=0 CementOutValve=1 AirInValve=1 AirOutValve=0"_s},
              {u"без клапанов"_s, u"CementQTY=12.5"_s},
              none});
}

inline void AddEquipmentRows(TWall& wall) {
    AddPointAndServoRows(wall);
    AddPlateRows(wall);
    AddPumpRows(wall);
}
