// A whole cabinet without drives: what its modules show is what there is, and what a program orders stands on their
// outputs. "Runs" means here that something differs.
#include <gtest/gtest.h>

#include "blocks/modules/channel_sets.h"
#include "lives/cabinet.h"
#include "lives/life.h"

namespace {

class TCabinetLife final : public TLife {
public:
    explicit TCabinetLife(const TFate& fate) : TLife(fate) {
        Plant =
            u"controller K1\n  aggregate IO : PIOAgr\n    Line : PCrossPort\n    Bus : PFBDisp7188\n      >Port = IO.Line"_s;
        cabinet.Pace = quint32(Some(u"Pace"_s, 0, 3));
        if (Some(u"Alike"_s, 0, 2) == 2) {  // among modules of one kind every answer looks right
            for (int n = 20; n > 0; --n)
                Add(u"AI%1"_s.arg(n), u"FltInp"_s, u"7013"_s, {.Address = n, .Value = 1000 * n});
        } else {
            for (int n = Some(u"Modules"_s, 1, 3); n > 0; --n) {
                Add(u"DI%1"_s.arg(n), u"BoolInp"_s, u"7053"_s, {.Address = n, .Inputs = quint16(n)});
                Add(u"DO%1"_s.arg(n), u"BoolOut"_s, u"7043"_s, {.Address = 10 + n, .Digits = 4});
            }
            for (int n = 0; n < 4; ++n)
                Add(u"AO%1"_s.arg(n), u"FltOut"_s, u"7024"_s, {.Address = 30},
                    u"\n      .Prop1 = \"0-10 V\"\n      .Prop2 = %1"_s.arg(n));
        }

        Can(u"the program switches lamps"_s, 4, [this] {
            for (TFBIOBoolOut* lamps : outputs) lamps->Values[size_t(Any(0, 15))] = OneIn(2);
        });
        Can(u"the program sets levels"_s, 4, [this] {
            for (TFBIOFltOut* level : levels) level->Values[0] = quint16(Any(0, 65535));
        });
        Can(u"contacts and values change"_s, 4, [this] {
            for (TIOModule& module : cabinet.Modules) module.Inputs ^= quint16(Any(0, 255)), module.Value ^= Any(0, 7);
        });
        for (const auto& [name, weight, until] : cabinet.Faults()) Fails(name, weight, until);
        Fails(u"a gateway keeps the commands"_s, 4, cabinet.Kept);
    }

private:
    void Add(const QString& name, const QString& kind, const QString& model, const TIOModule& module,
             const QString& more = {}) {
        Plant +=
            u"\n    %1 : PFBIO%2\n      >Disp = IO.Bus\n      @model %3\n      .UnitNo = %4"_s.arg(name, kind, model)
                .arg(module.Address) +
            more;
        names << name;
        if (!std::ranges::count(cabinet.Modules, module.Address, &TIOModule::Address))
            cabinet.Modules.push_back(module);
    }

    void Served() override {
        line = &Block<TCrossPort>(u"IO.Line"_s);
        line->FarEnd.emplace();
        inputs.clear(), outputs.clear(), values.clear(), levels.clear();
        for (const QString& name : names) {
            TFB& module = Block(u"IO."_s + name);
            if (auto* fb = dynamic_cast<TFBIOBoolInp*>(&module)) inputs.push_back(fb);
            if (auto* fb = dynamic_cast<TFBIOBoolOut*>(&module)) outputs.push_back(fb);
            if (auto* fb = dynamic_cast<TFBIOFltInp*>(&module)) values.push_back(fb);
            if (auto* fb = dynamic_cast<TFBIOFltOut*>(&module)) levels.push_back(fb);
        }
    }
    void Work() override { cabinet.Work(ServerRuns() ? &*line->FarEnd : nullptr); }

    bool Differs() const {
        const auto real = [this](const TFBIO* module) -> const TIOModule& { return cabinet.At(module->UnitNo); };
        const auto word = [](const TFBIOBool* module) {
            quint16 bits = 0;
            for (int i = 0; i < 16; ++i) bits |= quint16(bool(module->Values[size_t(i)]) << i);
            return bits;
        };
        return std::ranges::any_of(inputs, [&](auto* module) { return word(module) != real(module).Inputs; }) ||
               std::ranges::any_of(outputs, [&](auto* module) { return word(module) != real(module).Outputs; }) ||
               std::ranges::any_of(values, [&](auto* module) { return module->Values[0] != real(module).Value; }) ||
               std::ranges::any_of(levels, [&](auto* module) {
                   return 10000 * module->Values[0] / 65535 != real(module).Levels.at(module->Prop2);
               });
    }
    TSight Look() const override {
        const bool known = ServerRuns() && cabinet.Answers();
        return {.Runs = ServerRuns() && Differs(), .Reached = known, .Known = known};
    }

    TCabinet cabinet;
    QStringList names;
    TCrossPort* line = nullptr;
    std::vector<TFBIOBoolInp*> inputs;
    std::vector<TFBIOBoolOut*> outputs;
    std::vector<TFBIOFltInp*> values;
    std::vector<TFBIOFltOut*> levels;
};

}  // namespace

TEST(Lives, Cabinet) {
    LiveAll<TCabinetLife>({u"Modules 3; Pace 3; 36.36-36.47 a gateway keeps the commands",
                           u"Alike 2; Pace 1; 37.61-38.09 a gateway keeps the commands"});
}
