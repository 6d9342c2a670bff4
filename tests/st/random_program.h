// Writes random programs in intermediate code as the language would: any nesting of expressions and statements over the
// parameters of world.h. What a target cannot do is left out.
#pragma once

#include <random>

#include "st/world.h"

class TRandomProgram {
public:
    TRandomProgram(quint32 seed, TTestForm form) : random(seed), form(form) {}
    QByteArray Make(TSTType kind);

private:
    int Any(int n) { return int(random() % quint32(n)); }
    bool Chance(int percent) { return Any(100) < percent; }
    template <class... T>
    int OneOf(T... v) {
        const int all[] = {int(v)...};
        return all[Any(sizeof...(v))];
    }

    void Index(int depth);
    int Element(int vector, int vectors, int depth);  // indexes; the operand of the opcode that follows
    void Bool(int depth);
    void Int(int depth);
    void Float(int depth);
    void Text(int depth);
    void ShortText(int depth);
    void Chain(int depth, bool inner);
    void FloatCompare(int depth);
    void Choice(int depth, void (TRandomProgram::*value)(int), TICOp merge);
    void Call(int slot, int depth);
    void Statement(int depth);
    void Assignment(int depth);
    void If(int depth);
    void For(int depth);
    void Case(int depth);
    void LeaveLoop();

    std::mt19937 random;
    TTestForm form;
    TICode code;
    std::vector<int> loopCases;  // CASEs open where each loop began
    int cases = 0;
    int texts = 0;  // open text expressions: on controllers their operands change with the variable
};
