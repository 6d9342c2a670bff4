#pragma once

#include <array>

#include "engine/fb.h"

// Up to 30 routes of material, each through eight drives; a byte beside each drive says what the route wants of it.
class TMarshTab final : public TFBType<TMarshTab, TFBObj> {
public:
    static constexpr int MaxRoutes = 30, Slots = 8;
    using TRoute = std::array<quint8, Slots>;

    static TTypeDesc Describe() { return {{fkUlu, 14}}; }
    TFB* Unit(int route, int slot) const { return RefTarget(Slots * (route - 1) + slot).FB; }  // both from 1

    int ChildCount() const override { return int(routes.size()); }
    void SetChildCount(int n) override;
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;

private:
    std::vector<TRoute> routes;
};
