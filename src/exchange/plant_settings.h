// What a program knows of its plant before it is connected: the default project among those that the settings name, and
// the values of its key.
#pragma once

#include "base/settings.h"
#include "base/text.h"

struct TPlantSettings {
    QString Project;  // its name; empty when no project is the default one
    QString Key;      // of its settings

    int PartnerPort = 19020;                       // the base port of the master server
    bool EnableCurrData = true;                    // the server pushes changes; otherwise every value is polled
    int RefreshInterval = 1;                       // seconds
    QString SearchAddress = u"255.255.255.255"_s;  // where the master server is looked for
    QString PrjFileName, MenuPath, MainKadr;
    QString SQLInitStr, ReserveSQLDB, SysDbFileName;
    QString SysDbUser, SysDbPassword;  // for a system database on a server
    QString ArcPath;

    bool ShowAlerter = false, ShowOnTop = true, AutoPopup = false, SetNewPos = false, EnableBlink = false,
         FixedWndPos = false;
    quint8 MsgShowMask = 112, MsgSoundMask = 112, MsgLoopMask = 64;  // bit k: messages of level k

    static TPlantSettings Read(const QString& project);
    void ReadAlerterSettings();  // reads them anew, which drops changes that were not saved
    void WriteAlerterSettings() const;
};

// Of the running program. The window thread changes them, and other threads are given what they need.
extern TPlantSettings PlantSettings;

constexpr QStringView ProjectsKey = u"SOFTWARE\\Velkor\\QMV";
bool FindDefaultProject(QStringList& names, int& index);
QString GetDefaultProjectName();  // the one chosen for this run, else the default one
void ChooseProjectForThisRun(const QString& name);

// Reads PlantSettings. Without a default project it says so and returns false.
bool InitTopLevelSettings();

// The root of the hour archive, with its end separator: the share \\HOST\QMV of a master server on another machine, if
// the machine's settings map it to a folder, else ArcPath. In two steps, since finding the folder asks a share that may
// hang: the window thread takes the place, and a worker finds it.
struct TArchivePlace {
    static TArchivePlace Present();
    QString Find() const;

    QString MasterHost, ArcPath;
};
void SetMasterHost(const QString& host);  // empty: this machine

bool IsRemoteDbName(const QString& name);  // "host:path", but not "C:\path"
