// The master server of a plant, as workstations expect it: runs the project's cycle, answers the search, hands out the
// project and its values, follows the writes and keeps the hour archive. One thread does all but the writing of
// files, and holds the project's lock except while it waits. It never waits for a workstation, nor longer than a
// second for a disk, and runs the cycle between requests.
#pragma once

#include <list>

#include "exchange/discovery.h"
#include "exchange/link.h"
#include "plant/file_writer.h"
#include "plant/plant_archive.h"
#include "plant/settings_keeper.h"

struct TServeOptions {
    QString Project;  // the name that workstations ask for
    int BasePort = DefaultBasePort;
    QString ArchiveRoot;  // empty: no archive is kept
    TMsec Cycle{100};
    int CyclesPerPush = 2;
};

class TMasterServer {
public:
    TMasterServer(std::shared_ptr<TProject> project, const TServeOptions& options);

    void Run(TWaker& stop);

private:
    struct TPeer {
        explicit TPeer(TSocket socket, const QString& ip) : Link(std::move(socket), ip) {}
        TNetLink Link;
        quint8 Kind = pkClient;
        bool Numbered = false;  // has been sent the image, and with it the numbering of the tags
        bool Follows = false;   // gets changes pushed
        bool Lost = false;
        quint32 Seen = 0;  // the newest version of values that it was sent
    };

    bool Accept();  // false when it could take nobody
    void Drop(TPeer& peer, const QString& why = {}, quint8 level = 0);
    void Send(TPeer& peer, qint32 command, QByteArrayView payload = {});
    void Work(TPeer& peer);
    void OnFrame(TPeer& peer, const TNetFrame& frame);
    void Execute(TPeer& from, QByteArrayView payload);
    TUnsaved SaveProject();
    void CycleIfDue();
    void TellWhetherKept();
    bool Refresh();  // true when an alarm has changed
    void Renumbered();
    void SendImage(TPeer& peer);
    void Push();
    void CheckSilence(TPeer& peer);
    void KeepArchive();
    void KeepSettings();

    const TServeOptions options;
    TServedProject served;
    TSocket listener;
    TSearchAnswer search;
    std::list<TPeer> peers;
    TFieldsDataBuff package;
    std::optional<TPlantArchive> archive;
    TSettingsKeeper settings;
    TFileWriter files;
    TUnsaved unsaved = unSaved;  // the last save that somebody asked for
    bool unkept = false;         // the disk refuses the settings or the archive
    bool noDescriptors = false;  // a connection could not be accepted: try again with the next cycle
    TMoment nextCycle, nextLineWork, nextArchive, nextSlowTold{}, nextCrowdTold{};
    quint32 cycles = 0;
};
