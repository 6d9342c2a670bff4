// A program with a fixed set of variables of every type, compiled and run by the evaluator; for tests of the language.
#pragma once

#include "base/format.h"
#include "st/evaluator.h"
#include "st/front_end.h"

class TTestNames : public TStParamList {
public:
    TTestNames();

    bool OnlyNumbers() const override { return false; }
    bool Find(QStringView name, bool wantFB, int& number, QString& why) override;
    QString Text(int number) override { return number < int(Rows.size()) ? Rows[number].Name : QString(); }
    TSTType Type(int number, TSTType) override { return Rows.at(number).Type; }
    bool CanWrite(int number, QString& why) override;
    std::optional<double> Constant(int number) override;
    std::optional<qint32> NamedValue(int number, QStringView name) override;
    std::optional<TFBAddr> Address(int number, int indexes) override;
    bool FindDataField(const TStRow& row, int field, int& number, QString& why) override;
    const TStRow* FindProc(QStringView name) override;

    struct TRow {
        QString Name;
        TSTType Type;
        TTestParam Value;
    };
    std::vector<TRow> Rows;
};

struct TProgram {
    TTestNames Names;
    TQXComp Comp{Names};
    std::vector<TTestParam> Params;

    TProgram() { Comp.Targets = ttUpper; }
    // Compiles and runs; answers the variables that changed, "a=3 s='xy'", or the error.
    std::string Run(const char* text, TSTType kind = stFB);
    std::string Show(const std::vector<TTestParam>& before) const;
};
