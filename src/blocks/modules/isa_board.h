// A board on the ISA bus of a controller is a dispatcher, and its ports and converters are modules. The controller's
// program works it; here a board is a row of data (isa_boards.cpp), from which its lists and its check follow.
#pragma once

#include <functional>
#include <optional>

#include "blocks/modules/channel_sets.h"
#include "blocks/modules/dispatcher.h"

// Where modules of one type may stand on a board, by UnitNo, and what they are there.
struct TBoardPart {
    static constexpr int AsProp1 = -1;  // the channels depend on how the inputs are wired

    TModuleType Type;
    int FirstPlace, LastPlace, Channels;
    std::optional<TCodeRange> Range = {};
    TModuleChoices Models = {}, Prop1 = {}, Prop2 = {};
};

// Modules that a new board gets, one on each of these places.
struct TUsualModules {
    TModuleType Type;
    int FirstPlace, LastPlace;
    quint8 UnitType = 0;
    quint16 Prop1 = 0, Prop2 = 0;
};

struct TBoardAddresses {
    quint16 Default = 272;
    int First = 0, Step = 16;
};

struct TBoard {
    QString Name;
    TBoardAddresses Addresses;
    std::vector<TBoardPart> Parts;
    std::vector<TUsualModules> Usual = {};
};

// The setting that tells the variants of a board apart.
struct TBoardKinds {
    TModuleChoices Choices;
    quint16* Field = nullptr;  // nil: there are none
};

class TFBDispISA : public TFBType<TFBDispISA, TFBDisp> {
public:
    using TCreateModule = std::function<TFBIO&(TModuleType type, int unitNo)>;

    quint16 BaseAddr = 0;

    static TTypeDesc Describe();
    void Constructed() override { BaseAddr = Board().Addresses.Default; }
    void Start() override;
    QString CheckConfig() override;

    quint16 DispSubtype() const override { return BaseAddr; }
    void ModuleStarted(TFBIO& module) override;
    TModuleChoices UnitTypeList(const TFBIO* module) const override;
    TModuleChoices Prop1Values(const TFBIO& module) const override;
    TModuleChoices Prop2Values(const TFBIO& module) const override;
    int MaxChannels(const TFBIO& module) const override;

    TModuleChoices BaseAddrValues() const;
    virtual TBoardKinds BoardKindValues() { return {}; }
    void CreateDefaultModules(const TCreateModule& create) const;

protected:
    virtual const TBoard& Board() const = 0;
    virtual QString BoardName() const { return Board().Name; }
    virtual int LastPlace() const;  // 0: all modules stand on place 0
    virtual std::vector<TUsualModules> UsualModules() const { return Board().Usual; }
    virtual void CheckModules(QString& text) const;

    const TBoardPart* PartOfType(int type) const;
    // Findings that the boards word alike; empty when there is nothing to say.
    QString WrongTypeFinding(const TFBIO& module) const;
    QString NotOnZeroFinding(const TFBIO& module) const;
    QString SamePlaceFinding(const TFBIO& module, const TFBIO& other) const;
    static QString PlaceFinding(const TFBIO& module, const QString& board, int lastPlace);
};
