// The rows of the wall whose elements follow single fields.
#pragma once

#include "frames_wall.h"

inline void AddFieldRows(TWall& wall, const QString& clipFile) {
    const std::vector<TState> open{{u"открыта"_s, u"S=0 On=1"_s}, {u"закрыта"_s, u"S=0 On=0"_s}};
    const QString links = u" Links.XTLink.FieldName = '@.S' Links.EnabledLink.FieldName = '@.On'"_s;
    const QString data = u" DataLink.FieldName = '@.S' EnableLink.FieldName = '@.On'"_s;
    const TState none{u"нет данных"_s, {}};
    wall.Row(u"Кнопка поля"_s, u"TDataButton Caption = 'Пуск'"_s + data, {80, 25}, open);
    wall.Row(u"То же, старая"_s, u"TDataInputButton Caption = 'Пуск' BtnType = btPotential"_s + links, {80, 25}, open);
    wall.Row(u"Кнопка свойств"_s, u"TDetailInfoBtn Caption = 'Свойства' FbName = '@'"_s, {80, 25}, {{{}, {}}});
    const std::vector<TState> marks{{u"да"_s, u"S=1 On=1"_s},
                                    {u"нет"_s, u"S=0 On=1"_s},
                                    {u"закрыт"_s, u"S=1 On=0"_s},
                                    {u"нет данных"_s, u"On=1"_s}};
    wall.Row(u"Флажок"_s, u"TDataCheckBox Caption = 'Обогрев'"_s + data, {80, 17}, marks);
    wall.Row(u"То же, старый"_s, u"TVOLQDiscreteSwitch Caption = 'Обогрев' Alignment = taLeftJustify"_s + data,
             {80, 17}, marks);
    const std::vector<TState> reals{{u"открыт"_s, u"S=42.0 On=1"_s}, {u"закрыт"_s, u"S=85.0 On=0"_s}, none};
    wall.Row(u"Редакт. поле"_s, u"TInputEdit"_s + links, {80, 21}, reals);
    wall.Row(u"Ввод данных"_s,
             u"TQvDataInp QVProperty.FbName = '@' QVProperty.TextColorBounds.Value1 = 50s "
             u"QVProperty.TextColorBounds.Color10 = 255 "
             "QVProperty.FillColorBounds.Value1 = 50s QVProperty.FillColorBounds.Color10 = 65535"_s,
             {80, 21},
             {{u"до 50"_s, u"XT=42.0"_s}, {u"выше"_s, u"XT=85.5"_s}, {u"закрыт"_s, u"XT=42.0 Enabled=0"_s}, none});
    wall.Row(u"Редактор данных"_s, u"TDataEdit DataLink.DataPath = '@.S'"_s, {80, 21},
             {{u"привязан"_s, u"S=1"_s}, none});
    wall.Row(u"Выбор"_s, u"TDataComboBox Items.Strings = ('Стоп' 'Малый' 'Полный')"_s + links, {100, 21},
             {{u"открыт"_s, u"S=2 On=1"_s}, {u"закрыт"_s, u"S=2 On=0"_s}, {u"вне списка"_s, u"S=7 On=1"_s}, none});
    const QString slider = u"TVolqSlider FieldIdentity.FieldName = '@.S' LockIdentity.FieldName = '@.On'"_s;
    wall.Row(u"Движок"_s, slider + u" Orientation = soHorizontal"_s, {160, 24}, reals);
    wall.Row(u"То же, верт."_s, slider, {40, 110}, reals);
    wall.Row(u"Аналоговое поле"_s, u"TDataAnalogField EU = 'т/ч' ShowBorder = True FieldIdentity.FieldName = '@.S'"_s,
             {80, 16}, {{u"12,5"_s, u"S=12.5"_s}, none});
    wall.Row(u"Строковое поле"_s, u"TDataStringField FieldIdentity.FieldName = '@.S'"_s, {80, 16},
             {{u"текст"_s, u"S='ПЦ-500"_s}, none});
    wall.Row(u"Поле"_s,
             u"TDataLabel2 DataType = fdtFloat DataFormat = '%.1f т/ч' BorderShow = True BorderColor = clNavy "
             u"Alignment = taCenter "
             "Layout = tlCenter DataLink.FieldName = '@.S'"_s,
             {130, 18}, {{u"число"_s, u"S=12.5"_s}, {u"не тот тип"_s, u"S='ПЦ"_s}, none});
    wall.Row(u"Бассейн"_s,
             u"TDataPool2 Max = 100 ValueID.FieldName = '@.S' RepairID.FieldName = '@.Rep' FillId.FieldName = '@.Fill' "
             "OverFillId.FieldName = '@.Over'"_s,
             {70, 50},
             {{u"норма"_s, u"S=40.0"_s},
              {u"заполняется"_s, u"S=60.0 Fill=1"_s},
              {u"переполнен"_s, u"S=95.0 Fill=1 Over=1"_s},
              {u"ремонт"_s, u"S=40.0 Rep=1"_s},
              none});
    const QString kept = u"nAVS=3 EdVal1=10.5 IsOk1=1 EdVal2=99.0 IsOk2=0 EdVal3=12.25 IsOk3=1 "_s;
    wall.Row(u"Интегратор"_s, u"TDataIntegr ValueFormat = '0.00' FbName = '@'"_s, {90, 20},
             {{u"свёрнут"_s, kept + u"VisHist=0"_s}, none});
    wall.Row(u"То же, история"_s, u"TDataIntegr ValueFormat = '0.00' FbName = '@'"_s, {90, 60},
             {{{}, kept + u"VisHist=1"_s}});
    wall.Row(u"Динамич. элемент"_s, u"TDataAnimate FbName = '@.S' FileName = '"_s + clipFile + u'\'', {31, 30},
             {{u"идёт"_s, u"S=1"_s}, {u"стоит"_s, u"S=0"_s}, none});
    wall.Row(u"Метка-ссылка"_s, u"TDataFormLabel Caption = 'Мельница'"_s, {80, 14}, {{{}, {}}});
}
