// A dispatcher: the bus or the rack through which modules are reached. It knows which models there are and what their
// properties mean, and sums up the alarms of its modules. The modules come to it by their references.
#pragma once

#include <ranges>

#include "blocks/modules/module.h"

struct TModuleChoice {
    QString Text;
    int Value = 0;
};

// What an engineer may choose for a setting. Without items the setting is simply Default.
struct TModuleChoices {
    QString Caption = {};
    std::vector<TModuleChoice> Items = {};
    int Default = 0;

    QString TextOf(int value) const;  // empty: there is no such item
    // Items that carry first, first + 1 and so on.
    static TModuleChoices Numbered(const QString& caption, const QStringList& texts, int first = 0);
    // The rows of a table that are meant for the module's type, each with its place from 1.
    template <class Table>
    static TModuleChoices Models(const Table& table, const TFBIO* module) {
        TModuleChoices list;
        for (int n = 1; const auto& row : table) {
            if (!module || module->Type == row.Type) list.Items.push_back({row.Name.toString(), n});
            ++n;
        }
        return list;
    }
};

class TFBDisp : public TFBType<TFBDisp, TFB> {
public:
    static constexpr size_t MaxModules = 512;

    quint8 NoServs = 0, TimeOuts = 0, WatchDogs = 0, Errors = 0, Checksums = 0, NoDatas = 0, SlowServs = 0;
    quint16 NNoServ = 0, NTimeOut = 0, NWatchDog = 0, NError = 0, NChecksum = 0;

    static TTypeDesc Describe();
    void Start() override;
    void Done() override;
    void ClearCounters();  // its own and those of its modules

    const std::vector<TFBIO*>& Modules() const { return modules; }
    const std::vector<TFBIO*>& ModulesToCheck() const;  // a form checks its working copy, to which no module comes
    quint8 ModuleCount() const { return quint8(std::min<size_t>(modules.size(), 255)); }  // as its byte fields hold it
    // A module that is here already moves to the end: after a pass over all references the list is in project order.
    virtual void AddModule(TFBIO& module);
    virtual void RemoveModule(TFBIO& module);
    virtual void ModuleStarted(TFBIO&) {}                   // gives an analog module the range of its codes
    virtual void ModuleStateChanged(TFBIO&, TPollState) {}  // called before the state changes

    // Together they tell this dispatcher from the others of its controller, also in a project that simulates it.
    virtual quint16 DispType() const { return Type; }
    virtual quint16 DispSubtype() const { return 0; }

    // ── For the engineer. Without a module, the list holds every model.
    virtual TModuleChoices UnitTypeList(const TFBIO*) const { return {}; }
    virtual TModuleChoices Prop1Values(const TFBIO&) const { return {}; }
    virtual TModuleChoices Prop2Values(const TFBIO&) const { return {}; }
    virtual int MaxChannels(const TFBIO& module) const = 0;  // 0: the module does not fit
    // MaxChannels; a module that is half of a board also gets the number from which its channels are counted.
    virtual int NumberChannels(TFBIO& module) const { return MaxChannels(module); }
    virtual QString ChannelName(const TFBIO& module, int i) const { return NumberedChannelName(module, i); }
    static QString NumberedChannelName(const TFBIO& module, int i);

    // Marks for the editors of projects; the running plant asks none of them.
    virtual bool Feature1() const { return false; }
    virtual bool Feature2(const TFBIO*) const { return false; }
    virtual bool Feature3(const TFBIO*) const { return true; }
    virtual bool Feature4() const { return false; }

protected:
    quint8 ModulesWith(TBool TFBIO::*alarm) const;
    std::vector<const TFBIO*> LaterOnSamePlace(const TFBIO& module) const;  // so that a check meets each pair once

private:
    void ClearOwnCounters();

    std::vector<TFBIO*> modules;
};

// All blocks at a module's address: one piece of hardware may have inputs and outputs.
inline auto PartsOf(const TFBIO& module) {
    return module.Dispatcher->Modules() |
           std::views::filter([unitNo = module.UnitNo](const TFBIO* part) { return part->UnitNo == unitNo; });
}
