// The last doses of a dosing point, newest first, as fields that frames can show. Other blocks push them; nothing of
// the history is stored.
#pragma once

#include <array>

#include "engine/fb.h"

constexpr TFBKey kyDosesHistory{fkService, 14};

struct TMassHistData {
    QString Time;
    float Mass = 0, Percent = 0;
};
using TDozesHist = std::array<TMassHistData, 20>;

class TDosesHistory final : public TFBType<TDosesHistory, TFB> {
public:
    QString AName;
    QString DTFormat = u"dd.mm.yyyy hh:nn:ss"_s, MassFormat = u"0.00"_s, PercentFormat = u"0.000"_s;
    quint8 Length = 0;
    quint16 CHID = 0;  // counts the changes, for whoever polls
    TDozesHist History;

    static TTypeDesc Describe();
    void Serve() override;

    void AddDose(TDateTime time, float mass, float percent);
    TMassHistData DeleteDose(size_t row = 0);                           // the newest
    size_t RowOfDose(TDateTime time, float mass, float percent) const;  // or else the newest
    void Clear();
    quint16 ChangeCount() const { return CHID; }
};
