// The six kinds of modules: discrete channels, 16-bit codes and floats, each as input and as output.
#pragma once

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "blocks/modules/held_outputs.h"
#include "blocks/modules/module.h"
#include "engine/machine.h"

// The values of a module and those last handed on. The size is fixed, because references hold addresses in it.
template <class V, int Capacity>
class TChannelBank : public TFBIO {
public:
    std::array<V, Capacity> Values{}, SentValues{};

    void* ChannelValueAddr(int i) override {
        Assert(i >= 1 && i <= Capacity);
        return &Values[size_t(i - 1)];
    }
    TStorage ChannelStorageKind() const override { return StorageOf<V>(); }
    bool ChannelsChanged() override { return ValuesDiffer(); }
    void MarkChannelsSent() override { std::copy_n(Values.begin(), ChannelCount(), SentValues.begin()); }

protected:
    bool ValuesDiffer() const {
        return std::memcmp(Values.data(), SentValues.data(), sizeof(V) * size_t(ChannelCount())) != 0;
    }
    int ChannelCapacity() const override { return Capacity; }
    void ClearChannels() override { Values = SentValues = {}; }
};

bool OutputsLeaveRemotely(const TFBIO& module);
bool OutputsEnabled(const TFBIO& module);

// Outputs are handed on only while the controller allows it, and all of them again each time that it begins to.
template <class Bank>
class TOutputGate : public Bank {
public:
    void Start() override {
        Bank::Start();
        lastEnable = false;
        this->Remote = OutputsLeaveRemotely(*this);
    }
    void Serve() override {
        if (!this->Remote || !ChannelsChanged()) return;
        this->Flags |= fbChannelsChanged;
        this->MarkChannelsSent();
    }
    bool ChannelsChanged() final {
        const bool wasEnabled = std::exchange(lastEnable, OutputsEnabled(*this));
        const bool changed = OutputsChanged(!wasEnabled);  // a word follows its channels all the time
        return lastEnable && changed;
    }

protected:
    virtual bool OutputsChanged(bool justEnabled) { return justEnabled || this->ValuesDiffer(); }

private:
    bool lastEnable = false;
};

// ── Discrete channels. The first sixteen also form a word; any further ones are left alone by it.

class TFBIOBool : public TFBType<TFBIOBool, TChannelBank<TBool, 228>> {
public:
    quint16 Word = 0, SentWord = 0, Inverse = 0;
    quint16 RawWord = 0;  // as the hardware has it, on the far side of Inverse

    static TTypeDesc Describe();
    QString ChannelName(int i) const override;
    void MarkChannelsSent() override;
    quint16 ChannelMask() const { return quint16((1u << WordChannels()) - 1); }
    void PackWord();
    void UnpackWord(quint16 word) { Unpack(word, Values); }
    // Makes the channels and their word agree; when both have changed since they last did, the channels win. True when
    // there is something to hand on.
    bool SettleWord();

protected:
    int WordChannels() const { return std::min(ChannelCount(), 16); }
    void Unpack(quint16 word, std::span<TBool> channels) const;
    void LoadChannelForm(TByteReader& file) override;
    void SaveChannelForm(TByteWriter& file) const override;

private:
    quint16 agreedWord = 0;
};

class TFBIOBoolOut final : public TFBType<TFBIOBoolOut, TOutputGate<TFBIOBool>> {
public:
    THeldOutputs Held;
    bool HasWaited = false;  // for the contacts and the blocks, with the present order

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;
    // The hardware has told how its outputs stand. Where that is not what the channels hold, they are written again.
    // But at first the project adopts it, so that a restart of the program stops no drive: all of it until the blocks
    // have been served, then only what drives hold that have waited for the module.
    void ReadBack(quint16 raw, bool first);
    quint16 Order() {
        SettleWord();
        return (Word ^ Inverse) & ChannelMask();
    }
    quint16 SentOrder() const { return (SentWord ^ Inverse) & ChannelMask(); }
    bool HasLatePush();       // one that turns its machine over has not got through yet
    void TellMachines();      // that the module had lost its power
    void ReconsiderPushes();  // contacts have changed, and what has not been switched on yet was ordered before

protected:
    const TFieldInfo* OwnFieldInfo(int n) const override;
    bool OutputsChanged(bool justEnabled) override { return SettleWord() || justEnabled; }

private:
    bool ControllerHadNoPower();
    void DropUnused();
    TMachine::TOutputs Outputs(quint16 channels) const;

    std::optional<quint16> controllerStarts;  // as many as the controller has told of
};

inline TFBIOBoolOut* DiscreteOutputs(TFBIO& module) {
    return module.Type == ioDO ? static_cast<TFBIOBoolOut*>(&module) : nullptr;
}

class TFBIOBoolInp final : public TFBType<TFBIOBoolInp, TFBIOBool> {
public:
    TBool Filtered;

    static TTypeDesc Describe();
    bool ChannelsChanged() override { return Word != SentWord; }
    void ChannelsReceived() override;
    void SetRawWord(quint16 raw);
    TFBIOBoolOut* PairedOut() const;  // the outputs of the same piece of hardware

private:
    quint16 debounceWord = 0;
};

// ── 16-bit codes of converters

// The codes that a converter knows; signed ones stand in the same 16 bits.
struct TCodeRange {
    bool IsWord;
    int Min, Max;
};

class TFBIOFlt : public TFBType<TFBIOFlt, TChannelBank<quint16, 226>> {
public:
    TBool IsWord;
    quint16 MinValue = 0, MaxValue = 0;

    static TTypeDesc Describe();
    void Start() override;
    void SetRange(const TCodeRange& range);
    TStorage ChannelStorageKind() const override { return IsWord ? fdtWord : fdtInt; }
    void LoadExtra(TByteReader&, quint32) override {}  // older files have something here

protected:
    const TFieldInfo* OwnFieldInfo(int n) const override;
    void LoadChannelForm(TByteReader& file) override;
    void SaveChannelForm(TByteWriter& file) const override;
};

struct TFBIOFltInp final : TFBType<TFBIOFltInp, TFBIOFlt> {
    static TTypeDesc Describe();
    void Start() override;
};

struct TFBIOFltOut final : TFBType<TFBIOFltOut, TOutputGate<TFBIOFlt>> {
    static TTypeDesc Describe();
};

// ── Floats

class TFBIOReal : public TChannelBank<float, 229> {};

struct TFBIORealInp final : TFBType<TFBIORealInp, TFBIOReal> {
    static TTypeDesc Describe();
};

struct TFBIORealOut final : TFBType<TFBIORealOut, TOutputGate<TFBIOReal>> {
    static TTypeDesc Describe();
};
