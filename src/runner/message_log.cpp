#include "runner/message_log.h"

#include <algorithm>

namespace {

// In a changed project the number of a source may belong to another block or field, so the words count too.
bool SaySame(const TMessInfo& a, const TMessInfo& b) {
    return a.Value == b.Value && a.Level == b.Level && a.Text == b.Text && a.FBName == b.FBName &&
           a.AgrName == b.AgrName;
}

bool IsDone(const TMessInfo& m) {
    constexpr int informative = 3;
    return m.Acknowledged && (!m.Active() || m.Level <= informative);
}

}  // namespace

void TMessageLog::Enter(TMessInfo& m) {
    TSource& source = SourceOf(m);
    if (!source.Last || source.Last->StartTime <= m.StartTime) source.Last = &m;
    if (m.Active()) source.Active.push_back(&m);
}

TMessageLog::TVerdict TMessageLog::Add(const TMessPtr& message) {
    TSource& source = SourceOf(*message);
    std::erase_if(source.Active, [&](TMessInfo* before) {
        const bool ends = !SaySame(*before, *message);
        if (ends) before->EndTime = message->StartTime;
        return ends;
    });
    // The latest by its time may be one that has ended, when the server's clock was put back.
    if (message->Active() && !source.Active.empty()) return mvKnown;
    const TMessInfo* last = source.Last;
    if (last && SaySame(*last, *message) && (last->Active() || !message->Active())) return mvKnown;
    if (!(ShowMask >> message->Level & 1)) return mvHidden;

    const auto later = [](double time, const TMessPtr& m) { return time < m->StartTime; };
    const auto at = std::upper_bound(messages.begin(), messages.end(), message->StartTime, later);
    if (messages.empty() || Current >= at - messages.begin()) ++Current;
    messages.insert(at, message);
    Enter(*message);
    return mvTaken;
}

void TMessageLog::End(int i, TDateTime time) {
    TMessInfo& m = *(*this)[i];
    m.EndTime = time;
    std::erase(SourceOf(m).Active, &m);
}

bool TMessageLog::Cleanup() {
    const auto isDone = [](const TMessPtr& m) { return IsDone(*m); };
    const auto current = messages.begin() + std::max(Current, 0);
    const auto before = std::count_if(messages.begin(), current, isDone);
    if (before == 0 && std::none_of(current, messages.end(), isDone)) return false;

    std::erase_if(messages, isDone);
    Current = std::min(Current - int(before), Count() - 1);
    sources.clear();
    for (const TMessPtr& m : messages) Enter(*m);
    return true;
}

int TMessageLog::IndexOf(const TMessPtr& message) const {
    const auto it = std::ranges::find(messages, message);
    return it == messages.end() ? -1 : int(it - messages.begin());
}

int TMessageLog::ActiveCount() const {
    return int(std::count_if(messages.begin(), messages.end(), [](const TMessPtr& m) { return m->Active(); }));
}

bool TMessageLog::HasUnacknowledged() const {
    return std::any_of(messages.begin(), messages.end(),
                       [](const TMessPtr& m) { return m->Active() && !m->Acknowledged; });
}

int TMessageLog::FindUnacknowledged(int from) const {
    for (int step = 0; step < Count(); ++step)
        if (const int i = (from + step) % Count(); !messages[size_t(i)]->Acknowledged) return i;
    return -1;
}
