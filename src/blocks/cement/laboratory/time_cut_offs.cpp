#include "blocks/cement/laboratory/time_cut_offs.h"

#include <algorithm>
#include <cmath>

#include "base/pattern.h"

bool TTimeCutOffs::IsNew(TDateTime time) const {
    return std::ranges::find(times, time) == times.end();
}

bool TTimeCutOffs::Add(bool sort, TDateTime time) {
    Assert(time == Undefined || (time >= 0 && time < 1), u"Отсечка должна быть временем суток"_s);
    if (!IsNew(time)) return false;
    Pack();
    if (Count() < MaxCount) times.push_back(time);
    if (sort) Sort();
    return true;
}

void TTimeCutOffs::Delete(int n) {
    Assert(n >= 0 && n < Count());
    times.erase(times.begin() + n);
}

void TTimeCutOffs::Pack() {
    std::erase(times, Undefined);
}

void TTimeCutOffs::Sort() {
    std::ranges::sort(times);
}

void TTimeCutOffs::Assign(const TTimeCutOffs& other) {
    TTimeCutOffs checked;
    for (const TDateTime time : other.times) checked.Add(false, time);
    checked.Pack();
    checked.Sort();
    *this = std::move(checked);
}

TDateTime TTimeCutOffs::NextTime(TDateTime now) const {
    const TDateTime today = std::trunc(now);
    for (const TDateTime day : {today, today + 1})
        for (const TDateTime time : times)
            if (time != Undefined && now < day + time) return day + time;
    return Undefined;
}

void TTimeCutOffs::Load(TByteReader& block) {
    TTimeCutOffs stored;
    for (quint32 left = block.U32(); left > 0; --left) stored.times.push_back(block.Get<TDateTime>());
    Assign(stored);
}

void TTimeCutOffs::Save(TByteWriter& block) {
    Pack();
    block.I32(Count());
    for (const TDateTime time : times) block.Put<TDateTime>(time);
}

TTypeDesc TFbTimeCutOffs::Describe() {
    return {{fkService, 15},
            fbNoFlags,
            {F<&TFbTimeCutOffs::OnTime>(u"OnTime"_s, u"Признак фиксации"_s, dtStatus),
             F<&TFbTimeCutOffs::NextTime>(u"NextTime"_s, u"Следующее время срабатывания"_s, dtStatus)}};
}

void TFbTimeCutOffs::Serve() {
    if (!std::exchange(Ok, true)) PlanNext();
    const TDateTime now = CachedNow();
    OnTime = next != TTimeCutOffs::Undefined && next <= now;
    const bool clockSetBack = next > now + 1;
    if (OnTime || modified || clockSetBack) PlanNext();
}

void TFbTimeCutOffs::PlanNext() {
    modified = false;
    next = CutOffs.NextTime(CachedNow());
    NextTime = FormatDateTime(u"dd.mm.yyyy hh:nn:ss", next);
}

void TFbTimeCutOffs::LoadExtra(TByteReader& block, quint32) {
    CutOffs.Load(block);
    SetModified();
}

void TFbTimeCutOffs::Define(const QString& what, const QString& text) {
    if (what != u"time") return TFB::Define(what, text);
    const std::optional<TDateTime> time = ParseDateTime(text);
    if (!time) throw EError(u"Это не время суток: "_s + text);
    CutOffs.Add(true, *time);
}
