// What an engineer can put into a project, in the order in which the lists show it.
#include "engine/catalogue.h"

#include "blocks/register.h"
#include "engine/registry.h"

namespace {

// Key · factory · caption · implementing modules · catalogue group · may run on the lower level · how many first
// references the user may change · where the number of references comes from · property form.

// The root set
const TCatalogueEntry rootSet[] = {
    {{6, 1}, u"PAgr", u"Простой агрегат", u"Agr"},
    {{7, 0}, u"PDevice", u"Контроллер", u"Device"},
    {{18, 1}, u"PFBData", u"Контейнер данных", u"QXFBData", 13},
    {{18, 20}, u"PFBDataRef", u"Коммутатор данных", u"QXFBDRef", 13, true, 0, 1},
    {{18, 23}, u"PFBDataCalc", u"Калькулятор данных", u"QXFBDSCV", 8, true, 0, 1, u"TCalcProps"},
    {{18, 27}, u"PFBDataProc", u"Процедура данных", u"QXFBPSCV", 8, true, 0, 1, u"TCalcProps"},
    {{18, 28}, u"PDataClass", u"Шаблон калькулятора", u"QXFBCSCV", 8, true, 1, 1, u"TCalcProps"},
    {{18, 29}, u"PDataExample", u"Экземпляр калькулятора", u"QXFBESCV", 8, true, 1, 1, u"TCalcProps"},
    {{18, 30}, u"PDeclare", u"Описатель библиотеки", u"QXFBDecl", 8, true, 0, 1, u"TCalcProps"},
    {{5, 9}, u"PAlm", u"Модификатор алармов", u"QXFBAlm", 8, false, 0, 2, u"TCalcProps"},
    {{11, 1}, u"PFBStrMon", u"Строчный монитор", u"QXFBListMon/QXFBSMon", -1, true, 0, 2, u"TListMonitorForm"},
    {{11, 2}, u"PFBTabMon", u"Табличный монитор", u"QXFBGUIMon/QXFBCMon/", -1, true, 0, 2, u"TGUIMonitorForm"},
    {{11, 5}, u"PFBArchbMon", u"Архивный монитор", u"QXFBArchIMon//", -1, true, 0, 2, u"TArchMonitorForm"},
    {{9, 1}, u"PFBIOBoolInp", u"УСО дискретного ввода", u"QXFBIOs", -1, true, 0, 2},
    {{9, 2}, u"PFBIOBoolOut", u"УСО дискретного вывода", u"QXFBIOs", -1, true, 0, 2},
    {{9, 3}, u"PFBIOFltInp", u"УСО АЦП", u"QXFBIOs", -1, true, 0, 2},
    {{9, 4}, u"PFBIOFltOut", u"УСО ЦАП", u"QXFBIOs", -1, true, 0, 2},
    {{9, 5}, u"PFBIORealInp", u"УСО вещественного ввода", u"QXFBIOr", -1, true, 0, 2},
    {{9, 6}, u"PFBIORealOut", u"УСО вещественного вывода", u"QXFBIOr", -1, true, 0, 2},
    {{8, 1}, u"PFBSFC", u"Шаг SFC", u"QXFBSFC", -1, true, 0, 2, u"TSFCProps"},
    {{2, 3}, u"PPls", u"Генератор импульсов", u"Pls", -1, true, 0, 0, u"TPlsProps"},
    {{16, 1}, u"PFBBtn", u"Кнопка", u"Btn"},
    {{16, 2}, u"PFBMenuSt", u"Статическое меню", u"MenuSt", -1, false},
    {{16, 3}, u"PFBMenuDin", u"Динамическое меню", u"MenuDin", -1, false},
    {{16, 7}, u"PFBStrMenu", u"Строковое меню", u"StrMenu", -1, false},
    {{16, 4}, u"PFBInpFP", u"Ввод вещественных величин", u"InpFP"},
    {{16, 5}, u"PFBInpInt", u"Ввод целых величин", u"InpInt"},
    {{16, 6}, u"PFBInpStr", u"Ввод строковых величин", u"InpStr", -1, false},
    {{16, 8}, u"PFBDataInp", u"Ввод данных", u"DataInp"},
    {{16, 9}, u"PCommonMenu", u"Общее меню", u"CommonMenu", 21, false},
    {{17, 2}, u"PMark", u"Марка цемента", u"Mark", 22, false},
    {{14, 19}, u"PFBDataConf", u"Конфигуратор Data Link", u"QXFBDCnf", 14, true, 2, 1},
    {{18, 17}, u"PFBDataLinkRead", u"Читатель DataLink", u"QXFBDLnk", 14},
    {{18, 22}, u"PFBDataLinkRefRead", u"Читатель DataLink по ссылке", u"QXFBDLnk", 14, true, 2, 1},
    {{18, 16}, u"PFBDataLinkWrite", u"Писатель DataLink", u"QXFBDLnk", 14},
    {{18, 18}, u"PFBDataLinkRefWrite", u"Писатель DataLink по ссылкам", u"QXFBDLnk", 14, true, 2, 1},
    {{13, 1}, u"PComPort", u"COM порт", u"QXFBCOMport/QXFBCom/QX71Com"},
    {{13, 4}, u"PTCPPort", u"TCP/IP", u"QXFBTCPPort//QX71TCP"},
    {{13, 20}, u"PImitPort", u"Порт-имитатор", u"QXFBIPrt"},
};

// General blocks
const TCatalogueEntry generalSet[] = {
    {{2, 1}, u"PDPoint", u"Дискретная точка", u"DPoint", -1, true, 0, 0, u"TDPointProps"},
    {{5, 3}, u"POR", u"OR", u"QXFBOR", -1, true, 0, 2},
    {{5, 4}, u"PAND", u"AND", u"QXFBAND", -1, true, 0, 2},
    {{5, 6}, u"PGroupMode", u"Group Mode", u"QXFBILOR", -1, true, 0, 2},
    {{8, 2}, u"PFBSFCBlk", u"SFC менеджер", u"QXFBSFCB"},
    {{6, 12}, u"PIOAgr", u"Агрегат-корзина", u"QXFBIAgr"},
    {{6, 3}, u"PUluAgr", u"Технологический агрегат", u"QXFBUAgr"},
    {{6, 13}, u"PDesignAgr", u"Проектируемый агрегат", u"QXFBDAgr", -1, true, 0, 2},
    {{12, 1}, u"PFBWLink", u"Связь НУ-СУ", u"QXFBWLnk"},
    {{13, 8}, u"PErrPort", u"Порт для имитации ошибок", u"QXFBErrP"},
    {{13, 10}, u"PUDPPort", u"UDP порт", u"QXFBUDP//QXFBUDP"},
    {{13, 11}, u"PTCPServerPort", u"TCP/IP сервер", u"QXFBTCPServerPort", -1, false},
    {{13, 17}, u"PPortCommutator", u"Порт-коммутатор", u"QXFBPCom"},
    {{13, 19}, u"PTesselPort", u"Tessel-порт (связь программ через память)", u"QXFBTessel/", -1, false},
    {{3, 4}, u"PAsp", u"Аналоговый задатчик", u"Asp"},
    {{14, 3}, u"PFBEcho", u"Эхо-заглушка для порта", u"QXFBEcho", 19},
    {{14, 8}, u"PFBEchoTest", u"Эхо-тест порта", u"QXFBETst", 19},
    {{14, 4}, u"PFBPing", u"Измеритель Ping", u"QXFBPing", 19},
    {{3, 6}, u"PIAPoint", u"Аналоговая точка для НУ", u"IAPoint", -1, true, 0, 0, u"TAPointProps"},
    {{3, 12}, u"PSimAP", u"Имитатор аналогового датчика", u"QXFBSimA"},
    {{14, 9}, u"PSQLWriter", u"Упаковщик данных в SQL-базу", u"SQLWriter", -1, false, 0, 2},
    {{14, 10}, u"PSpeedMeter", u"Измеритель скорости системы", u"SpeedMeter", 19, false},
    {{18, 4}, u"PTOn", u"Измеритель длины импульса", u"QXFBTOn", -1, true, 0, 2},
    {{18, 5}, u"POnTime", u"Наработка", u"QXFBOnTime", 5, false, 0, 2},
    {{14, 13}, u"PShift", u"Рабочие смены", u"QXFBShift", 11, false},
    {{18, 6}, u"PSOnTime", u"Выработка за смену", u"QXFBSOnTime", 5, false, 0, 2},
    {{18, 7}, u"PLCnt", u"Хитрый счётчик переключений", u"QXFBLCnt", 5, false, 0, 2},
    {{18, 8}, u"PCnt2", u"Счетчики включений и выключений", u"QXFBCnt2", -1, true, 0, 2},
    {{18, 9}, u"PInvE", u"Инверсия", u"QXFBInvE", -1, true, 0, 2},
    {{18, 10}, u"PEnumOR", u"Из Enum в Bool (OR)", u"QXFBEOR", -1, true, 0, 2},
    {{18, 11}, u"PSetOR", u"Из Set в Bool (OR)", u"QXFBSOR", -1, true, 0, 2},
    {{18, 12}, u"PSetAND", u"Из Set в Bool (AND)", u"QXFBSAND", -1, true, 0, 2},
    {{18, 21}, u"PFltr", u"Фильтр включений и выключений", u"QXFBFltr", -1, true, 0, 2},
    {{18, 25}, u"PI2W", u"Из Integer в Word", u"QXFBI2W", -1, true, 0, 2},
    {{18, 26}, u"PW2I", u"Из Word в Integer", u"QXFBW2I", -1, true, 0, 2},
    {{2, 6}, u"PSetD", u"Установка дискретных выходов", u"SetD"},
    {{18, 13}, u"PMinMax", u"Дополнительные границы", u"MinMax", -1, true, 0, 2},
    {{21, 1}, u"PFBUniVector", u"Универсальный вектор", u"QXFBUnVc"},
    {{21, 3}, u"PFBRefVector", u"Универсальный вектор-коммутатор", u"QXFBRfVc"},
    {{21, 4}, u"PFBVSet", u"Вектор множеств", u"QXFBVSet"},
    {{14, 29}, u"PFBSimulator", u"Имитация данных из файла", u"QXFBSIM", 13, false},
    {{10, 13}, u"PFBDispImit", u"Диспетчер-имитатор", u"QXIOImit", 19},
    {{14, 30}, u"PEnumAlm", u"Модификатор аларма", u"EnumAlm", -1, false},
};

// Local control units
const TCatalogueEntry uluSet[] = {
    {{1, 3}, u"PPID", u"ПИД регулятор", u"Pid", -1, false, 14, 1, u"TPidProps"},
    {{1, 7}, u"PIServo", u"Следящая система", u"QXFBISrv"},
    {{1, 13}, u"PSfcUlu", u"SFC УЛУ", u"QXFBSfcU"},
    {{1, 16}, u"PCalcUlu", u"Calc УЛУ", u"QXFBUSCV", -1, true, 0, 2, u"TCalcUluProps"},
    {{1, 1}, u"PMotor", u"Мотор", u"Motor", -1, true, 0, 0, u"TMotorProps"},
    {{1, 2}, u"PVLV2", u"Задвижка", u"Vlv2", -1, true, 0, 0, u"TVLV2Props"},
    {{1, 9}, u"PABP", u"АВР", u"QXFBABP", -1, true, 0, 0, u"TABPProps"},
    {{1, 17}, u"PIVC", u"Регулирующий клапан", u"QXFBIVC", -1, true, 0, 0, u"TIVCProps"},
    {{1, 18}, u"PIvcI", u"Имитатор клапана", u"QXFBIVCI", -1, true, 0, 0, u"TIvcImitProps"},
    {{21, 5}, u"PIvcLim", u"Границы диагностики IVC", u"QXFBIVCl", 1, false},
};

// Cement and slurry technology
const TCatalogueEntry tarvikSet[] = {
    {{1, 6}, u"PDriver", u"Драйвер для дозаторов", u"Driver", 101, false, 0, 0, u"TDriverProps"},
    {{1, 5}, u"PFeeder", u"Дозатор", u"Feeder", 101, false, 0, 0, u"TFeederProps"},
    {{14, 11}, u"PLLDriver", u"Групповой менеджер дозаторов", u"LLDriver", 101, false},
    {{14, 5}, u"PPortSimulator", u"Имитатор работы с портом", u"PortSim", 101, false},
    {{6, 9}, u"PTrvMill", u"Мельница Тарвикского завода", u"TrvMill", 101},
    {{3, 8}, u"PManAutoCounter", u"Счетчик времени Р/А", u"MAC", 101, false},
    {{5, 7}, u"PBHKU", u"Эмулятор БНКУ", u"QXFBBHKU", 101, true, 0, 2, u"TCalcProps"},
    {{15, 2}, u"PAirMtr", u"Расходомер воздуха", u"AirMtr", 22, false, 0, 0, u"TAirMtrProps"},
};

// Dosing, analysis and slurry basins
const TCatalogueEntry ostrelSet[] = {
    {{14, 2}, u"PFBLabX", u"Спектрометр", u"QXFBLabX", 102, false},
    {{17, 4}, u"PRawSilo", u"Сырьевой бассейн", u"RawSilo", 102, false, 0, 0, u"TRawSiloProps"},
    {{17, 20}, u"PRawSilo2", u"Сырьевой бассейн2", u"RawSilo2", 102, false},
    {{6, 8},
     u"PBasComplex",
     u"Агрегат-таблица сырьевых бассейнов",
     u"BasComplex",
     102,
     false,
     0,
     0,
     u"TBasComplexProps"},
    {{17, 5},
     u"PBCTechCard",
     u"Технологическая карта комплекса бассейнов",
     u"BasComplexTechCard",
     102,
     false,
     0,
     0,
     u"TTechCardProps"},
    {{2, 4}, u"PMechSt", u"Механизм с контролируемым статусом работы", u"MechSt", 102, false, 0, 0, u"TMechStProp"},
};

// Demonstration blocks
const TCatalogueEntry demoSet[] = {
    {{17, 6}, u"PCemSilsDemo", u"Цементный силос-Демо", u"CemSiloDemo", 103, false},
    {{17, 7}, u"PCemMillDemo", u"Цементная мельница-Демо", u"CemMillDemo", 103, false},
    {{14, 15}, u"PFbTimeCutOffs", u"Временные отсечки", u"TimeCutOff", 103, false, 0, 0, u"TCutOffsProp"},
    {{14, 16}, u"pFbMessages", u"Сообщения", u"FbMessages", 103, false, 0, 2, u"TMessagesProps"},
    {{14, 14}, u"PDosesHistory", u"История доз", u"DozesHistory", 103, false, 0, 0, u"TFbHistPropsProps"},
    {{14, 17}, u"pAnalysManager", u"История анализов", u"AnalysManager", 103, false, 0, 0, u"TAnalysProps"},
    {{17, 18}, u"PVirtualSilo", u"Виртуальный бассейн", u"VirtualSilo", 103, false},
    {{17, 16}, u"PVertSilo", u"Вертикальный бассейн", u"VertSilo", 103, false},
    {{17, 17}, u"PAgitatorSilo", u"Бассейн агитатор", u"AgitatorSilo", 103, false},
    {{17, 15}, u"PHorSilo", u"Горизонтальный бассейн", u"HorSilo", 103, false},
    {{17, 19}, u"PWorkSilo", u"Рабочий бассейн", u"WrkSilo", 103, false},
    {{6, 11}, u"pSiloComplex", u"Менеджер бассейнов", u"SiloComplex", 103, false, 0, 2},
    {{14, 100}, u"PShlamSim", u"Симулятор заполнения-слива бассейнов", u"ShlamSinkSimulator", 103, false},
    {{1, 4096}, u"PSequence", u"Очередь участников", u"FbSequence", 103, false, 0, 0, u"TFbSequenceProp"},
};

// Slurry transport
const TCatalogueEntry qmdlSet[] = {
    {{21, 2}, u"PFBQmdl", u"Звено транспортировки шлама", u"QXFBQMdl", 105},
    {{14, 28}, u"PFBPortion", u"Модель очереди порций шлама", u"QXFBPrtn", 105, false},
};

// Boards of Micro PC controllers
const TCatalogueEntry microPCSet[] = {
    {{13, 6}, u"PIPXPort", u"IPX", u"QXFBIPXPort/QXFBIPX/", 106},
    {{13, 7}, u"PSavePort", u"Транспортный канал", u"QXSVPort", 106},
    {{10, 2}, u"PFBDispA821", u"Диспетчер A821", u"QXIOA821", 106},
    {{10, 3}, u"PFBDispP48D", u"Диспетчер PET-nnDIO", u"QXIOP48D", 106},
    {{10, 8}, u"PFBDisp7122", u"Диспетчер ACL-7122", u"QXIO712n", 106},
    {{10, 4}, u"PFBDispDO32", u"Диспетчер DO32-5", u"QXIODO32", 106},
    {{10, 5}, u"PFBDispDI32", u"Диспетчер DI32-5 D00", u"QXIODI32", 106},
    {{10, 6}, u"PFBDispU96", u"Диспетчер UNIO96-1", u"QXIOU96", 106},
    {{10, 7}, u"PFBDispAI16", u"Диспетчер AI16-5A", u"QXIOAI16", 106},
};

// ICP DAS controllers and modules
const TCatalogueEntry icpSet[] = {
    {{10, 1}, u"PFBDisp7188", u"Диспетчер 70xx и 870xx", u"QXIO7188"},
    {{10, 10}, u"PFBDisp8000", u"Диспетчер 80xx DIO", u"QXIO8000//QXIO8000"},
    {{10, 11}, u"PFBDisp8024", u"Диспетчер 8024", u"QXIO8024//QXIO8024"},
    {{10, 12}, u"PFBDisp8017", u"Диспетчер 8017", u"QXIO8017//QXIO8017"},
    {{13, 12}, u"PCom0Port", u"COM0 порт для 8000", u"QXFBComN//QX71Com0"},
    {{13, 13}, u"PCom1Port", u"COM1 порт для 7188/8000", u"QXFBComN//QX71Com1"},
    {{13, 14}, u"PCom2Port", u"COM2 порт для 7188", u"QXFBComN//QX71Com2"},
    {{13, 15}, u"PCom3Port", u"COM3 порт для 7188/8000", u"QXFBComN//QX71Com3"},
    {{13, 16}, u"PCom4Port", u"COM4 порт для 7188/8000", u"QXFBComN//QX71Com4"},
    {{13, 18}, u"PRS485", u"COM2/3 порт для 7188/8000", u"QXFBComN//QX71R485"},
    {{13, 2}, u"PTCP7188Port", u"VCOM порт TCP/IP для 7188", u"QXFBTCP7188port", -1, false},
    {{14, 26}, u"PFBShowLed", u"Индикаторы 7188/8000", u"QXFBLed", 19},
};

// Two controllers that share their settings
const TCatalogueEntry masterSlaveSet[] = {
    {{14, 22}, u"PFBPortMonitor", u"Монитор активности порта", u"QXFBPMon", 107},
    {{14, 25}, u"PFBSettingsLink", u"Связь настроек Master-Slave", u"QXFBSLnk", 107},
    {{14, 23}, u"PIPodd", u"Определитель чётности IP-адреса", u"QXFBIPod", 107},
    {{14, 24}, u"PFBIs7188", u"Определитель 7188/8000", u"QXFB7188", 107},
};

// Kept for old projects
const TCatalogueEntry oldSet[] = {
    {{5, 1}, u"PDCV", u"Логический калькулятор", u"QXFBDCV", 108, true, 0, 2, u"TCalcProps"},
    {{5, 2}, u"PACV", u"Аналоговый калькулятор", u"QXFBACV", 108, true, 0, 2},
    {{5, 8}, u"PSCV", u"Многострочный калькулятор", u"QXFBSCV", 108, true, 0, 2, u"TCalcProps"},
    {{14, 21}, u"PFBCtrlTimer", u"Контроллерный таймер", u"QXFBBHKt", 108},
    {{14, 6}, u"PFBCopy", u"Копировщик значений", u"QXFBCopy", 108, true, 0, 2},
    {{14, 7}, u"PFBICopy", u"Копировщик значений по условию", u"QXFBICopy", 108, false, 0, 2},
    {{6, 256}, u"PTableAgr", u"Агрегат-таблица", u"TableAgr", 108, false},
    {{18, 2}, u"PFBTabStr", u"Строка таблицы", u"QXFBTabStr", 108},
};

// Not offered for new projects
const TCatalogueEntry unusedSet[] = {
    {{1, 8}, u"PPKN", u"Пневмокамерный насос", u"PKN", 109, false},
    {{1, 12}, u"PPKN1", u"Однокамерный ПКН", u"PKN1", 109, false},
    {{3, 9}, u"PSAPoint", u"Составная аналоговая точка", u"QXFBSAPT", 109},
    {{3, 11}, u"PIAOut", u"Составной аналоговый выход", u"QXFBIOut", 109},
    {{3, 7}, u"PAIntegr", u"Интегратор аналоговой величины", u"AIntegr", 109, false},
    {{3, 10}, u"PDerAP", u"Расчет производной", u"DerAP", 109, false},
    {{19, 3}, u"PASCV", u"Архитектурный калькулятор", u"QXFBASCV", 109, true, 0, 2, u"TCalcProps"},
    {{19, 1}, u"PFBArchNoLow", u"Архитектура без НУ", u"QXFBArch", -1, false, 109},
    {{19, 2}, u"PArchGremt", u"Архитектура cо многими каналами к НУ", u"VantorArch", -1, false, 109},
    {{13, 9}, u"PModBusPort", u"ModBus RTU порт", u"QXFBMBus", 109},
    {{13, 3}, u"PFilePort", u"Эмуляция порта через файлы", u"QXFBFile", 109, false},
    {{13, 5}, u"PCrossPort", u"Нуль-порт для связи агрегатов", u"QXFBCros", 109},
    {{22, 1}, u"PNolBus", u"ModBus_", u"NolBus", 22},
};

// Latest types
const TCatalogueEntry unmakedSet[] = {
    {{1, 15}, u"PPIDLow", u"Двухуровневый ПИД регулятор ", u"PIDLow", 110, false},
    {{1, 14}, u"PMarshTab", u"Таблица маршрутов", u"QXFBMarshTab", -1, true, 0, 2},
    {{1, 10}, u"PMtr2", u"Mtr2", u"QXMtr2", -1, true, 0, 0, u"TMtr2Props"},
    {{1, 11}, u"PMtr3", u"Mtr3", u"QXMtr3", -1, true, 0, 0, u"TMtr3Props"},
};

}  // namespace

