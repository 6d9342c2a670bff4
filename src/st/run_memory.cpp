#include "st/run_memory.h"

#include <vector>

#include <QHash>

#include "base/text.h"

TStElements (*StElementsOf)(TFB*) = [](TFB*) { return TStElements(); };

namespace {

constexpr int MaxText = 0xFFFF;

[[noreturn]] void OutsideFault() {
    throw EStFault(u"Обращение за пределы данных калькулятора"_s);
}

constexpr quint32 ElementSize(TStorage kind) {
    return kind < fdtStr ? quint32(StorageSize[kind]) : 4;
}

}  // namespace

struct TRunMemory::THandles {
    struct TElement {
        TFB* FB = nullptr;
        quint32 Index = 0;
    };
    std::vector<QString> Texts;  // by data slot
    std::vector<TFB*> Objects;   // in the order of their addresses
    QHash<TFB*, quint32> ObjectNumbers;
    std::vector<TElement> Elements;  // whose characters were asked for; the oldest gives way
    quint32 NextElement = 0;
};

TRunMemory::TRunMemory(const TProgram& program, std::span<const TCell> cells) : program(program), cells(cells) {
    std::memset(Registers, 0, sizeof Registers);
    Registers[4] = StackTop;
    std::memcpy(slotBytes, program.Image.constData() + program.CodeSize, program.SlotBytes);
}

TRunMemory::~TRunMemory() = default;

TRunMemory::THandles& TRunMemory::Handles() {
    if (!handles) {
        handles = std::make_unique<THandles>();
        handles->Texts = program.SlotTexts;
        handles->Texts.resize(program.SlotBytes / 4);
        handles->Elements.resize(wnObjectElems - wnElemTexts);
    }
    return *handles;
}

void TRunMemory::IndexFault() {
    throw EStFault(u"Индекс за пределами вектора или строки"_s);
}

void TRunMemory::StackFault() {
    throw EStFault(u"Нарушен стек калькулятора"_s);
}

void TRunMemory::MoveStack(qint32 by) {
    const qint64 to = qint64(Registers[4]) + by;
    if (by < 0 || to > StackTop) StackFault();  // code only ever drops what it pushed
    Registers[4] = quint32(to);
}

QString* TRunMemory::Characters(quint32 window) {
    if (const quint32 p = window - wnCellTexts; p < 256)
        return p < cells.size() && cells[p].Kind == fdtStr ? static_cast<QString*>(cells[p].Value) : nullptr;
    if (const quint32 j = window - wnSlotTexts; j < wnElemTexts - wnSlotTexts)
        return j < Handles().Texts.size() ? &Handles().Texts[j] : nullptr;
    if (const quint32 e = window - wnElemTexts; e < wnObjectElems - wnElemTexts) {
        const THandles::TElement element = Handles().Elements[e];
        if (!element.FB) return nullptr;
        const TStElements all = StElementsOf(element.FB);
        if (all.Kind == fdtStr && element.Index < quint32(all.Count))
            return static_cast<QString*>(all.Data) + element.Index;
    }
    return nullptr;
}

TFB* TRunMemory::ElementsOwner(quint32 window) {
    if (const quint32 p = window - wnCellElems; p < 256) return p < cells.size() ? cells[p].FB : nullptr;
    if (const quint32 k = window - wnObjectElems; k < MaxObjects)
        return k < Handles().Objects.size() ? Handles().Objects[k] : nullptr;
    return nullptr;
}

quint32 TRunMemory::ReadElement(TFB* vector, quint32 offset, quint32 size) {
    const TStElements all = StElementsOf(vector);
    const quint32 step = ElementSize(all.Kind), index = step ? offset / step : 0;
    if (step == 0 || offset + size > quint32(all.Count) * step) IndexFault();
    quint32 v = 0;
    if (all.Kind < fdtStr) {
        std::memcpy(&v, static_cast<quint8*>(all.Data) + offset, size);
        return v;
    }
    if (offset % 4 != 0 || size != 4) OutsideFault();
    if (all.Kind == fdtFB) return ObjectAddress(static_cast<TFB**>(all.Data)[index]);
    THandles& h = Handles();
    const quint32 place = h.NextElement++ % quint32(h.Elements.size());
    h.Elements[place] = {vector, index};
    return StAddress(wnElemTexts + place);
}

quint32 TRunMemory::ReadSlow(quint32 address, quint32 size) {
    const quint32 window = address >> WindowBits, offset = address & WindowMask;
    quint32 v = 0;
    if (const quint32 p = window - wnCells; p < cells.size()) {
        const TCell& cell = cells[p];
        if (cell.Kind == fdtUnknown && cell.FB && offset == ElementsOffset && size == 4)
            return StAddress(wnCellElems + p);
        if (!cell.Value) OutsideFault();
        if (cell.Kind == fdtStr && offset == 0 && size == 4) return StAddress(wnCellTexts + p);
        if (cell.Kind == fdtFB && offset == 0 && size == 4) return ObjectAddress(*static_cast<TFB**>(cell.Value));
        // A value narrower than the access continues with zeros.
        const quint32 whole = cell.Kind < fdtStr ? quint32(StorageSize[cell.Kind]) : 0;
        if (offset >= whole) OutsideFault();
        std::memcpy(&v, static_cast<quint8*>(cell.Value) + offset, std::min(size, whole - offset));
        return v;
    }
    if (window == wnTable) {
        if (size != 4 || offset % 4 != 0 || offset / 4 >= cells.size()) OutsideFault();
        return cells[offset / 4] ? StAddress(wnCells + offset / 4) : 0;
    }
    if (window == wnImage) {
        const quint32 data = program.CodeSize + program.SlotBytes;
        if (offset + size > (offset < program.CodeSize ? program.CodeSize : quint32(program.Image.size())))
            OutsideFault();
        if (offset >= program.CodeSize && offset < data) OutsideFault();
        std::memcpy(&v, program.Image.constData() + offset, size);
        return v;
    }
    if (window >= wnObjects) {
        const quint32 object = address - StAddress(wnObjects);
        if (size != 4 || object % ObjectStep != ElementsOffset || object / ObjectStep >= Handles().Objects.size())
            OutsideFault();
        return StAddress(wnObjectElems + object / ObjectStep);
    }
    if (TFB* vector = ElementsOwner(window)) return ReadElement(vector, offset, size);
    if (const QString* text = Characters(window)) {
        if (offset + size > quint32(text->size())) IndexFault();
        const QByteArray bytes = To1251(QStringView(*text).sliced(offset, size));
        std::memcpy(&v, bytes.constData(), size);
        return v;
    }
    OutsideFault();
}

