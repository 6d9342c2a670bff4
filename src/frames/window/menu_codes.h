// What a line of the workstation's menu can do instead of opening a frame. Menu files hold the number as ProcIndex; the
// designer's menu editor offers the captions, and runner/menu_commands.cpp does the work.
#pragma once

#include <QStringView>

enum TMenuCode {
    muNone = 0,
    muTrends = 30,
    muReportList = 110,
    muReportRegister = 111,
    muPrintFrame = 700,
    muArchive = 800,
    muAbout = 900,
    muProject = 910,
    muReserved = 930,
    muSettings = 950,
    muClose = 1000,
    muExternalProcess = 1010,
};

struct TUserActionRec {
    TMenuCode Code;
    QStringView Caption;
};

inline constexpr TUserActionRec UserActions[] = {
    {muNone, u"Не задано"},
    {muTrends, u"Показать графики"},
    {muReportList, u"Cписок отчетов"},
    {muReportRegister, u"Регистрация отчетов"},
    {muPrintFrame, u"Печать текущей формы"},
    {muArchive, u"Просмотр архива"},
    {muAbout, u"Информация о программе"},
    {muProject, u"Текущий проект"},
    {muReserved, u"RESERV1"},
    {muSettings, u"Настройки системы"},
    {muClose, u"Закрыть форму"},
    {muExternalProcess, u"Внешний процесс"},
};

// Its place in the table; 0 for a number that the table lacks.
constexpr int UserActionIndex(int code) {
    for (int place = 0; const TUserActionRec& action : UserActions) {
        if (action.Code == code) return place;
        ++place;
    }
    return 0;
}
