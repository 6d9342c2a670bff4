// An input or output module: one piece of field hardware with its channels. Its dispatcher drives the exchange; the
// module holds the values, the settings of the poll, and the alarms, which it also counts into the dispatcher's sums.
// Channel i is field 256 - i and has no descriptor.
#pragma once

#include "engine/fb.h"
#include "engine/machine.h"
#include "ports/linked_channels.h"

class TFBDisp;

enum TModuleType : quint16 {
    ioDI = kyBoolInputs.Type,
    ioDO = kyBoolOutputs.Type,
    ioAI = kyCodeInputs.Type,
    ioAO = kyCodeOutputs.Type,
    ioRI = kyRealInputs.Type,
    ioRO = kyRealOutputs.Type,
};

// Where a module stands in the exchange on a bus.
enum TPollState : quint8 {
    plReset,    // its status must be reset before any data
    plIdle,     // an input waits for its next poll, an output for a change
    plDue,      // its next data command may go out
    plAwaited,  // a command has gone out
    plBack,     // outputs that are written when the blocks have been served once
};

class TFBIO : public TFBType<TFBIO, TFB>, public TLinkedChannels, public TPlantTeller {
public:
    TPollState PollState = plReset;
    quint8 UnitType = 0, UnitNo = 0;  // its model among the dispatcher's; its address, slot or place
    quint16 Prop1 = 0, Prop2 = 0;     // the dispatcher says what they mean
    qint32 Speed = 0;
    quint8 Channels = 0, FstChanNum = 0;
    QString ChanNames;
    qint32 MinNoServe = 1, MaxNoServe = 100, MaxTimeout = 5, WathcDogTime = 1000, MaxWatchDog = 2500;
    TBool Al_NoServ, Al_TimeOut, Al_WatchDog, Al_Error, Al_Checksum, Al_NoData, AL_SlowServ;
    quint16 SeqErrors = 0, NNoServ = 0, NTimeOut = 0, NWatchDog = 0, NError = 0, NChecksum = 0;
    TBool DataArrived;
    bool Remote = false;  // the outputs leave through the lower level
    TTickTimer StateTimer, WatchDogTimer;
    TTickTimer HeardTimer;  // since it has answered for these channels; a broadcast feeds the watchdog unanswered
    TFBDisp* Dispatcher = nullptr;

    static TTypeDesc Describe();
    void InitRefs() override;
    void Start() override;
    void Done() override;
    bool KnowsItsState() const override;

    // ── Channels, numbered from 1
    static int FieldNoToChanNo(int n);
    static constexpr int ChanNoToFieldNo(int i) { return 256 - i; }
    // A program may write any byte to Channels through a reference, so whoever walks the channels asks here.
    int ChannelCount() const { return std::min<int>(Channels, ChannelCapacity()); }
    void SetChannels(int count);  // another count clears the values; their addresses never change
    QStringView NamePrefix() const;
    void ApplyChannelNames();
    virtual QString ChannelName(int i) const;
    virtual void* ChannelValueAddr(int i) = 0;
    virtual TStorage ChannelStorageKind() const = 0;
    virtual bool ChannelsChanged() = 0;  // the values need handing on
    virtual void MarkChannelsSent() = 0;

    // ── For the link to the controller
    int LinkedChannelCount() const override { return ChannelCount(); }
    bool SendsChannelsDown() const override { return Remote; }
    void ChannelsSentDown() override { MarkChannelsSent(); }
    void ChannelsReceived() override { MarkChannelsSent(); }

    // ── What drivers tell a module
    void SetPollState(TPollState state);
    void SetNoServ();
    void ClearNoServ();
    void SetWatchDog();
    void ClearWatchDogAndError();
    void SetError(bool on);
    void SetChecksumError(bool on);
    void SetTimeout(bool on);
    void ClearCounters();   // and the alarms; the dispatcher's sums stay
    void WithdrawAlarms();  // takes the standing alarms out of the dispatcher's sums, and clears them

    int FieldLimit() const override { return std::max(OwnFieldCount, ChanNoToFieldNo(ChannelCount()) - 1); }
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;

    // The file keeps Channels and FstChanNum as the two bytes of the child count.
    int ChildCount() const override { return Channels | FstChanNum << 8; }
    void SetChildCount(int layout) override;
    void BeforeLoadFields(TByteReader& file, quint32 flags) override;
    void BeforeSaveFields(TByteWriter& file, quint32 flags) override;
    // "@model 7053": a model of the dispatcher by its name, with the properties that the dispatcher proposes for it.
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return {u"@model NAME"_s}; }

protected:
    virtual int ChannelCapacity() const = 0;
    virtual void ClearChannels() = 0;
    // What else the names and kinds of the channels depend on; it follows the names in the file.
    virtual void LoadChannelForm(TByteReader&) {}
    virtual void SaveChannelForm(TByteWriter&) const {}
    bool Accepts(int n, TFieldValue& value) override;
    void FieldWritten(int n) override;
    TTarget ChannelField(int n) override;
    QString ChannelFieldName(int n) const override;

private:
    struct TAlarm;
    static const TAlarm lateAlarm, timeoutAlarm, watchdogAlarm, errorAlarm, checksumAlarm, slowAlarm;

    bool IsChannelField(int n) const { return n <= 255 && n > FieldLimit() && n > FieldCount(); }
    void SetAlarm(const TAlarm& alarm, bool on);
    void SetFailure(const TAlarm& alarm, bool on);
    void UpdateSlowServ(bool failed);

    QStringList channelNames;
};
