// The stored form of one calculator: the program's text and everything that compiling it produced, the places of its
// parameters, and the code that runs. Every calculator block holds one.
#pragma once

#include <bitset>
#include <memory>
#include <span>
#include <vector>

#include "engine/declare.h"
#include "st/generator.h"

class TLinkedCode;

// A parameter without an address: the reference that should give it leads nowhere.
class ECalcLinkException : public EError {
    using EError::EError;
};

enum TCalcFlag : quint8 {
    cfOnline = 1 << 0,        // may be compiled and sent while the plant runs
    cfRelativeRefs = 1 << 1,  // one code for many tables of parameters: templates
    cfBorrowedCode = 1 << 2,  // an instance, which runs its template's code
    cfNoExec = 1 << 3,
};

class TCalc {
public:
    quint8 State = 0;      // TSTType of the last successful compilation; 0: no valid code
    quint8 Flags = 0;      // TCalcFlag
    quint8 AreaMode = 0;   // which blocks the program may name: any; own, aggregate, controller; own, controller
    bool RanAway = false;  // so it is off for good: another try would hold the plant up again
    QString Text;
    QString Imports;              // a line for each module that the 16-bit code needs
    std::bitset<256> ParamKinds;  // parameters that the program writes
    QByteArray Code32, Links32, Code16, Links16;

    // Places of the values, filled by the owner before Link; entry 0 is the result's. Setting the count empties them.
    std::vector<TTarget> Params = std::vector<TTarget>(1);
    int ParamCount() const { return int(Params.size()) - 1; }
    void SetParamCount(int n);
    // What a property form says of parameter n, whose reference is refs[n - 1].
    const TRefInfo* ParamInfo(int n, const std::vector<TFBAddr>& refs) const;

    void Clear();
    void ClearCode();  // the running code stays until the next Link
    // New text and code, which the next run links.
    void Store(const QString& text, quint8 kind, const TMachineCode& code32, const TMachineCode& code16);

    // The parameters are in place: makes the code ready to run. A failure is shown and switches the calculator off.
    void Link();
    // One run with these parameters; nothing while the calculator is off. A fault switches it off until it is compiled
    // again and goes on to the caller. Returns EAX, the value of an operator list. A parameter without its value ends
    // the run with EStUnknown when the program comes to read it.
    quint32 Run(std::span<const TTarget> params);
    quint32 Exec() { return Run(Params); }

    // Options are TStreamFlag: with sfNames everything, otherwise what a controller needs.
    void Load(TByteReader& file, quint32 options);
    void Save(TByteWriter& file, quint32 options) const;
    int StreamSize(quint32 options) const;
    bool FitsLowerLevel(int limit) const;

private:
    bool IsLeftOut(quint32 options) const;
    bool FailedBefore();  // this text, within the last hour

    std::shared_ptr<const TLinkedCode> running;
    QByteArray runningCode;  // shares its memory with Code32 until new code is stored
    quint8 runState = 0;
    bool linked = false;
    TTickTimer sinceFault;
    QString failedText;
};
