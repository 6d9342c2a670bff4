// A data calculator that other programs call by its name: its fields are the arguments and the result.
#pragma once

#include "blocks/calc/data_calculator.h"
#include "st/procedures.h"

enum TArgKind : quint8 { akNone, akIn, akOut, akInOut, akRef, akResult };
constexpr int ArgKindCount = 6;
extern const char16_t* const ArgKindNames[ArgKindCount];

class TFBDataProc final : public TFBType<TFBDataProc, TFBDataCalc> {
public:
    static TTypeDesc Describe() { return {kyDataProcedure, fbLink | fbInitRefsOnData}; }
    void Constructed() override;
    void Done() override;

    TArgKind ArgKind(int n) const { return TArgKind(argKinds[n - 1]); }
    void SetArgKind(int n, TArgKind kind) { argKinds[n - 1] = char(kind); }
    const TStRow& Row() const { return row; }  // how programs see it

    void InitRefs() override;
    void Start() override;
    void Serve() override { TFBData::Serve(); }  // the program runs when it is called
    void DeleteField(int n) override;
    void InsertField(int n) override;
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return TFBDataCalc::Definitions() << u"@argument FIELD KIND"_s; }
    bool CodeFitsOnline() const override { return false; }
    QString CheckConfig() override;

protected:
    void FieldCountChanging(int n) override;
    bool IsTrackedField(int n) const override { return ArgKind(n) == akNone && TFBDataCalc::IsTrackedField(n); }
    QString FieldText(int n) const override;

private:
    void BuildRow();
    QString CheckArgument(int n, int result) const;

    QByteArray argKinds;  // a byte for each field
    TStRow row;
};

// What programs can call, for the list that helps to write them: the native procedures, then those of the project.
struct TStHelpLine {
    QString Name;
    const TStRow* Row;
};
std::vector<TStHelpLine> GetSTProcList();

// Enters the call of data procedures into the table of native ones. Once, before any program is compiled.
void RegisterDataProcedures();
