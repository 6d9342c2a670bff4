// What both code generators share: one pass over the intermediate code, a template of bytes for each instruction, and
// counters that know at every point where the values of the abstract stacks lie. A target adds its table and its words.
//
// A template is words between blanks: upper-case hexadecimal digits are bytes, the rest are
//   spill  save the accumulator when it holds a value          back   take it back when one is still there
//   +I -I  one value more or less on a stack: I integers, A arguments, F floats, S strings, H hidden values
//   +I?    the value fills an open slot; without one it is pushed     fill   the value replaces the open slot below it
//   p      make the parameter reachable                        K      the constant
//   const  a new data slot with the constant                   temp   a string slot until the end of the statement
//   L      the place of that data slot                         X12    the place of procedure 12
//   continue  the CONTINUE jumps of the loop land here
//   jump   the distance of a forward jump                      A|B    A in the absolute, B in the relative form
#pragma once

#include <vector>

#include "st/generator.h"

class TTemplateGenerator {
public:
    virtual ~TTemplateGenerator() = default;
    TMachineCode Generate(QByteArrayView code, TSTType kind);

protected:
    struct TRow {
        TICOp Op;
        const char* Plain;            // operands on the stacks
        const char* Param = nullptr;  // the right operand is a parameter that was not loaded
        const char* Const = nullptr;  // or a constant
    };
    using TTable = std::vector<TRow>;

    TTemplateGenerator(bool relative, int wordSize, const char* farJump)
        : relative(relative), wordSize(wordSize), farJump(farJump) {}
    void Use(const TTable& table);  // later tables replace rows of earlier ones

    void Emit(const char* words, const TICInstr& operand);
    void Emit(const char* words) { Emit(words, at); }
    virtual bool Word(std::string_view word, const TICInstr& operand) = 0;
    virtual void Prologue() = 0;
    virtual void Epilogue(TSTType kind) = 0;
    virtual void Data() = 0;  // what stands behind the code
    virtual bool Special(TICOp) { return false; }
    virtual void FreeTemps() {}
    virtual bool CanFuse(TICOp load, TICOp next) const;
    virtual void Call(const TICInstr& call) = 0;

    void Byte(int v) { out.append(char(v)); }
    void Number(qint32 v, int size) { out.append(reinterpret_cast<const char*>(&v), size); }
    void Link(int what, int size);  // an empty place of "size" bytes
    void LinkAt(int what, int where);
    void LinkSlot(int size) { Link(-1 - slot, size); }
    int NewSlot(quint32 value, bool isFloat = false);

    bool relative;
    TICInstr at;  // the instruction being translated
    QByteArray out;
    int ints = 0, args = 0, floats = 0, strings = 0, hidden = 0;
    bool floatsInRegisters = true;  // of the x87, which has eight
    std::vector<int> calls;         // integers put aside by open calls
    struct TSlot {
        quint32 Value;
        bool IsFloat;
    };
    std::vector<TSlot> dataSlots;
    int slot = 0;  // the one that L means
    std::vector<int> temps, tempsInUse;
    // 16-bit relative form: the table's segment is at hand. Known at a label only when every way there knows it.
    bool segmentKnown = false;

private:
    struct TJump {
        int At;  // just behind its distance
        bool SegmentKnown;
    };
    struct TLoop {
        std::vector<int> Breaks, Continues;
    };

    void Translate();
    void Land(int jump);
    void LandAll(std::vector<int>& jumps);
    void OpenJump(std::vector<int>& list);
    void CheckAtRest();
    void EndTemps();
    void DropWords(int n);
    void TakeTemp();
    void Count(int& depth, int change);

    int wordSize;
    const char* farJump;
    TRow rows[ICOpCount] = {};
    TICInstr fused;  // a load that its operator takes over; icEnd: none
    std::vector<quint16> links;
    std::vector<int> places;  // of each intermediate instruction in the output
    std::vector<TJump> jumps;
    std::vector<int> exits;
    std::vector<TLoop> loops;
    QByteArrayView source;
};
