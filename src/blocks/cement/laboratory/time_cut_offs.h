// Times of day at which something is due, such as a sample for the laboratory: a flag for one cycle at each of them.
#pragma once

#include <vector>

#include "engine/fb.h"

// Fractions of a day, each once.
class TTimeCutOffs {
public:
    static constexpr TDateTime Undefined = -1;  // a new row of the form; also "no next time"
    static constexpr int MaxCount = 8191;       // what the project's image has room for

    int Count() const { return int(times.size()); }
    TDateTime Times(int n) const { return times.at(size_t(n)); }  // from 0
    TDateTime& Items(int n) { return times.at(size_t(n)); }       // whoever writes there sorts afterwards
    bool IsNew(TDateTime time) const;
    bool Add(bool sort, TDateTime time);  // False: it is there already. Packs first; a full list takes nothing.
    void Delete(int n);
    void Clear() { times.clear(); }
    void Pack();  // drops what is undefined
    void Sort();
    void Assign(const TTimeCutOffs& other);
    TDateTime NextTime(TDateTime now) const;  // strictly later

    void Load(TByteReader& block);
    void Save(TByteWriter& block);

private:
    std::vector<TDateTime> times;
};

class TFbTimeCutOffs final : public TFBType<TFbTimeCutOffs, TFB> {
public:
    TBool OnTime;
    QString NextTime;
    TTimeCutOffs CutOffs;

    static TTypeDesc Describe();
    void Start() override { PlanNext(); }
    void Serve() override;
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32) override { CutOffs.Save(block); }
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return {u"@time HH:MM"_s}; }

    void SetModified() { modified = true; }

private:
    void PlanNext();

    TDateTime next = TTimeCutOffs::Undefined;
    bool modified = false;
};
