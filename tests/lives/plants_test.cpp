// Whole plants with their own simulation, worked by their orders. Where they are compared, people also work the drives
// by hand.
#include <gtest/gtest.h>

#include <QRegularExpression>

#include "base/disk_file.h"
#include "blocks/drives/control_unit.h"
#include "lives/life.h"
#include "plant/plant_text.h"

namespace {

class TPlantLife final : public TLife {
public:
    // The field that orders the plant, and the one that tells that it runs: "Crush.Orders.Run".
    TPlantLife(const TFate& fate, const QString& text, const QString& order, const QString& runs)
        : TLife(fate, 5), order(order), runs(runs) {
        Plant = text;
        Simulates = true;
        Can(u"it is ordered to run"_s, 20, [this] { Order(true); });
        Can(u"it is ordered to stand"_s, 10, [this] { Order(false); });
        if (!IsCompared()) return;
        static const QRegularExpression line(
            u"^  (aggregate|  (\\w+) : P(?:Motor|Mtr2|Mtr3|VLV2|IVC|ABP|SfcUlu)\\b) ?(\\w*)"_s,
            QRegularExpression::MultilineOption);
        QString aggregate;
        for (const auto& found : line.globalMatch(text.section(u"\ncontroller "_s, 0, 1))) {  // K1
            if (found.capturedView(2).isEmpty())
                aggregate = found.captured(3) + u'.';
            else
                ByHand(aggregate + found.captured(2));
        }
    }

private:
    void ByHand(const QString& drive) {
        const std::pair<QString, TUluCommand> commands[] = {
            {u"Ручное"_s, ucManual},  {u"Автомат"_s, ucAuto},      {u"Включить"_s, ucStart},
            {u"Выключить"_s, ucStop}, {u"В ремонт"_s, ucToRepair}, {u"Из ремонта"_s, ucFromRepair}};
        for (const auto& [name, command] : commands)
            Can(u"%1 «%2»"_s.arg(drive, name), 1,
                [this, drive, command = command] { Block<TUlu>(drive).Set<&TFBObj::Command>(command); });
    }

    struct TField {
        TFB* Block;
        int Number;
        QString Name;
    };
    TField Field(const QString& path) const {
        TFB& block = Block(path.section(u'.', 0, 1));
        return {&block, block.FieldNumberByName(path.section(u'.', 2)), path};
    }
    void Served() override {
        shown.clear();
        Block<TFB>(order.section(u'.', 0, 1)).Project()->ForEachFB([this](TFB& block) {
            if (!block.Aggregate() || block.Index == 0) return;
            for (const QString& name : {u"Mode"_s, u"SSF"_s, u"AlarmNo"_s, u"Active"_s})
                if (const int n = block.FieldNumberByName(name))
                    shown.push_back({&block, n, block.Aggregate()->Name() + u'.' + block.Name() + u'.' + name});
        });
        ordered = false;  // no such order outlives a restart
        orderedAt = Now();
    }
    void Order(bool on) override {
        const TField field = Field(order);
        SetFieldFromText(*field.Block, field.Number, on ? u"True"_s : u"False"_s);
        ordered = on;
        orderedAt = Now();
    }
    void Work() override {}

    std::optional<QString> Judge() override {
        if (!ServerRuns()) return {};
        for (const TField& field : shown) Tell(field.Name, field.Block->FieldValue(field.Number).ToText());
        constexpr quint32 enough = 25000;
        const TField field = Field(runs);
        if (Now() - orderedAt == enough && bool(field.Block->FieldValue(field.Number).Raw) != ordered)
            return ordered ? u"It was ordered to run, and stands"_s : u"It was ordered to stand, and runs"_s;
        return {};
    }

    const QString order, runs;
    std::vector<TField> shown;
    bool ordered = false;
    quint32 orderedAt = 0;
};

void LiveAs(const QString& file, const QString& order, const QString& runs) {
    LiveAll<TPlantLife>({u"3 it is ordered to run; 1000 it is ordered to stand; 2000 it is ordered to run"},
                        QString::fromUtf8(ReadWholeFile(file)), order, runs);
}

}  // namespace

TEST(Lives, Demo) {
    LiveAs(u"demo/demo.plant"_s, u"Line.Orders.Run"_s, u"Mill.Main.SSF"_s);
}
TEST(Lives, Bin) {
    LiveAs(u"examples/bin/Bin.plant"_s, u"Bin.Orders.Run"_s, u"Bin.Feeder.SSF"_s);
}
TEST(Lives, Crusher) {
    LiveAs(u"examples/crusher/Works.plant"_s, u"Crush.Orders.Run"_s, u"Crush.Feeder.SSF"_s);
}
TEST(Lives, Pair) {
    const QString pair =
        uR"(controller K1 upper
  aggregate A
    W : PFBData
      @field One Bool
      @field Other Bool
    One : PMotor upper
      >RS = !True
      >DO0 = A.W.One
      >S1 = A.W.One
    Other : PMotor upper
      >RS = !True
      >DO0 = A.W.Other
      >S1 = A.W.Other
    Pair : PABP upper
      .TCircle = 360000
      .RegTime = 300
      >LU1 = A.One
      >LU2 = A.Other)"_s;
    LiveAll<TPlantLife>({u"3 it is ordered to run; 1000 it is ordered to stand"}, pair, u"A.Pair.ADir"_s,
                        u"A.Pair.SSF"_s);
}
