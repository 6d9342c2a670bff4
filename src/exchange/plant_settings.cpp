#include "exchange/plant_settings.h"

#include <variant>

#include <QCoreApplication>
#include <QFile>

#include "base/ask.h"
#include "base/folders.h"
#include "base/format.h"
#include "base/log.h"
#include "base/machine_key.h"
#include "engine/declare.h"

TPlantSettings PlantSettings;

namespace {

struct TRow {
    QStringView Name;
    std::variant<int TPlantSettings::*, bool TPlantSettings::*, QString TPlantSettings::*, quint8 TPlantSettings::*>
        Member;
    bool OfAlerter = false;  // the program writes these too
};

const TRow rows[] = {
    {u"PartnerPort", &TPlantSettings::PartnerPort},
    {u"EnableCurrData", &TPlantSettings::EnableCurrData},
    {u"RefreshInterval", &TPlantSettings::RefreshInterval},
    {u"SearchAddress", &TPlantSettings::SearchAddress},
    {u"PrjFileName", &TPlantSettings::PrjFileName},
    {u"MenuPath", &TPlantSettings::MenuPath},
    {u"MainKadr", &TPlantSettings::MainKadr},
    {u"SQLInitStr", &TPlantSettings::SQLInitStr},
    {u"ReserveSQLDB", &TPlantSettings::ReserveSQLDB},
    {u"SysDbFileName", &TPlantSettings::SysDbFileName},
    {u"SysDbUser", &TPlantSettings::SysDbUser},
    {u"SysDbPassword", &TPlantSettings::SysDbPassword},
    {u"ArcPath", &TPlantSettings::ArcPath},
    {u"ShowAlerter", &TPlantSettings::ShowAlerter, true},
    {u"ShowOnTop", &TPlantSettings::ShowOnTop, true},
    {u"AutoPopup", &TPlantSettings::AutoPopup, true},
    {u"SetNewPos", &TPlantSettings::SetNewPos, true},
    {u"EnableBlink", &TPlantSettings::EnableBlink, true},
    {u"FixedWndPos", &TPlantSettings::FixedWndPos, true},
    {u"MsgShowMask", &TPlantSettings::MsgShowMask, true},
    {u"MsgSoundMask", &TPlantSettings::MsgSoundMask, true},
    {u"MsgLoopMask", &TPlantSettings::MsgLoopMask, true},
};

int Get(const TSettings& key, QStringView name, int v) {
    return key.GetInt(name, v);
}
bool Get(const TSettings& key, QStringView name, bool v) {
    return key.GetBool(name, v);
}
QString Get(const TSettings& key, QStringView name, const QString& v) {
    return key.GetStr(name, v).trimmed();
}
quint8 Get(const TSettings& key, QStringView name, quint8 v) {
    return key.GetByte(name, v);
}

void Set(TSettings& key, QStringView name, int v) {
    key.SetInt(name, v);
}
void Set(TSettings& key, QStringView name, bool v) {
    key.SetBool(name, v);
}
void Set(TSettings& key, QStringView name, const QString& v) {
    key.SetStr(name, v);
}
void Set(TSettings& key, QStringView name, quint8 v) {
    key.SetInt(name, v);
}

const QString& OffOnText(bool on) {
    return OffOn.Texts[on];
}

QString masterHost, chosenProject;

}  // namespace

TPlantSettings TPlantSettings::Read(const QString& project) {
    TPlantSettings s;
    s.Project = project;
    s.Key = ProjectsKey.toString() + u'\\' + project;
    const TSettings key = MachineSettings(s.Key);
    for (const TRow& row : rows)
        std::visit([&](auto member) { s.*member = Get(key, row.Name, s.*member); }, row.Member);
    return s;
}

void TPlantSettings::ReadAlerterSettings() {
    const TPlantSettings stored = Read(Project);
    for (const TRow& row : rows)
        if (row.OfAlerter) std::visit([&](auto member) { this->*member = stored.*member; }, row.Member);
}

void TPlantSettings::WriteAlerterSettings() const {
    TSettings key = *OpenMachineIniKey(Key, kmWrite);
    for (const TRow& row : rows)
        if (row.OfAlerter) std::visit([&](auto member) { Set(key, row.Name, this->*member); }, row.Member);
    key.Save();
}

bool FindDefaultProject(QStringList& names, int& index) {
    const TSettings projects = MachineSettings(ProjectsKey);
    names = projects.Subkeys();
    index = -1;
    for (int i = 0; i < names.size() && index < 0; ++i)
        if (projects.Sub(names[i]).GetBool(u"DefaultPrj", false)) index = i;
    return !names.isEmpty();
}

void ChooseProjectForThisRun(const QString& name) {
    chosenProject = name;
}

QString GetDefaultProjectName() {
    if (!chosenProject.isEmpty()) return chosenProject;
    QStringList names;
    int index;
    FindDefaultProject(names, index);
    return names.value(index);
}

bool InitTopLevelSettings() {
    const QString file = MachineSettings(ProjectsKey).FileName();
    LogMessageFmt(llInfo, QFile::exists(file) ? u"Файл настроек: %s" : u"Файл настроек %s не найден.", file);
    const QString name = GetDefaultProjectName();
    if (name.isEmpty()) {
        PlantSettings = TPlantSettings();
        // A file that cannot be read may well name a project: the engineer must hear of the rights.
        if (QFile stored(file); stored.exists() && !stored.open(QIODevice::ReadOnly))
            Guarded([] { OpenMachineIniKey(ProjectsKey, kmRead); });
        Ask(akError, u"Не задан проект по умолчанию."_s);
        return false;
    }
    PlantSettings = TPlantSettings::Read(name);
    const TPlantSettings& s = PlantSettings;
    LogMessage(
        Format(u"Инициализация верхнего уровня: \r\nПроект по умолчанию : '%s'\r\nЛокальный файл проекта : '%s'\r\n"
               u"Базовый порт : %s\r\nПолучать изменения с сервера : %s\r\nФайл меню : '%s'\r\n"
               u"Интервал обновления : %s\r\nПоказывать Alerter : %s\r\n",
               s.Project, s.PrjFileName, QString::number(s.PartnerPort), OffOnText(s.EnableCurrData), s.MenuPath,
               QString::number(s.RefreshInterval), OffOnText(s.ShowAlerter)),
        llInfo);
    return true;
}

// The name comes from the network and becomes part of a path.
void SetMasterHost(const QString& host) {
    masterHost = host.contains(u'\\') || host.contains(u'/') ? QString() : host;
}

TArchivePlace TArchivePlace::Present() {
    return {masterHost, PlantSettings.ArcPath};
}

QString TArchivePlace::Find() const {
    QString path;
    if (!MasterHost.isEmpty()) path = MappedPath(Format(u"\\\\%s\\QMV", MasterHost)).value_or(QString());
    if (path.isEmpty() && !ArcPath.isEmpty()) path = ResolvePath(ArcPath);
    if (path.isEmpty()) path = QCoreApplication::applicationDirPath();
    return path.endsWith(u'/') ? path : path + u'/';
}

bool IsRemoteDbName(const QString& name) {
    const qsizetype colon = name.indexOf(u':');
    return colon >= 0 && colon + 1 < name.size() && name[colon + 1] != u'/' && name[colon + 1] != u'\\';
}
