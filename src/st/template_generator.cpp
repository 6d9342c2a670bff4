#include "st/template_generator.h"

#include <algorithm>

#include "base/text.h"
#include "st/procedures.h"

namespace {

constexpr int MaxJump = 32766;
constexpr int FloatRegisters = 8;

bool Between(TICOp op, TICOp first, TICOp last) {
    return op >= first && op <= last;
}

int HexDigit(char c) {
    return c <= '9' ? c - '0' : c - 'A' + 10;
}

bool IsHex(std::string_view word) {
    return std::ranges::all_of(word, [](char c) { return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'F'); });
}

}  // namespace

void TTemplateGenerator::Use(const TTable& table) {
    for (const TRow& row : table) rows[row.Op] = row;
}

bool TTemplateGenerator::CanFuse(TICOp load, TICOp next) const {
    switch (load) {
        case icLoadBool: return next == icAnd || next == icOr || next == icXor;
        case icLoadLong:
        case icLoadLongConst:
            return next == icIAnd || next == icIOr || next == icIXor || Between(next, icIAdd, icIMod) ||
                   Between(next, icIEq, icILe);
        case icLoadFloat:
        case icLoadFloatConst: return Between(next, icFAdd, icFDiv) || Between(next, icFEq, icFLe);
        default: return false;
    }
}

TMachineCode TTemplateGenerator::Generate(QByteArrayView code, TSTType kind) {
    Assert(kind == stFloat || kind == stBoolean || kind == stFB || kind == stRelayList);
    source = code;
    places.assign(size_t(code.size()), -1);
    Prologue();
    int pos = 0;
    do {
        at = ReadICInstr(code, pos);
        places[size_t(pos)] = int(out.size());
        Translate();
        pos = at.End;
    } while (at.Op != icEnd);
    Assert(fused.Op == icEnd && jumps.empty() && loops.empty());
    Epilogue(kind);
    CheckAtRest();
    Assert(hidden == 0);

    TMachineCode result;
    const quint16 length = quint16(out.size());
    Data();
    result.Links.append(reinterpret_cast<const char*>(&length), 2);
    result.Links.append(reinterpret_cast<const char*>(links.data()), qsizetype(links.size() * 2));
    result.Code = std::move(out);
    return result;
}

void TTemplateGenerator::Translate() {
    if (at.End < source.size() && CanFuse(at.Op, TICOp(quint8(source[at.End])))) {
        fused = at;
        return;
    }
    if (Special(at.Op)) return;
    // A condition is all that its texts were built for, and only one of the ways from here may pass the end of the
    // statement.
    if (at.Op == icJumpIfFalse && ints == 1 && args == 0 && floats == 0 && strings == 0 && calls.empty()) EndTemps();
    const TRow& row = rows[at.Op];
    if (fused.Op != icEnd) {
        const TICInstr operand = std::exchange(fused, {});
        const char* words = ICOperands[operand.Op] == ioParam ? row.Param : row.Const;
        Assert(words != nullptr);
        Emit(words, operand);
        return;
    }
    if (row.Plain) {
        Emit(row.Plain);
        return;
    }
    switch (at.Op) {
        case icEnd:
            EndTemps();
            LandAll(exits);
            break;
        case icJump: {
            Byte(0xE9);
            Number(0, wordSize);
            Assert(!jumps.empty());
            const TJump before = jumps.back();
            Land(before.At);
            jumps.back() = {int(out.size()), segmentKnown};
            segmentKnown = before.SegmentKnown;
            break;
        }
        case icLabel:
            Assert(!jumps.empty());
            Land(jumps.back().At);
            segmentKnown = segmentKnown && jumps.back().SegmentKnown;
            jumps.pop_back();
            break;
        case icJumpBack: {
            const int target = at.End - at.Distance;
            Assert(target >= 0 && target < at.Pos && places[size_t(target)] >= 0);
            Byte(0xE9);
            const int distance = places[size_t(target)] - int(out.size()) - wordSize;
            Assert(-distance <= MaxJump, QString::fromUtf8(farJump));
            Number(distance, wordSize);
            break;
        }
        case icCallBegin:
            Emit("spill");
            calls.push_back(std::exchange(ints, 0));
            break;
        case icCall: {
            const TStRow* row = FindStSlot(at.B);
            Assert(row && row->Params.size() == at.A && at.A <= 17 && !calls.empty() && ints == 0 && args >= at.A);
            Call(at);
            break;
        }
        case icFreeTempStrs: EndTemps(); break;
        case icLoopBegin:
            segmentKnown = false;
            loops.emplace_back();
            break;
        case icLoopEnd:
            Assert(!loops.empty());
            LandAll(loops.back().Breaks);
            loops.pop_back();
            break;
        case icBreak:
        case icContinue:
            Assert(at.A < loops.size());
            OpenJump(at.Op == icBreak ? loops[at.A].Breaks : loops[at.A].Continues);
            break;
        case icExit: OpenJump(exits); break;
        case icPeekHidden:
            Assert(hidden > 0 && ints == 0);
            ints = 1;
            if (!at.A) Emit("5850");
            break;
        case icDrop:
            // Hidden values are only cleared off the machine stack, ahead of a jump out of their CASE statements.
            if (at.B) {
                Assert(ints + hidden >= at.A);
                at.A == 1 ? Byte(0x58) : DropWords(at.A);
            } else {
                Assert(at.A > 0 && ints >= at.A);
                ints -= at.A;
                if (at.A > 1) DropWords(at.A - 1);
                Emit("back");
            }
            break;
        default: Assert(false, u"no code for "_s + QString::fromLatin1(ICNames[at.Op]));
    }
}

