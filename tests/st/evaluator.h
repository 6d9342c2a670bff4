// Runs intermediate code literally, as its opcodes are described: the plain judge of the front end, of both code
// generators and of the machine. Slow, unchecked by design where the code is wrong: it throws.
#pragma once

#include <functional>
#include <vector>

#include "st/icode.h"
#include "st/procedures.h"

// A parameter of a program under test. An opcode decides which member it means; a set element keeps its two bytes in
// Int.
struct TTestParam {
    qint32 Int = 0;
    double Float = 0;
    QByteArray Str = {};
    std::vector<TTestParam> Items = {};  // elements of a vector, the first one being number 1

    bool operator==(const TTestParam&) const = default;
};

// How a target computes: with integers of 16 bits, with floats of 6 bytes.
struct TTestForm {
    bool Narrow = false, Real48 = false;
};

long double RoundTo48(long double v);

class TICEvaluator {
public:
    struct TArg {
        TTestParam* Ref = nullptr;
        int Char = 0;  // of the string *Ref, from 1
        qint32 Int = 0;
        float Float = 0;
        QByteArray Str = {};
    };
    struct TResult {
        TRefKind Kind = rkNone;
        qint32 Int = 0;
        float Float = 0;
        QByteArray Str = {};
    };
    using TCall = std::function<TResult(int slot, std::vector<TArg>& args)>;

    explicit TICEvaluator(std::vector<TTestParam>& params, TCall call = {}) : params(params), call(std::move(call)) {}

    // Runs to the end and stores the result of an expression as the kind of the program asks.
    void Run(QByteArrayView code, TSTType kind);

    TTestForm Form;
    qint64 Limit = 1'000'000;  // instructions; more is a fault
    std::vector<qint32> I;
    std::vector<long double> F;
    std::vector<QByteArray> S;

private:
    struct TLoop {
        int Step = 0, End = 0;  // positions of icLoopStep and icLoopEnd
    };
    double Stored(long double v) const { return Form.Real48 ? double(v) : double(float(v)); }
    TLoop FindLoop(QByteArrayView code, int pos) const;
    void Step(const TICInstr& i);
    void Compare(int sign, int order);
    template <class T>
    static T Pop(std::vector<T>& stack);
    TTestParam& Param(int number);
    TTestParam& Element(int number);
    char& Character(int number);

    std::vector<TTestParam>& params;
    TCall call;
    std::vector<TArg> args;
    std::vector<qint32> hidden;
    std::vector<std::vector<qint32>> saved;
    qint32 blockResult = 0;
    TICOp before = icEnd;
};
