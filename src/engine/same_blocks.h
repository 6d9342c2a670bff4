// Which block of a changed plant is the one of before. One rule holds for kept values, for the running hour and for
// every hour of the archive:
//
//     A block of today is the one that had its name in the same aggregate before; where nobody has that name any more,
//     the one of the same number and type. So it is with aggregates and controllers. A field is the one of the same
//     name.
//
// A build sees to it that blocks keep their numbers (plant/former_numbers.h). In older images they have moved on with
// each block that came or went, so a number counts only between neighbours that have kept theirs.
//
// So nobody needs the former project, only the names of its blocks.
#pragma once

#include <span>
#include <vector>

#include <QString>

#include "engine/type_keys.h"

class TFB;
class TProject;

struct TBlockName {
    QString Name = {};  // with its controller and aggregate
    int Id = 0;         // its GlobalId
    TFBKey Type = {};
};
std::vector<TBlockName> NamesOfBlocks(TProject& project);

class TSameBlocks {
public:
    TSameBlocks(std::span<const TBlockName> before, std::span<const TBlockName> now);
    // By GlobalId; 0: there is none.
    int Now(int before) const { return Other(nowOf, before); }
    int Before(int now) const { return Other(beforeOf, now); }

private:
    static int Other(const std::vector<quint16>& ids, int id) { return size_t(id) < ids.size() ? ids[size_t(id)] : 0; }
    bool NeighbourStands(int id, int step) const;
    void Pair(const TBlockName& before, const TBlockName& now);

    std::vector<quint16> nowOf, beforeOf;
};

// The field of that name, whose number was n before; 0: there is none.
int SameField(const TFB& now, QStringView name, int n);