void TTemplateGenerator::EndTemps() {
    FreeTemps();
    tempsInUse.clear();
}

void TTemplateGenerator::DropWords(int n) {
    // The addition takes a signed byte.
    for (const int most = 124 / wordSize; n > 0; n -= most) {
        Emit("83C4");
        Byte(std::min(n, most) * wordSize);
    }
}

void TTemplateGenerator::Land(int jump) {
    const int distance = int(out.size()) - jump;
    Assert(distance >= 0);
    Assert(distance <= MaxJump, QString::fromUtf8(farJump));
    std::memcpy(out.data() + jump - wordSize, &distance, size_t(wordSize));
}

void TTemplateGenerator::LandAll(std::vector<int>& list) {
    for (int jump : list) Land(jump);
    if (!list.empty()) segmentKnown = false;
    list.clear();
}

void TTemplateGenerator::OpenJump(std::vector<int>& list) {
    CheckAtRest();
    Byte(0xE9);
    Number(0, wordSize);
    list.push_back(int(out.size()));
}

void TTemplateGenerator::CheckAtRest() {
    Assert(fused.Op == icEnd && ints == 0 && args == 0 && floats == 0 && strings == 0 && calls.empty());
    Assert(tempsInUse.empty());
}

void TTemplateGenerator::Count(int& depth, int change) {
    depth += change;
    Assert(depth >= 0);
    if (floatsInRegisters && floats > FloatRegisters) throw EError(u"Слишком сложное вещественное выражение"_s);
}

void TTemplateGenerator::TakeTemp() {
    const auto free =
        std::ranges::find_if(temps, [this](int t) { return std::ranges::find(tempsInUse, t) == tempsInUse.end(); });
    if (free != temps.end()) {
        slot = *free;
    } else {
        temps.push_back(NewSlot(0));
    }
    tempsInUse.push_back(slot);
}

int TTemplateGenerator::NewSlot(quint32 value, bool isFloat) {
    // A link record cannot name more than 255 slots.
    if (dataSlots.size() == 255) throw EError(u"Слишком много констант и временных строк в калькуляторе"_s);
    dataSlots.push_back({value, isFloat});
    return slot = int(dataSlots.size()) - 1;
}

void TTemplateGenerator::LinkAt(int what, int where) {
    links.push_back(quint16(what));
    links.push_back(quint16(where));
}

void TTemplateGenerator::Link(int what, int size) {
    LinkAt(what, int(out.size()));
    Number(0, size);
}

void TTemplateGenerator::Emit(const char* words, const TICInstr& operand) {
    for (std::string_view rest = words; !rest.empty();) {
        const size_t end = std::min(rest.find(' '), rest.size());
        std::string_view word = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (const size_t bar = word.find('|'); bar != word.npos)
            word = relative ? word.substr(bar + 1) : word.substr(0, bar);

        if (IsHex(word)) {
            for (size_t i = 0; i + 1 < word.size(); i += 2) Byte(HexDigit(word[i]) << 4 | HexDigit(word[i + 1]));
        } else if (word == "spill") {
            if (ints > 0) Byte(0x50);
        } else if (word == "back") {
            if (ints > 0) Byte(0x58);
        } else if (word == "+I?") {
            if (ints == 0) ints = 1;
        } else if (word == "fill") {
            if (ints > 1) Byte(0x59), --ints;
        } else if (word.size() == 2 && (word[0] == '+' || word[0] == '-')) {
            int& depth = word[1] == 'I'   ? ints
                         : word[1] == 'A' ? args
                         : word[1] == 'F' ? floats
                         : word[1] == 'S' ? strings
                                          : hidden;
            Count(depth, word[0] == '+' ? 1 : -1);
        } else if (word == "K") {
            Number(operand.Long, wordSize);
        } else if (word == "const") {
            NewSlot(quint32(operand.Long), true);
        } else if (word == "temp") {
            TakeTemp();
        } else if (word == "L") {
            LinkSlot(wordSize);
        } else if (word == "continue") {
            Assert(!loops.empty());
            LandAll(loops.back().Continues);
        } else if (word == "jump") {
            Number(0, wordSize);
            jumps.push_back({int(out.size()), segmentKnown});
        } else {
            Assert(Word(word, operand), u"unknown word in a template: "_s + QString::fromLatin1(word));
        }
    }
}