void TRunMemory::WriteSlow(quint32 address, quint32 size, quint32 value) {
    const quint32 window = address >> WindowBits, offset = address & WindowMask;
    if (window >= wnCells + 256 && window < wnObjects) {
        if (TFB* vector = ElementsOwner(window)) {
            const TStElements all = StElementsOf(vector);
            if (all.Kind >= fdtStr) OutsideFault();
            if (offset + size > quint32(all.Count) * ElementSize(all.Kind)) IndexFault();
            std::memcpy(static_cast<quint8*>(all.Data) + offset, &value, size);
            return;
        }
        if (QString* text = Characters(window)) {
            if (offset + size > quint32(text->size())) IndexFault();
            const QString characters = From1251(QByteArrayView(reinterpret_cast<const char*>(&value), size));
            text->replace(offset, size, characters);
            return;
        }
    }
    OutsideFault();
}

quint32 TRunMemory::ReadBytes(quint32 address, int count) {
    switch (count) {
        case 1: return Read<quint8>(address);
        case 2: return Read<quint16>(address);
        default: return Read<quint32>(address);
    }
}

void TRunMemory::WriteBytes(quint32 address, int count, quint32 v) {
    switch (count) {
        case 1: Write(address, quint8(v)); break;
        case 2: Write(address, quint16(v)); break;
        default: Write(address, v);
    }
}

QString TRunMemory::Text(quint32 handle) {
    if (handle == 0) return {};
    const QString* text = handle & WindowMask ? nullptr : Characters(handle >> WindowBits);
    if (!text) OutsideFault();
    return *text;
}

QString* TRunMemory::Variable(quint32 address) {
    const quint32 window = address >> WindowBits, offset = address & WindowMask;
    if (const quint32 p = window - wnCells; p < 256 && offset == 0) return Characters(wnCellTexts + p);
    if (window == wnImage && offset >= program.CodeSize && offset + 4 <= program.CodeSize + program.SlotBytes) {
        const quint32 slot = (offset - program.CodeSize) / 4;
        Write(address, StAddress(wnSlotTexts + slot));
        return &Handles().Texts[slot];
    }
    TFB* vector = ElementsOwner(window);
    if (!vector) return nullptr;
    const TStElements all = StElementsOf(vector);
    if (all.Kind != fdtStr || offset % 4 != 0) return nullptr;
    if (offset / 4 >= quint32(all.Count)) IndexFault();
    return static_cast<QString*>(all.Data) + offset / 4;
}

void TRunMemory::SetText(quint32 variable, const QString& text) {
    if (text.size() > MaxText) throw EStFault(u"Слишком длинная строка"_s);
    QString* to = Variable(variable);
    if (!to) OutsideFault();
    *to = text;
}

TCell TRunMemory::CellAt(quint32 address) {
    if (address == 0) return {};
    const quint32 window = address >> WindowBits, offset = address & WindowMask;
    if (const quint32 p = window - wnCells; p < cells.size() && offset == 0) return cells[p];
    if (window >= wnObjects) {
        const quint32 object = address - StAddress(wnObjects);
        if (object % ObjectStep != 0 || object / ObjectStep >= Handles().Objects.size()) OutsideFault();
        return {.FB = Handles().Objects[object / ObjectStep]};
    }
    TFB* vector = window >= wnCells + 256 ? ElementsOwner(window) : nullptr;
    if (!vector) OutsideFault();
    const TStElements all = StElementsOf(vector);
    const quint32 step = ElementSize(all.Kind);
    if (step == 0 || offset % step != 0) OutsideFault();
    const quint32 index = offset / step;
    if (index >= quint32(all.Count) || index >= 255) IndexFault();
    const quint32 width = all.Kind == fdtStr ? sizeof(QString) : all.Kind == fdtFB ? sizeof(TFB*) : step;
    return {vector, quint8(index + 1), all.Kind, static_cast<quint8*>(all.Data) + index * width};
}

quint32 TRunMemory::ObjectAddress(TFB* fb) {
    if (!fb) return 0;
    THandles& h = Handles();
    const auto known = h.ObjectNumbers.constFind(fb);
    quint32 number = 0;
    if (known != h.ObjectNumbers.constEnd()) {
        number = *known;
    } else {
        if (h.Objects.size() == MaxObjects) throw EStFault(u"Слишком много ФБ в калькуляторе"_s);
        number = quint32(h.Objects.size());
        h.Objects.push_back(fb);
        h.ObjectNumbers.insert(fb, number);
    }
    return StAddress(wnObjects) + number * ObjectStep;
}