void RegisterBlockCatalogue() {
    for (const std::span<const TCatalogueEntry> set : std::initializer_list<std::span<const TCatalogueEntry>>{
             rootSet, generalSet, uluSet, tarvikSet, ostrelSet, demoSet, qmdlSet, microPCSet, icpSet, masterSlaveSet,
             oldSet, unusedSet, unmakedSet})
        RegisterCatalogue(set);

    // Kind, type, group; kind 20 takes the members that group `type` has by then.
    static constexpr int groups[][3] = {
        {3, 1, 1},    {5, 2, 1},    {3, 6, 1},    {3, 7, 1},    {3, 9, 1},    {1, 1, 2},    {1, 2, 2},    {1, 9, 2},
        {1, 10, 2},   {1, 11, 2},   {1, 13, 2},   {1, 16, 2},   {1, 17, 2},   {20, 2, 17},  {5, 6, 17},   {20, 2, 18},
        {2, 3, 18},   {7, 0, 3},    {6, 0, 3},    {3, 1, 4},    {3, 6, 4},    {3, 9, 4},    {8, 2, 5},    {6, 2, 5},
        {1, 13, 5},   {3, 1, 7},    {5, 2, 7},    {16, 4, 7},   {3, 6, 7},    {3, 7, 7},    {3, 9, 7},    {18, 17, 8},
        {18, 22, 8},  {18, 16, 8},  {18, 18, 8},  {18, 14, 9},  {18, 15, 9},  {18, 19, 9},  {12, 1, 10},  {13, 0, 10},
        {6, 256, 11}, {18, 20, 19}, {18, 23, 19}, {18, 27, 19}, {18, 28, 19}, {18, 29, 19}, {18, 30, 19}, {18, 22, 19},
        {18, 18, 19}, {18, 19, 19}, {9, 0, 12},   {20, 19, 12}, {9, 1, 13},   {20, 19, 13}, {9, 2, 14},   {20, 19, 14},
        {9, 3, 15},   {20, 19, 15}, {9, 4, 16},   {20, 19, 16}, {9, 5, 21},   {20, 19, 21}, {9, 6, 22},   {20, 19, 22},
        {5, 0, 20},   {18, 23, 20}, {18, 27, 20}, {18, 28, 20}, {18, 29, 20}, {18, 30, 20}};
    for (const auto& [kind, type, group] : groups) AddFBTypeOrGroupToGroup(kind, type, group);
}
