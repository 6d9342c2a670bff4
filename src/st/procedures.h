// The native procedures that programs call by name: timers, strings, blocks, vectors. A library is a table of rows, one
// a name; a row tells the compiler what to accept, the generators how to pass it, the help list what it is good for,
// and holds the function that does the work. Slot numbers stand in compiled code, so they never change.
#pragma once

#include <functional>
#include <vector>

#include <QString>

#include "base/errors.h"
#include "engine/declare.h"

class TDevice;
class TStCall;
struct TStRow;

// How an argument reaches the procedure.
enum TStMode : quint8 {
    pmRef,       // a variable: a field, a block, an element
    pmValue,     // an expression; in a data procedure it is written before the call
    pmReadBack,  // data procedures: read back after the call
    pmBoth,      // data procedures: written before and read back after
    pmFloatReg,  // a float expression left on the float stack, upper level only
};

// The state that the argument checks of one call share: later arguments are compared with the first.
struct TStCheck {
    const TStRow& Row;
    TDevice* Device = nullptr;  // the controller whose program is being compiled
    TFB* First = nullptr;
    int Count = 0;  // elements of the first vector
};

struct TStParam {
    TRefKind Kind = rkNone;  // rkFB: a whole block
    QString Name = {};
    QString Text = {};  // what the argument must be, for messages
    TStMode Mode = pmRef;
    quint16 FBKind = 0, FBType = 0;  // rkFB: 0 accepts any
    // Refuses the address of an argument with a text; empty accepts.
    QString (*Check)(TStCheck& check, TFBAddr address) = nullptr;
    quint8 Field = 0;  // data procedures: the field that carries it

    bool IsFloatValue() const { return Kind == rkFloat && Mode != pmRef; }
};

struct TStRow {
    quint8 Slot = 0;
    QString Name = {}, Module = {}, Help = {};
    TRefKind Result = rkNone;           // rkNone a procedure; rkFB, rkBool, rkInt, rkFloat or rkStr a function
    std::vector<TStParam> Params = {};  // in the order of the call
    void (*Run)(TStCall& call) = nullptr;
    TFB* DataFB = nullptr;   // the block that implements a data procedure
    quint8 ResultField = 0;  // and its field with the result

    // "QXSTUlu" serves both levels, "QXSTStr/" and "QXSTRand//" the upper one only.
    bool OnLower() const;
};

// Ends the run of a program: a fault of its own or of a procedure that it called.
class EStFault : public EError {
    using EError::EError;
};
// It took too long or called too deep.
class ERunaway : public EStFault {
    using EStFault::EStFault;
};
// The program would read a parameter that has lost its value: this node does not know it. It stays switched on.
class EStUnknown : public EStFault {
    using EStFault::EStFault;
};

// Programs have seven bits for a slot. The first 98 are known to the controllers, and all but one are taken.
constexpr int StFirstNewSlot = 98, StSlotCount = 128;
enum TStSlot : quint8 {
    slElements = 21,  // no procedure: where a vector keeps the address of its elements
    slData = 45,      // runs every data procedure
    slAssign = 67,
    slConcat,
    slClear,
    slUnique,  // strings of compiled code
};

// The block that an argument means: the whole one, or the one that a field holds.
inline TFB* BlockBehind(const TTarget& t) {
    if (t.Storage == fdtFB) return t.Value ? *static_cast<TFB**>(t.Value) : nullptr;
    return t.Value ? nullptr : t.FB;
}

// The arguments and the result of one call. Arguments count from 1 in the order of the row. Access to memory behind a
// reference is checked and raises EStFault.
class TStCall {
public:
    virtual ~TStCall() = default;

    virtual TFB* FB(int i) = 0;       // rkFB by reference; may be nullptr
    virtual TTarget Cell(int i) = 0;  // a field by reference, also a vector's element
    virtual qint32 Int(int i) = 0;    // by value, or the variable's value
    bool Bool(int i) { return Int(i) & 0xFF; }
    virtual double Float(int i) = 0;
    virtual QString Str(int i) = 0;

    virtual void SetInt(int i, qint32 v) = 0;  // into a variable, at its width
    virtual void SetFloat(int i, float v) = 0;
    virtual void SetStr(int i, const QString& v) = 0;

    // The bytes at a variable whatever its kind, as for two neighbouring characters of a string; at most 4.
    virtual quint32 Bytes(int i, int count) = 0;
    virtual void SetBytes(int i, int count, quint32 v) = 0;

    virtual void Ret(qint32 v) = 0;  // rkInt, rkBool
    virtual void RetFloat(double v) = 0;
    virtual void RetStr(const QString& v) = 0;
    virtual void RetFB(const TTarget& what) = 0;  // a returned field can only be compared by the program
};

// Several rows may share a slot and then share its function. A faulty row is a programming error and asserts.
void RegisterSt(std::vector<TStRow> rows);

// Without regard to case; then what the data procedures of the project answer. "context" is theirs.
const TStRow* FindStProc(QStringView name, quint32 context = 0);
const TStRow* FindStSlot(int slot);           // the first row of a slot, nullptr for an empty one
QString StSlotModule(int slot);               // what 16-bit code that uses the slot needs on its controller
const std::vector<const TStRow*>& StProcs();  // in the order of registration, the order of the help list

// An empty table in the place of the program's own for the life of a scope: tests bring their own procedures.
class TStTableScope {
public:
    TStTableScope();
    ~TStTableScope();
    TStTableScope(const TStTableScope&) = delete;

private:
    struct TStTable* before;
};

// Set once by the data procedures.
extern std::function<const TStRow*(QStringView name, quint32 context)> StProcFindHook;

// "" when the argument's address suits the parameter, else why not.
QString ValidateStParam(TStCheck& check, const TStParam& param, TFBAddr address);
QString CheckStParam(TStCheck& check, const TStParam& param, TFBAddr address);  // only the parameter's own check
QString CheckStFB(TStCheck& check, TFBAddr address, const QString& typeText, quint16 kind, quint16 type);
