#include <algorithm>

#include "base/text.h"
#include "frames/kernel/registry.h"

static constexpr TPaletteRow rows[] = {
    {"TTimer", u"Невизуальные", u"Таймер"},
    {"TQvPrint", u"Невизуальные", u"Менеджер отчетов"},
    {"TEMFPictureList", u"Невизуальные", u"Список МетаИзображений"},
    {"TImageList", u"Невизуальные", u"Список Изображений"},
    {"TQvImageList", u"Невизуальные", u"Список Изображений2"},
    {"TLabel", u"Общие", u"Текст"},
    {"TPanel", u"Общие", u"Панель"},
    {"TShape", u"Общие", u"Шейп"},
    {"TQvDrawFrameButton", u"Общие", u"Кнопка вызова кадра детализаци"},
    {"TFormButton", u"Общие", u"Кнопка вызова произвольного кадра"},
    {"TFormButtonAccess", u"Общие", u"Кнопка вызова произвольного кадра с учетом прав доступа"},
    {"TQvDateTimeLabel", u"Общие", u"Часики"},

    {"TDataLabel", u"Технолог. эл-ты", u"Аналоговая точка"},
    {"TDataDPoint", u"Технолог. эл-ты", u"Дискретная точка"},
    {"TDataBarGraph", u"Технолог. эл-ты", u"Барграф"},
    {"TDataBrokenLine", u"Технолог. эл-ты", u"Ломаная линия"},
    {"TDataPIDVLV", u"Технолог. эл-ты", u"PID-VLV"},
    {"TDataPKN1", u"Технолог. эл-ты", u"Однокамерный ПКН"},
    {"TDataStatMotor", u"Технолог. эл-ты", u"Статусный мотор"},
    {"TDataCommander", u"Интерфейсные эл-ты", u"Генератор команд"},
    {"TDataBtn", u"Интерфейсные эл-ты", u"Кнопка"},
    {"TDataInpFP", u"Интерфейсные эл-ты", u"Ввод вещественных величин"},
    {"TDataInpInt", u"Интерфейсные эл-ты", u"Ввод целых величин"},
    {"TDataMenuSt", u"Интерфейсные эл-ты", u"Комбинированная строка ввода"},
    {"TDataInpStr", u"Интерфейсные эл-ты", u"Ввод строковых величин"},
    {"TDataStrMenu", u"Интерфейсные эл-ты", u"Строковое меню"},
    {"TQvDataInp", u"Интерфейсные эл-ты", u"Ввод данных"},
    {"TDataAnimate", u"Технолог. эл-ты", u"Динамический элемент"},
    {"TSoundGen", u"Технолог. эл-ты", u"Мелодия"},
    {"TDataPKN", u"Технолог. эл-ты 2", u"Пневмокамерный насос"},
    {"TDataSmartLabel", u"Технолог. эл-ты 2", u"Хитрая надпись"},
    {"TDataAnalogField", u"Технолог. эл-ты 2", u"Аналоговое поле"},
    {"TDataStringField", u"Технолог. эл-ты 2", u"Строковое поле"},
    {"TQUEButton", u"Технолог. эл-ты 2", u"Настройки очереди"},

    {"TTCPShadowData", u"Доступ к данным", u"TCP-IP источник данных", false},
    {"TDataValve", u"Технолог. эл-ты", u"Клапан"},
    {"TDataServo", u"Технолог. эл-ты", u"Исполнительный механизм"},
    {"TDataMotor", u"Технолог. эл-ты", u"Двигатель"},
    {"TVOLQCommonDataGrid", u"Технолог. эл-ты", u"Таблица"},
    {"TVOLQGridInfos", u"Технолог. эл-ты", u"Настройки таблицы"},
    {"TDataSFCStep", u"Технолог. эл-ты", u"Шаг"},
    {"TDataAEDriver", u"Технолог. эл-ты", u"AEDriver"},
    {"TDataBeltFeeder", u"Технолог. эл-ты", u"Ленточный дозатор"},
    {"TDataAirMeter", u"Технолог. эл-ты", u"Расходомер воздуха"},
    {"TMetaImage", u"Технолог. эл-ты", u"Рисунок"},
    {"TDataPool2", u"Технолог. эл-ты", u"Бассейн"},
    {"TRTTrend", u"Технолог. эл-ты", u"График"},
    {"THistTrend", u"Технолог. эл-ты", u"Архивный график"},
    {"TDataPID", u"Технолог. эл-ты", u"PID-регулятор"},
    {"TDataIntegr", u"Технолог. эл-ты", u"Интегратор с историей"},
    {"TDataIServo", u"Технолог. эл-ты", u"Исполнительный механизм2"},
    {"TDataRingButton", u"Технолог. эл-ты", u"Звонковая кнопка"},
    {"TDataSwitchButton", u"Технолог. эл-ты", u"Тумблер"},
    {"TDataAlarmViewer", u"Технолог. эл-ты", u"Просмотр алармов"},
    {"TDataMenuDin", u"Интерфейсные эл-ты", u"Динамическое меню"},
    {"TDataFormLabel", u"Интерфейсные эл-ты", u"Метка-ссылка"},
    {"TDetailInfoBtn", u"Доступ к данным", u"Кнопка вызова детальной информации"},
    {"TDataButton", u"Ввод/Вывод", u"Кнопка"},
    {"TInputEdit", u"Ввод/Вывод", u"Редактируемое поле"},
    {"TDataComboBox", u"Ввод/Вывод", u"Выбор"},
    {"TDataLabel2", u"Ввод/Вывод", u"Поле"},
    {"TCommonDataMenu", u"Ввод/Вывод", u"Меню"},
    {"TDataCheckBox", u"Ввод/Вывод", u"Флажковый переключатель"},
    {"TDataInputButton", u"Устаревшие", u"Кнопка"},
    {"TVOLQDiscreteSwitch", u"Устаревшие", u"Дискретный переключатель"},
    {"TMessageInformer", u"Ввод/Вывод", u"Информатор"},
    {"TDataEdit", u"Тест", u"Редактор данных"},

    {"TData_Valve", u"Компоненты ВОКЛ", u"Клапан"},
    {"TData_Motor", u"Компоненты ВОКЛ", u"Мотор"},
    {"TVOLQDVImage", u"Компоненты ВОКЛ", u"Дискретная катринка"},
    {"TVOLQBoolImg", u"Компоненты ВОКЛ", u"Дискретная катринка 2"},
    {"TVolqSlider", u"Компоненты ВОКЛ", u"Движок"},
    {"TDataSignalForms", u"Компоненты ВОКЛ", u"Формы событий"},
};

std::span<const TPaletteRow> Palette() {
    return rows;
}

const TPaletteRow* FindPaletteRow(QStringView className) {
    const auto row = std::find_if(std::begin(rows), std::end(rows), [&](const TPaletteRow& r) {
        return className.compare(QLatin1StringView(r.ClassName), Qt::CaseInsensitive) == 0;
    });
    return row == std::end(rows) ? nullptr : row;
}
