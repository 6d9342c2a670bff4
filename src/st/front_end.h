// Compiles one program text of the plant into machine code. It knows no blocks: whoever owns it answers what the
// names in the text stand for. A program compiles completely or not at all; then there is one message and the part of
// the text that it concerns.
#pragma once

#include "st/generator.h"
#include "st/procedures.h"

// Describes the parameters of a program. This base knows them by number only and gives each the type that its place
// asks for, which is enough for expressions.
class TStParamList {
public:
    virtual ~TStParamList() = default;

    // Names, named values and lists of statements need a list that knows more than numbers.
    virtual bool OnlyNumbers() const { return true; }
    // "why" may tell what is wrong with a name; left empty, the name is reported as unknown.
    virtual bool Find(QStringView /*name*/, bool /*wantFB*/, int& /*number*/, QString& /*why*/) { return false; }
    virtual QString Text(int /*number*/) { return {}; }  // its name in messages
    virtual TSTType Type(int /*number*/, TSTType wanted) { return wanted; }
    virtual bool CanWrite(int /*number*/, QString& /*why*/) { return true; }
    virtual std::optional<double> Constant(int /*number*/) { return {}; }  // a value compiled in
    virtual std::optional<qint32> NamedValue(int /*number*/, QStringView /*name*/) { return {}; }

    virtual const TStRow* FindProc(QStringView name) { return FindStProc(name); }
    // What an argument passed by reference designates: the parameter itself, an element of it or of an inner vector.
    virtual std::optional<TFBAddr> Address(int /*number*/, int /*indexes*/) { return {}; }
    // "" when it suits; "ownCheck" leaves the kind of the argument aside.
    virtual QString CheckArg(TStCheck&, const TStParam&, TFBAddr, bool /*ownCheck*/) { return {}; }
    // The number of a data procedure's field, or of the procedure itself for field 0.
    virtual bool FindDataField(const TStRow&, int /*field*/, int& /*number*/, QString& /*why*/) { return false; }
};

enum TStTarget : quint8 { ttUpper = 1, ttLower = 2 };  // bits: code for the stations, for the controllers

class TQXComp {
public:
    explicit TQXComp(TStParamList& params) : params(params) {}

    // stFloat and stBoolean compile one expression, stFB a list of statements, stRelayList a chain of relay operations.
    // stInt and stString are expressions too, but no calculator yields them: they end as intermediate code.
    bool Compile(const QString& text, TSTType kind);

    quint8 Targets = ttUpper | ttLower;
    bool RelativeRefs = false;  // one code for many tables of parameters
    bool Real48 = false;        // the controllers' floats

    bool Compiled = false;
    QString Msg;
    int ErrStart = 0, ErrEnd = 0;  // first and last character, counted from 1
    TICode Code;
    TMachineCode Code32, Code16;

private:
    void Generate(TSTType kind);

    TStParamList& params;
};
