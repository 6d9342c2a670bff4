// Every element of the screens in every state, side by side: build/bin/frames_demo. With "--picture FILE" it leaves a
// picture of itself and ends; with "--names" it shows the dialog of names in place of the wall.
#include <QApplication>
#include <QTimer>

#include "frames/dialogs/fb_name_dialog.h"
#include "frames/small_project.h"
#include "frames/window/frame_window.h"
#include "frames_wall.h"
#include "frames_wall_cells.h"
#include "frames_wall_equipment.h"
#include "frames_wall_fields.h"
#include "widgets/message_box.h"

namespace {

void AddRows(TWall& wall) {
    const QString fb = u" FbName = '@'"_s, identity = u" FbIdentity.FbName = '@'"_s;
    wall.Row(u"Двигатель"_s, u"TDataMotor"_s + fb, {60, 50}, unitStates);
    wall.Row(u"Статусный мотор"_s, u"TDataStatMotor"_s + fb, {60, 50},
             {{u"работает"_s, u"XT=1"_s}, {u"стоит"_s, u"XT=0"_s}});
    wall.Row(u"Клапан"_s, u"TDataValve"_s + fb, {60, 60}, unitStates);
    wall.Row(u"Клапан, верт."_s, u"TDataValve Vertical = True"_s + fb, {60, 60}, unitStates);
    wall.Row(u"PID-VLV"_s, u"TDataPIDVLV"_s + fb, {60, 50},
             {{u"норма"_s, u"Mode=2"_s},
              {u"предел"_s, u"Mode=2 LLimOp=1"_s},
              {u"отклонение"_s, u"Mode=2 HighDZ=1"_s},
              {u"ручной"_s, u"Mode=1"_s},
              {u"отказ авт."_s, u"Mode=2 F_Man=1"_s},
              {u"местный"_s, u"Mode=2 LS=1"_s}});
    wall.Row(u"Клапан (Lib)"_s, u"TData_Valve"_s + identity, {40, 40}, unitStates);
    wall.Row(u"То же, гориз."_s, u"TData_Valve Options.Vertical = False"_s + identity, {40, 40}, unitStates);
    wall.Row(u"То же, картинки"_s, u"TData_Valve Options.UseAlarmPic = True Options.UseBlockPic = False"_s + identity,
             {40, 40}, unitStates);
    wall.Row(u"Мотор (Lib)"_s, u"TData_Motor"_s + identity, {50, 70}, unitStates);
    wall.Row(u"Барграф"_s, u"TDataBarGraph ShowScalar = True"_s + fb, {60, 60},
             {{u"30"_s, u"XT=30.0"_s}, {u"85, авария"_s, u"XT=85.0"_s}, {u"пусто"_s, u"XT=-5.0"_s}});
    wall.Row(u"Аналоговая точка"_s, u"TDataLabel ShowEU = True DrawFrame = True ValueFormat = '0.0'"_s + fb, {80, 18},
             {{u"норма"_s, u"XI=41.5 XAHH=0 XALL=0 XAH=0 XAL=0"_s},
              {u"предупр."_s, u"XI=92.3 XAHH=0 XALL=0 XAH=1 XAL=0"_s},
              {u"авария"_s, u"XI=99.0 XAHH=1 XALL=0 XAH=1 XAL=0"_s}});
    wall.Row(u"Хитрая надпись"_s,
             u"TDataSmartLabel TextWhenTRUE = 'Открыта' TextWhenFALSE = 'Закрыта' ColorWhenTRUE = clLime "
             "ColorWhenFALSE = clSilver FbName = '@.S'"_s,
             {80, 18}, {{u"да"_s, u"S=1"_s}, {u"нет"_s, u"S=0"_s}});
    wall.Row(
        u"Просмотр алармов"_s, u"TDataAlarmViewer FbName = '@.AlarmNo'"_s, {190, 18},
        {{u"0"_s, u"AlarmNo=0"_s}, {u"1"_s, u"AlarmNo=1"_s}, {u"4"_s, u"AlarmNo=4"_s}, {u"20"_s, u"AlarmNo=20"_s}});
    wall.Row(
        u"Ломаная линия"_s,
        u"TDataBrokenLine Points = {00000000050000000400000005000000050000002800000005000000280000002300000050000000"
        "23000000} OnColor = clLime OffColor = clGray"_s +
            fb,
        {90, 42}, {{u"течёт"_s, u"XT=1"_s}, {u"стоит"_s, u"XT=0"_s}});
    const std::vector<TState> onOff{{u"да"_s, u"S=1"_s}, {u"нет"_s, u"S=0"_s}};
    wall.Row(u"Дискр. картинка"_s,
             u"TVOLQDVImage ImageNames.Strings = ('valv1_gray_vert.emf' 'valv1_gren_vert.emf') FieldName.FieldName = "
             "'@.S'"_s,
             {40, 40}, onOff);
    wall.Pictures(u"Pics"_s, {{u"On"_s, u"motor_on.emf"_s}, {u"Off"_s, u"motor_off.emf"_s}});
    wall.Row(u"Дискр. картинка 2"_s,
             u"TVOLQBoolImg OnPic.Component = Pics OnPic.PictureName = 'On' OffPic.Component = Pics OffPic.PictureName "
             "= 'Off' FieldName.FieldName = '@.S'"_s,
             {40, 56}, onOff);
    wall.Row(u"Рисунок"_s, u"TMetaImage Picture.Component = Pics Picture.PictureName = 'On'"_s, {40, 56}, {{{}, {}}});
    const QString number = u"XBmin=0.0 XBmax=100.0 XBL=10.0 XBH=90.0 "_s;
    wall.Row(u"Ввод числа"_s, u"TDataInpFP ValueFormat = '0.00'"_s + fb, {80, 21},
             {{u"норма"_s, number + u"EdVal=50.0 Ilock=0 XAL=0 XAH=0"_s},
              {u"вне границ"_s, number + u"EdVal=95.0 Ilock=0 XAL=0 XAH=1"_s},
              {u"закрыт"_s, number + u"EdVal=50.0 Ilock=1 XAL=0 XAH=0"_s}});
    wall.Row(u"Ввод целого"_s, u"TDataInpInt"_s + fb, {80, 21},
             {{u"норма"_s, u"EdVal=20.0 Ilock=0"_s}, {u"вне границ"_s, u"EdVal=95.0 Ilock=0 XAH=1"_s}});
    wall.Row(u"Ввод текста"_s, u"TDataInpStr"_s + fb, {80, 21},
             {{u"открыт"_s, u"EdVal='ПЦ-500 Ilock=0"_s}, {u"закрыт"_s, u"EdVal='ПЦ-500 Ilock=1"_s}});
    wall.Row(u"Меню"_s, u"TDataMenuSt Items.Strings = ('Стоп' 'Пуск')"_s + fb, {100, 21},
             {{u"открыто"_s, u"Chs=2 Ilock=0"_s}, {u"закрыто"_s, u"Chs=1 Ilock=1"_s}});
    wall.Row(u"Строковое меню"_s, u"TDataStrMenu"_s + fb, {100, 21},
             {{u"открыто"_s, u"Items='Стоп;Пуск Permit=3 Ilock=0"_s}, {u"закрыто"_s, u"Ilock=1"_s}});
    wall.Row(u"Динамич. меню"_s, u"TDataMenuDin"_s + fb, {100, 21},
             {{u"открыто"_s, u"Items='Стоп/Пуск/ Chs=2 Ilock=0"_s}, {u"закрыто"_s, u"Items='Стоп/ Chs=1 Ilock=1"_s}});
    wall.Row(u"Кнопка"_s, u"TDataBtn Caption = 'Сброс'"_s + fb, {80, 25},
             {{u"открыта"_s, u"Ilock=0"_s}, {u"закрыта"_s, u"Ilock=1"_s}});
    wall.Row(u"Генератор команд"_s, u"TDataCommander Caption = 'Пуск' EnableLink.FieldName = '@.S'"_s, {80, 25},
             {{u"открыт"_s, u"S=1"_s}, {u"закрыт"_s, u"S=0"_s}});
    wall.Row(u"Звонок"_s, u"TDataRingButton Caption = 'Звонок' DataField.FieldName = '@.S'"_s, {80, 25},
             {{u"отжата"_s, u"S=0"_s}});
    wall.Row(u"Тумблер"_s, u"TDataSwitchButton DataField.FieldName = '@.S'"_s, {50, 60},
             {{u"включён"_s, u"S=1"_s}, {u"выключен"_s, u"S=0"_s}});
    wall.Row(u"Кнопка кадра"_s, u"TFormButton Caption = 'Кадр'"_s, {80, 25}, {{u"любому"_s, {}}});
    wall.Row(u"То же, с правами"_s, u"TFormButtonAccess Caption = 'Кадр' AccessLevel = smAdmin"_s, {80, 25},
             {{u"оператору"_s, {}}});
    wall.Row(u"Ряд кнопок"_s,
             u"TQvDrawFrameButtons Buttons = (object TQvDrawFrameButton Caption = '1' end object TQvDrawFrameButton "
             "Caption = '2' end object TQvDrawFrameButton Caption = '3' end)"_s,
             {80, 25}, {{{}, {}}});
    wall.Row(u"Очередь"_s, u"TQUEButton Caption = 'Очередь'"_s, {80, 25}, {{{}, {}}});
    wall.Row(u"Часики"_s, u"TQvDateTimeLabel"_s, {130, 18}, {{{}, {}}});
}

int ShowNames() {
    const TSmallProject plant;
    TFbNameEditDlg dialog;
    dialog.ShowSets();
    dialog.SetNodeName(u"K1.Mill.Level.XI"_s);
    dialog.exec();
    return 0;
}

}  // namespace

int main(int argc, char** argv) {
    QApplication app(argc, argv);
    InstallMessageBoxes();
    if (app.arguments().contains(u"--names"_s)) return ShowNames();
    TFakePlant plant;
    plant.Simulation = true;
    TWall wall(plant);
    AddRows(wall);
    AddEquipmentRows(wall);
    AddFieldRows(wall, QString::fromUtf8(DEMO_CLIP));
    AddCellRows(wall, plant);
    auto* window = new TForm_TechKadr(wall.Frame(), {});
    window->show();
    const QStringList args = app.arguments();
    if (const qsizetype i = args.indexOf(u"--picture"_s); i > 0) {
        window->Frame().Widget()->grab().save(args.value(i + 1));
        delete window;
        return 0;
    }
    return app.exec();
}
