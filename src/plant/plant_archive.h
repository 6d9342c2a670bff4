// Keeps the hour archive of a running plant: every hour's records fit the project in its init section. Changes
// are recorded at once, but a mean or a sum creeps on in every cycle: it is recorded once a minute, and when it leaps.
#pragma once

#include <map>

#include "archive/hour_writer.h"
#include "plant/served_project.h"

class TPlantArchive {
public:
    TPlantArchive(const QString& root, TServedProject& served);
    ~TPlantArchive() { served.Project().FieldChangeNotifier = {}; }

    // To be called before the values of a moment are noted. Begins a new hour, or goes on with one that an earlier run
    // of the server began.
    void Enter(TDateTime time);
    void Renumbered(TDateTime time);  // the served project has other tags now
    void Note(int tag, TDateTime time);

    // A disk that refuses is logged once; the events are kept and written when it takes them again.
    bool Save(TDateTime time);  // false when it refuses
    void BeginSave(TDateTime time);
    void CheckSave();  // looks how the save that was begun has ended
    bool Fails() const { return failed; }
    qsizetype Size() const { return writer.Size(); }

private:
    struct TFigure {
        TFieldValue Value;
        bool Waits = false;  // for its record
    };

    void NoteFigures(TDateTime time);  // as they are now
    QByteArray InitSection(TFieldsDataBuff& slice) const;
    void NoteStandingAlarms(TDateTime time);
    void FitHour(TDateTime time, bool isRestart);
    void PutAside(TDateTime time);
    void Failed(const EError& e);

    TServedProject& served;
    THourWriter writer;
    TDateTime followed = 0;  // when values were noted last
    TDateTime lastAside = 0;
    std::map<std::pair<quint16, quint8>, TFigure> figures;  // by block and field: the means and sums that now change
    bool hasBegun = false, failed = false;
};
