#include "runner/message_log.h"

#include <gtest/gtest.h>
#include <random>

namespace {

TMessageLog::TMessPtr Message(int source, int level, double time, int value) {
    auto m = std::make_shared<TMessInfo>();
    m->FBNumber = quint16(source);
    m->Level = quint8(level);
    m->StartTime = time;
    m->Value = TFieldValue::Of(fdtByte, value);
    return m;
}

// The rules as they are told: a walk over all that is shown, in which the last of the same source decides.
struct TPlainList {
    std::vector<TMessInfo> Shown;

    void Add(const TMessInfo& m, quint8 mask) {
        bool known = false;
        for (TMessInfo& e : Shown) {
            if (e.FBNumber != m.FBNumber || e.FieldIndex != m.FieldIndex) continue;
            const bool same = e.Value == m.Value && e.Level == m.Level;
            known = (same && (e.Active() || !m.Active())) || (known && m.Active());
            if (e.Active() && !same) e.EndTime = m.StartTime;
        }
        if (known || !(mask >> m.Level & 1)) return;
        auto at = Shown.end();
        while (at != Shown.begin() && std::prev(at)->StartTime > m.StartTime) --at;
        Shown.insert(at, m);
    }
    void Cleanup() {
        std::erase_if(Shown, [](const TMessInfo& m) { return m.Acknowledged && (!m.Active() || m.Level <= 3); });
    }
};

bool Same(const TMessageLog::TMessPtr& a, const TMessInfo& b) {
    return a->FBNumber == b.FBNumber && a->Level == b.Level && a->StartTime == b.StartTime && a->EndTime == b.EndTime;
}

}  // namespace

// Values change at random, now and then with an older time, and the operator acknowledges now and then.
TEST(MessageLog, TheIndexBySourceGivesWhatAWalkOverAllWouldGive) {
    std::mt19937 random(7);
    const auto below = [&](int n) { return int(random() % unsigned(n)); };
    TMessageLog log;
    log.ShowMask = 0x7E;
    TPlainList plain;
    for (int step = 1; step < 2000; ++step) {
        const int value = below(3);
        const auto m = Message(below(6), value * 2 + 1 - below(2), step - (below(5) ? 0 : below(9)), value);
        plain.Add(*m, log.ShowMask);
        log.Add(m);
        if (below(2) == 0 && log.Count() > 0) {
            const int i = below(log.Count());
            log[i]->Acknowledged = plain.Shown[size_t(i)].Acknowledged = true;
        }
        const TMessInfo* watched = log.Current < 0 ? nullptr : log[log.Current].get();
        const bool stays = watched && !(watched->Acknowledged && (!watched->Active() || watched->Level <= 3));
        if (below(4) == 0) {
            log.Cleanup();
            plain.Cleanup();
        }
        ASSERT_EQ(log.Count(), int(plain.Shown.size())) << step;
        for (int i = 0; i < log.Count(); ++i) ASSERT_TRUE(Same(log[i], plain.Shown[size_t(i)])) << step << ' ' << i;
        ASSERT_EQ(log.Current < 0, log.Count() == 0);
        ASSERT_TRUE(!stays || log[log.Current].get() == watched) << step;
    }
    EXPECT_GT(log.Count(), 5);
}
