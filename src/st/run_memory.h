// What compiled code sees as memory during one run, window by window. Cells are the fields themselves; texts and blocks
// are seen as handles that live as long as the run.
#pragma once

#include <cstring>
#include <memory>
#include <span>

#include "st/address_space.h"
#include "st/machine.h"

class TRunMemory {
public:
    TRunMemory(const TLinkedCode& program, std::span<const TTarget> params);
    ~TRunMemory();

    template <class T>
    T Read(quint32 address) {
        T v;
        if (const quint8* at = Direct(address, sizeof v)) [[likely]] {
            std::memcpy(&v, at, sizeof v);
        } else {
            const quint32 raw = ReadSlow(address, sizeof v);
            std::memcpy(&v, &raw, sizeof v);
        }
        return v;
    }
    template <class T>
    void Write(quint32 address, T v) {
        if (quint8* at = Direct(address, sizeof v)) [[likely]] {
            std::memcpy(at, &v, sizeof v);
        } else {
            quint32 raw = 0;
            std::memcpy(&raw, &v, sizeof v);
            WriteSlow(address, sizeof v, raw);
        }
    }
    quint32 ReadBytes(quint32 address, int count);
    void WriteBytes(quint32 address, int count, quint32 v);

    void Push(quint32 v) {
        if (Registers[4] < StAddress(wnStack) + 4) [[unlikely]]
            StackFault();
        Registers[4] -= 4;
        std::memcpy(stack + (Registers[4] & WindowMask), &v, 4);
    }
    quint32 Pop() {
        if (Registers[4] > StackTop - 4) [[unlikely]]
            StackFault();
        quint32 v;
        std::memcpy(&v, stack + (Registers[4] & WindowMask), 4);
        Registers[4] += 4;
        return v;
    }
    void MoveStack(qint32 by);

    // The text behind a handle; nil is the empty one. A text variable is a parameter, an element or a data slot;
    // reading it as a number gives a handle to the text that it has then.
    QString Text(quint32 handle);
    void SetText(quint32 variable, const QString& text);
    quint32 OpenText(quint32 variable);  // where its characters can be changed

    // Sum of a vector's or a text's place and a distance, which must not leave it.
    static quint32 ElementAddress(quint32 a, quint32 b) {
        const quint32 sum = a + b;
        if (const quint32 window = sum >> WindowBits; window != a >> WindowBits && window != b >> WindowBits)
            [[unlikely]]
            IndexFault();
        return sum;
    }
    [[noreturn, gnu::noinline]] static void IndexFault();
    [[noreturn, gnu::noinline]] static void StackFault();

    // What stands at an address: one value or a whole block; empty for nil.
    TTarget CellAt(quint32 address);
    quint32 ObjectAddress(const TTarget& what);

    static constexpr quint32 StackSize = 32 * 1024;  // a program of 8 KB cannot push more
    static constexpr quint32 StackTop = StAddress(wnStack, StackSize);
    quint32 Registers[9];  // EAX ECX EDX EBX ESP EBP ESI EDI, and one that reads as 0

private:
    struct THandles;

    quint8* Direct(quint32 address, quint32 size) {
        static constexpr quint8 Sizes[StorageCount] = {0, 1, 1, 2, 2, 4, 4, 0, 0};
        const quint32 window = address >> WindowBits, offset = address & WindowMask;
        if (const quint32 p = window - wnCells; p < cells.size()) [[likely]] {
            const TTarget& cell = cells[p];
            if (offset + size > Sizes[cell.Storage] || !cell.Value) [[unlikely]]
                return nullptr;
            return static_cast<quint8*>(cell.Value) + offset;
        }
        if (window == wnImage && offset >= program.CodeSize && offset - program.CodeSize + size <= program.SlotBytes)
            return slotBytes + (offset - program.CodeSize);
        if (window == wnStack && offset >= (Registers[4] & WindowMask) && offset + size <= StackSize)
            return stack + offset;
        return nullptr;
    }
    [[gnu::noinline]] quint32 ReadSlow(quint32 address, quint32 size);
    [[gnu::noinline]] void WriteSlow(quint32 address, quint32 size, quint32 value);
    TFB* ElementsOwner(quint32 window);
    quint32 ReadElement(TFB* vector, quint32 offset, quint32 size);
    QString* Variable(quint32 address);
    QString* TextAt(quint32 window);
    quint32 Keep(const QString& text);
    THandles& Handles();

    const TLinkedCode& program;
    std::span<const TTarget> cells;
    std::unique_ptr<THandles> handles;  // most programs know neither texts nor blocks
    // A copy of the parameters, since a procedure may give the running calculator other references.
    alignas(TTarget) std::byte copy[256 * sizeof(TTarget)];
    quint8 slotBytes[MaxStSlots * 4];
    alignas(8) quint8 stack[StackSize];  // never cleared: only what was pushed can be read
};
