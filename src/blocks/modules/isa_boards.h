// The seven ISA boards.
#pragma once

#include "blocks/modules/isa_board.h"

class TFBDispA821 final : public TFBType<TFBDispA821, TFBDispISA> {
public:
    static TTypeDesc Describe();
    TModuleChoices Prop2Values(const TFBIO& module) const override;
    bool Feature3(const TFBIO*) const override { return false; }

private:
    const TBoard& Board() const override;
};

class TFBDispDO32 final : public TFBType<TFBDispDO32, TFBDispISA> {
public:
    static TTypeDesc Describe();

private:
    const TBoard& Board() const override;
};

class TFBDispDI32 final : public TFBType<TFBDispDI32, TFBDispISA> {
public:
    static TTypeDesc Describe();

private:
    const TBoard& Board() const override;
};

class TFBDispU96 final : public TFBType<TFBDispU96, TFBDispISA> {
public:
    quint16 AntiFlood = 0;

    static TTypeDesc Describe();
    TBoardKinds BoardKindValues() override;

private:
    const TBoard& Board() const override;
};

// A board that comes in sizes: so many connectors with three ports of eight channels each.
class TConnectorBoard : public TFBDispISA {
public:
    quint16 Connectors = 0;

protected:
    int LastPlace() const override;
    std::vector<TUsualModules> UsualModules() const override;
};

class TFBDispP48D final : public TFBType<TFBDispP48D, TConnectorBoard> {
public:
    TFBDispP48D() { Connectors = 2; }
    static TTypeDesc Describe();
    TBoardKinds BoardKindValues() override;

private:
    const TBoard& Board() const override;
    QString BoardName() const override;
};

class TFBDisp7122 final : public TFBType<TFBDisp7122, TConnectorBoard> {
public:
    TFBDisp7122() { Connectors = 6; }
    static TTypeDesc Describe();
    TBoardKinds BoardKindValues() override;

private:
    const TBoard& Board() const override;
    QString BoardName() const override;
    void CheckModules(QString& text) const override;
};

// Each of its 16 inputs may carry a multiplexer, which is an analog input module with that input as its UnitNo.
class TFBDispAI16 final : public TFBType<TFBDispAI16, TFBDispISA> {
public:
    quint16 Amp1 = 0, Amp2 = 0;  // two bits of gain for each input, from the lowest of Amp1 on
    quint16 AType = 0;
    TBool MuxDiff;

    static TTypeDesc Describe();
    TBoardKinds BoardKindValues() override;
    TModuleChoices Prop1Values(const TFBIO& module) const override;
    TModuleChoices Prop2Values(const TFBIO& module) const override;
    QString ChannelName(const TFBIO& module, int i) const override;
    bool Feature3(const TFBIO* module) const override { return !module || module->Type == ioAI; }

private:
    const TBoard& Board() const override;
    void CheckModules(QString& text) const override;
    void CheckRoomForMultiplexers(QString& text) const;
    void CheckPlaceOf(const TFBIO& module, QString& text) const;
    int GainOfInput(int input) const;
};
