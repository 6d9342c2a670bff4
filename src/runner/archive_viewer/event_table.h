// The events of one read of the archive, with the project that ran when they were written: that project gives them
// their names and texts, whatever the live one has become since. An event is named by its number in file order.
// A worker makes the table; after that it belongs to the window thread.
#pragma once

#include <memory>
#include <vector>

#include <QStringList>

#include "archive/arc_data.h"
#include "engine/field_types.h"

class TFB;
class TProject;

enum TEventType : quint8 {
    evAlarm,
    evAnalogStatus,
    evCommand,
    evDiscreteStatus = 4,
    evInterlock,
    evNumericStatus,
    evOther,
    evSetPoint,
    evTuningChange = 11,
    evUndefined,
    evEmpty,  // of a block or a field that the project lacks
};
QStringList EventTypeNames();

// Where an event comes from, from the widest to the narrowest.
enum TEventSource : quint8 { srController, srAggregate, srBlock, srField };

class TEventTable {
public:
    // Sets the project's blocks to the values of the slice, and marks the events that it cannot explain as empty.
    TEventTable(TArcReadData data, std::shared_ptr<TProject> project, TDateTime initTime,
                const QByteArray& initSection);

    // The newest of the time that was read. What only earlier ones had keeps its own names.
    const std::shared_ptr<TProject> Project;
    const TDateTime InitTime;             // the hour whose file gave the project
    QByteArrayView ProjectImage() const;  // as that file holds it

    int Count() const { return int(data.Events.size()); }
    const TArcEvent& Event(int event) const { return data.Events[size_t(event)]; }
    bool IsKnown(int event) const { return Event(event).EventType != evEmpty; }

    // Texts are empty where the project has no such source. Ranks are the order of the names, unknown events last.
    QString Name(int event, TEventSource source) const;
    int Rank(int event, TEventSource source) const;
    QString Comment(int event, TEventSource source) const;  // of a field: its caption
    TStorage FieldStorageKind(int event) const;

    // What the block itself says of the field in the state that the event gives it.
    QString FieldHint(int event);
    QString StateText(int event);

    QString FieldVal(int event) const;  // the value in words, for the text export and the report

private:
    struct TName {
        QString Text;
        int Rank = 0;
    };
    struct TBlock {
        TFB* FB = nullptr;         // nothing while no event has named it
        std::vector<TName> Names;  // of its controller, its aggregate and itself, then of its fields
    };

    TFB* BlockOf(quint16 id) const;
    void SetInitialState();
    void MarkUnknownEvents();
    void RankNames();
    const TName* FindName(int event, TEventSource source) const;
    void ApplyEventGroup(int event);
    bool Apply(int event);
    bool EnterState(int event);  // False when the event holds no value for its field

    TArcReadData data;
    const QByteArray initSection;      // of that project's hour
    std::vector<TBlock> blocks;        // by GlobalId
    int groupBegin = 0, groupEnd = 0;  // the events applied last
};

// A line for each of the events given: time, block, field and value, in columns padded with blanks.
QString EventsAsText(const TEventTable& table, const std::vector<int>& events);
constexpr QStringView EventTimeFormat = u"dd-mm-yyyy hh:mm:ss.zzz";
