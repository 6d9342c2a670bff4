// What outlives a restart, away from its blocks and with all that tells where it belongs. So the values go on into a
// plant that an engineer has changed meanwhile, and neither the project that they come from nor its types are asked.
//
// What people have entered goes before the text; what nobody has entered follows the text. So beside each value stands
// what the project said when it was last started.
#pragma once

#include <map>

#include <QStringList>

#include "base/bytes.h"
#include "engine/field_value.h"
#include "engine/same_blocks.h"

struct TKeptValue {
    enum TPlace : quint8 {
        Setting,    // kept by its access, or by its type beside the fields
        Order,      // a field that people have set where the project else decides: a tuning, a state, a text
        TrustMode,  // of a reference
    };
    TPlace Place = Setting;
    QString Name = {};  // empty: another block shows the same value under its own name
    TFieldValue Value = {}, Said = {};
    QString Row = {};  // the name of the row that the value chooses
};

struct TKeptBlock {
    TBlockName Block;
    std::vector<TKeptValue> Values;  // the settings come first, in the order of their file
};

class TKeptValues {
public:
    std::vector<TKeptBlock> Blocks;
    // The marks of the project files in which Said stands: the one that was started, and what servers have saved since.
    std::vector<quint32> Files;

    // All settings that the project has now. They count as said, too.
    static TKeptValues Of(TProject& project);
    // Hands all on to a project that has just been started. The log learns where it doesn't go as people may think.
    // False when something found no place.
    bool GiveTo(TProject& project) const;

    // Behind the bare values in the settings file: what they are. "layout" changes with the fields whose values those
    // are.
    void WriteNames(TByteWriter& file, TProject& project, QByteArrayView layout);
    static TKeptValues Read(TByteReader names, TByteReader settings);
    void TakeValues(TByteReader settings);  // the bare values of these very fields

private:
    void Follow(TProject& project);

    std::vector<std::pair<int, int>> choices;  // the fields that choose a row: GlobalId and number
    QByteArray names, namedLayout;             // as last written
    quint32 namedChanges = 0;
};

// What people have ordered or entered where the project else decides. The settings file has no place for it among its
// numbers, so it stands behind them.
class TKeptOrders {
public:
    struct TPlace {
        int FB = 0;                  // its GlobalId
        int Field = 0, TrustOf = 0;  // the number of the field or that of the reference
        auto operator<=>(const TPlace&) const = default;
    };

    void Keep(const TPlace& place, const TFieldValue& said) {  // said is unknown where the order holds whatever it is
        orders[place] = said;
        ++changes;
    }
    void Forget(const TPlace& place) { orders.erase(place); }  // what stands there is the project's again
    const TFieldValue* Said(const TPlace& place) const;        // nil: nothing is kept there
    void Clear() { orders.clear(); }
    quint32 Changes() const { return changes; }  // grows with each order
    std::vector<TKeptBlock> Take(const TProject& project) const;

private:
    std::map<TPlace, TFieldValue> orders;
    quint32 changes = 0;
};
