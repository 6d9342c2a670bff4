// What people have ordered or entered where the project else decides: a tuning, a state, the trust mode of a reference,
// a text. The settings file has no place for it among its numbers, so it stands behind them, by its name.
#pragma once

#include <vector>

#include <QStringList>

#include "base/bytes.h"

class TProject;

class TKeptOrders {
public:
    struct TPlace {
        quint16 FB = 0;                 // its GlobalId
        quint8 Field = 0, TrustOf = 0;  // the number of the field or that of the reference
        bool operator==(const TPlace&) const = default;
    };

    void Keep(TPlace place, bool keep = true);  // false: what stands there is the project's again
    bool Has(TPlace place) const;
    void Clear() { places.clear(); }

    QByteArray Write(const TProject& project) const;  // the values of this moment; empty when there are none
    // Gives the project what an earlier one had. After a long stop it leaves out, and names, what could set a machine
    // going.
    void Read(TProject& project, TByteReader file, QStringList& leftOut);

private:
    std::vector<TPlace> places;
};
