#pragma once

#include <array>

#include "engine/param_vector.h"

// The slurry portions on their way to a horizontal basin, in arrival order, each a vector of component values. The
// first of them may be marked as delivered into the basin that is complete. Commands move portions between the queue
// and the result vector.
class TFBPortion final : public TFBType<TFBPortion, TFBObj> {
public:
    static constexpr quint8 MaxPortions = 12;

    quint8 NSamples = 0, NPrecGB = 0;  // portions in the queue, and how many of them are marked
    TFBVectorBase* Vector = nullptr;

    static TTypeDesc Describe();
    void Constructed() override {
        MenuMask = 0x3FFF;
        SureMenuMask = 80;
    }
    void InitRefs() override;
    void Start() override { Clear(); }
    void Serve() override;
    void ExecCommand(int n) override;
    void LoadSettingsExtra(TByteReader& file) override;
    void SaveSettingsExtra(TByteWriter& file) override;
    QStringList SettingsExtraNames() const override;

private:
    using TPortion = std::vector<float>;

    void Clear();
    void Push();
    void Pop();
    void JoinLastTwo();
    void Show(const TPortion& portion);
    TPortion Sum(int from, int to) const;

    std::array<TPortion, MaxPortions> portions;  // those behind the queue are zero
    int components = 0;
};
