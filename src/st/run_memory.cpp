#include "st/run_memory.h"

#include <vector>

#include <QHash>

#include "base/format.h"
#include "base/text.h"
#include "engine/param_vector.h"
#include "engine/project.h"
#include "st/set_element.h"

namespace {

constexpr int MaxText = 0xFFFF;

[[noreturn]] void OutsideFault() {
    throw EStFault(u"Обращение за пределы данных калькулятора"_s);
}

void CheckKnown(const TTarget& cell) {
    if (!cell.Value && cell.Storage != fdtUnknown) throw EStUnknown(u"Значение неизвестно"_s);
}

// The elements of a vector block as compiled code counts them: texts and blocks are seen as 32-bit handles.
struct TElements {
    explicit TElements(TFB* fb) {
        if (fb->Kind != fkParamVector) return;
        auto& vector = static_cast<TFBVectorBase&>(*fb);
        Kind = vector.ElemType();
        Count = quint32(vector.OwnFieldCount);
        Data = Count ? vector.Element(1) : nullptr;
        Step = Kind < fdtStr ? quint32(StorageSize[Kind]) : 4;
    }
    TStorage Kind = fdtUnknown;
    void* Data = nullptr;
    quint32 Count = 0, Step = 1;
};

// Code reads the result of a controller timer as a pair of bytes; the second is the timer's input. Nil for others.
quint8* SecondByte(const TTarget& cell) {
    TFB* timer = cell.Info && cell.Value ? SetElementOf(cell.FB, cell.Info->Number) : nullptr;
    return timer ? static_cast<quint8*>(timer->FieldAddr(timer->TypeInfo().FieldNamed(u"Active"))) : nullptr;
}

QString FieldText(const TTarget& field) {
    if (!field.FB || !field.Info) return {};
    const TProject* project = field.FB->Project();
    return (project ? project->GetFullFBName(field.FB) : field.FB->Name()) + u'.' + field.Info->Name;
}

}  // namespace

struct TRunMemory::THandles {
    std::vector<QString> SlotTexts;
    std::vector<QString> Texts;  // a ring; no expression holds enough texts to overwrite one that it needs
    quint32 NextText = 0;
    std::vector<TFB*> Objects;  // in the order of their addresses
    QHash<const void*, quint32> ObjectNumbers;
};

TRunMemory::TRunMemory(const TLinkedCode& program, std::span<const TTarget> params) : program(program), cells(params) {
    static_assert(std::is_trivially_copyable_v<TTarget>);
    Assert(params.size() <= 256);
    if (program.Calls && !params.empty()) {
        std::memcpy(copy, params.data(), params.size_bytes());
        cells = {reinterpret_cast<const TTarget*>(copy), params.size()};
    }
    std::memset(Registers, 0, sizeof Registers);
    Registers[0] = StAddress(wnTable);
    Registers[4] = StackTop;
    std::memcpy(slotBytes, program.Image.constData() + program.CodeSize, program.SlotBytes);
}

TRunMemory::~TRunMemory() = default;

TRunMemory::THandles& TRunMemory::Handles() {
    if (!handles) {
        handles = std::make_unique<THandles>();
        handles->SlotTexts = program.SlotTexts;
        handles->SlotTexts.resize(program.SlotBytes / 4);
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

QString* TRunMemory::TextAt(quint32 window) {
    if (const quint32 p = window - wnCellTexts; p < 256)
        return p < cells.size() && cells[p].Storage == fdtStr ? static_cast<QString*>(cells[p].Value) : nullptr;
    if (window < wnSlotTexts || window >= wnObjectElems) return nullptr;
    std::vector<QString>& texts = window < wnTexts ? Handles().SlotTexts : Handles().Texts;
    const quint32 n = window - (window < wnTexts ? wnSlotTexts : wnTexts);
    return n < texts.size() ? &texts[n] : nullptr;
}

quint32 TRunMemory::Keep(const QString& text) {
    THandles& h = Handles();
    const quint32 n = h.NextText++ % (wnObjectElems - wnTexts);
    if (n < h.Texts.size())
        h.Texts[n] = text;
    else
        h.Texts.push_back(text);
    return StAddress(wnTexts + n);
}

TFB* TRunMemory::ElementsOwner(quint32 window) {
    if (const quint32 p = window - wnCellElems; p < 256) return p < cells.size() ? cells[p].FB : nullptr;
    if (const quint32 k = window - wnObjectElems; k < MaxObjects)
        return k < Handles().Objects.size() ? Handles().Objects[k] : nullptr;
    return nullptr;
}

quint32 TRunMemory::ReadElement(TFB* vector, quint32 offset, quint32 size) {
    const TElements all(vector);
    if (offset + size > all.Count * all.Step) IndexFault();
    quint32 v = 0;
    if (all.Kind < fdtStr) {
        std::memcpy(&v, static_cast<quint8*>(all.Data) + offset, size);
        return v;
    }
    if (offset % 4 != 0 || size != 4) OutsideFault();
    if (all.Kind == fdtFB) return ObjectAddress({static_cast<TFB**>(all.Data)[offset / 4]});
    return Keep(static_cast<QString*>(all.Data)[offset / 4]);
}

quint32 TRunMemory::ReadSlow(quint32 address, quint32 size) {
    const quint32 window = address >> WindowBits, offset = address & WindowMask;
    quint32 v = 0;
    if (const quint32 p = window - wnCells; p < cells.size()) {
        const TTarget& cell = cells[p];
        if (cell.Storage == fdtUnknown && cell.FB && offset == ElementsOffset && size == 4)
            return StAddress(wnCellElems + p);
        CheckKnown(cell);
        if (!cell.Value) OutsideFault();
        if (cell.Storage == fdtStr && offset == 0 && size == 4) return Keep(*static_cast<QString*>(cell.Value));
        if (cell.Storage == fdtFB && offset == 0 && size == 4) return ObjectAddress(cell);
        if (cell.Storage == fdtBool && offset == 0)
            if (const quint8* wanted = SecondByte(cell)) return *static_cast<quint8*>(cell.Value) | *wanted << 8;
        // A value narrower than the access continues with zeros.
        const quint32 whole = cell.Storage < fdtStr ? quint32(StorageSize[cell.Storage]) : 0;
        if (offset >= whole) OutsideFault();
        std::memcpy(&v, static_cast<quint8*>(cell.Value) + offset, std::min(size, whole - offset));
        return v;
    }
    if (window == wnTable) {
        if (size != 4 || offset % 4 != 0 || offset / 4 >= cells.size()) OutsideFault();
        return HasAddress(cells[offset / 4]) ? StAddress(wnCells + offset / 4) : 0;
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
    if (const QString* text = TextAt(window)) {
        if (offset + size > quint32(text->size())) IndexFault();
        const QByteArray bytes = To1251(QStringView(*text).sliced(offset, size));
        std::memcpy(&v, bytes.constData(), size);
        return v;
    }
    OutsideFault();
}

void TRunMemory::WriteSlow(quint32 address, quint32 size, quint32 value) {
    const quint32 window = address >> WindowBits, offset = address & WindowMask;
    if (const quint32 p = window - wnCells; p < cells.size() && cells[p].Storage == fdtBool && offset == 0 && size == 2)
        if (quint8* wanted = SecondByte(cells[p])) {
            *static_cast<quint8*>(cells[p].Value) = quint8(value);
            *wanted = quint8(value >> 8);
            return;
        }
    if (window >= wnCells + 256 && window < wnObjects) {
        if (TFB* vector = ElementsOwner(window)) {
            const TElements all(vector);
            if (all.Kind >= fdtStr) OutsideFault();
            if (offset + size > all.Count * all.Step) IndexFault();
            std::memcpy(static_cast<quint8*>(all.Data) + offset, &value, size);
            return;
        }
        if (QString* text = window < wnCellElems ? TextAt(window) : nullptr) {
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
    const QString* text = handle & WindowMask ? nullptr : TextAt(handle >> WindowBits);
    if (!text) OutsideFault();
    return *text;
}

QString* TRunMemory::Variable(quint32 address) {
    const quint32 window = address >> WindowBits, offset = address & WindowMask;
    if (const quint32 p = window - wnCells; p < 256 && offset == 0) return TextAt(wnCellTexts + p);
    if (window == wnImage && offset >= program.CodeSize && offset + 4 <= program.CodeSize + program.SlotBytes) {
        const quint32 slot = (offset - program.CodeSize) / 4;
        Write(address, StAddress(wnSlotTexts + slot));
        return &Handles().SlotTexts[slot];
    }
    TFB* vector = ElementsOwner(window);
    if (!vector) return nullptr;
    const TElements all(vector);
    if (all.Kind != fdtStr || offset % 4 != 0) return nullptr;
    if (offset / 4 >= all.Count) IndexFault();
    return static_cast<QString*>(all.Data) + offset / 4;
}

void TRunMemory::SetText(quint32 variable, const QString& text) {
    if (text.size() > MaxText) throw EStFault(u"Слишком длинная строка"_s);
    QString* to = Variable(variable);
    if (!to) OutsideFault();
    // A project whose field holds more can neither be saved nor sent to a workstation.
    if (text.size() > MaxLongStr && variable >> WindowBits != wnImage)
        throw EStFault(u"Слишком длинная строка для поля "_s + FieldText(CellAt(variable)));
    *to = text;
}

quint32 TRunMemory::OpenText(quint32 variable) {
    const quint32 p = (variable >> WindowBits) - wnCells;
    if (p >= 256 || variable & WindowMask || !TextAt(wnCellTexts + p)) OutsideFault();
    return StAddress(wnCellTexts + p);
}

TTarget TRunMemory::CellAt(quint32 address) {
    if (address == 0) return {};
    const quint32 window = address >> WindowBits, offset = address & WindowMask;
    if (const quint32 p = window - wnCells; p < cells.size() && offset == 0) return CheckKnown(cells[p]), cells[p];
    if (window >= wnObjects) {
        const quint32 object = address - StAddress(wnObjects);
        if (object % ObjectStep != 0 || object / ObjectStep >= Handles().Objects.size()) OutsideFault();
        return {.FB = Handles().Objects[object / ObjectStep]};
    }
    TFB* vector = window >= wnCells + 256 ? ElementsOwner(window) : nullptr;
    if (!vector) OutsideFault();
    const TElements all(vector);
    if (offset % all.Step != 0) OutsideFault();
    if (offset / all.Step >= all.Count) IndexFault();
    return vector->Field(int(offset / all.Step) + 1);
}

// A handle for a block or a field. The handle of a field can only be compared, not read through.
quint32 TRunMemory::ObjectAddress(const TTarget& what) {
    TFB* const fb = BlockBehind(what);
    const void* const place = fb || what.Storage == fdtFB ? fb : what.Value;
    if (!place) return 0;
    THandles& h = Handles();
    const auto known = h.ObjectNumbers.constFind(place);
    quint32 number = 0;
    if (known != h.ObjectNumbers.constEnd()) {
        number = *known;
    } else {
        if (h.Objects.size() == MaxObjects) throw EStFault(u"Слишком много ФБ в калькуляторе"_s);
        number = quint32(h.Objects.size());
        h.Objects.push_back(fb);
        h.ObjectNumbers.insert(place, number);
    }
    return StAddress(wnObjects) + number * ObjectStep;
}
