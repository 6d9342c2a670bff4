// The stream of one block: references, field values, field states, the type's own data.
#include "base/format.h"
#include "base/log.h"
#include "engine/catalogue.h"
#include "engine/image.h"
#include "engine/naming.h"
#include "engine/project.h"
#include "engine/registry.h"

namespace {

// Which fields a stream holds, as a property of their data type.
int FieldFilter(quint32 flags) {
    if (flags & sfDesignData) return flags & sfNames ? dpDesignDataSU : dpDesignDataNU;
    return flags & sfNames ? dpStoredSU : dpStoredNU;
}

// The slot of a stored reference: its own number while the name there is the stored one, otherwise the last reference
// of that name, since types grow and references move.
int RefSlot(const TFB& fb, int i, TByteReader& file) {
    const TRefInfo* info = fb.RefInfo(i);
    const TRefRow* row = fb.TypeInfo().Ref(i);
    if (row && info == row && file.SkipIf(row->Stored)) return i;
    const QByteArrayView name = file.LongBytes();
    if (info ? Equals1251(info->Name, name) : name.isEmpty()) return i;
    const QString text = From1251(name);
    for (int k = fb.RefCount(); k > 0; --k)
        if (const TRefInfo* other = fb.RefInfo(k); other && SameText(other->Name, text)) return k;
    return 0;
}

void LoadReferences(TByteReader& file, TFB& fb, quint32 flags) {
    const int count = file.U8();
    if (RefCountFromProject(fb)) {
        try {
            fb.SetNRefs(count);
        } catch (const EError&) {
            ShowEngineMessage(
                Format(u"Для ФБ %s не удалось установить количество ссылок (SetNRefs)\r\n"
                       u"В файле записано %d ссылок, а установлено %d ссылок.",
                       NameWithType(fb), count, fb.RefCount()));
        }
    } else if (count != fb.RefCount()) {
        ShowEngineMessage(Format(u"Для ФБ %s в файле записано %d ссылок, а должно быть %d ссылок.", NameWithType(fb),
                                 count, fb.RefCount()));
    }
    std::ranges::fill(fb.Refs, TFBAddr());

    TDevice* dev = fb.Device();
    for (int i = 1; i <= count; ++i) {
        TFBAddr a = TFBAddr::FromRaw(file.U32());
        if (a.Agr == TFBAddr::SameAgr || (a.Agr == 0 && a)) a.Agr = fb.AgrNo;
        const int slot = flags & sfRefNames ? RefSlot(fb, i, file) : i;
        if (flags & sfRefTexts) {
            // The text wins over the number: the target may have moved since the address was written.
            const QByteArrayView text = file.LongBytes();
            if (!text.isEmpty() && dev && !dev->RefTextIs(a, text)) {
                const TFBAddr parsed = dev->OwnerProject()->TextToFieldRef(dev, From1251(text));
                if (parsed || (flags & sfRefsFirst)) a = parsed;
            }
        }
        if (slot > 0 && slot <= fb.RefCount()) fb.Refs[size_t(slot - 1)] = a;
    }
}

void LoadValues(TByteReader& file, TFB& fb, quint32 flags) {
    const int filter = FieldFilter(flags), count = file.U8();
    for (int i = 1; i <= count; ++i) {
        const int n = file.U8();
        if (n == 0)
            throw EError(Format(u"Неверный номер поля (%d) у поля %d из %d в ФБ %s", n, i, count, DescribeFB(&fb)));
        const TFieldInfo* info = n <= fb.FieldCount() ? fb.FldInfoByIndex(n) : nullptr;
        const TFieldRow* row = fb.TypeInfo().Field(n);
        TStorage storage;
        if (row && info == row && (flags & sfNames) && file.SkipIf(row->Stored)) {
            storage = row->Storage;
        } else if (flags & sfNames) {
            const QByteArrayView name = file.LongBytes();
            const int kind = file.U8();
            if (kind >= StorageCount)
                throw EError(Format(u"Неверный тип данных (%d) у поля номер %d (%d из %d) в ФБ %s", kind, n, i, count,
                                    DescribeFB(&fb)));
            storage = TStorage(kind);
            if (!info || !Equals1251(info->Name, name)) info = fb.FieldInfoByName(From1251(name));
        } else {
            if (!info)
                throw EError(Format(u"Не найдено поле (FldInfoByIndex) номер %d (%d из %d) в ФБ %s", n, i, count,
                                    DescribeFB(&fb)));
            storage = info->Storage;
        }
        void* value = info && info->Storage == storage && HasProperty(info->DataType, filter)
                          ? fb.FieldAddr(info->Number)
                          : nullptr;
        if (value)
            ReadFieldValue(file, storage, value, flags, fb.Project());
        else
            SkipFieldValue(file, storage, flags);
    }
}

}  // namespace

void LoadFBFields(TByteReader& file, TFB& fb, quint32 flags, TLastStates* last) {
    Assert(flags & sfValues);
    LoadReferences(file, fb, flags);
    LoadValues(file, fb, flags);
    if (!(flags & sfNames)) return;
    if (last && last->Suit(fb) && file.SkipIf(last->Stored)) {
        fb.States = last->States;
        return;
    }
    TByteReader stored = file;
    const int states = file.U8();
    for (int n = 1; n <= states; ++n) {
        if (n > fb.OwnFieldCount || n > int(fb.States.size())) {
            file.Skip(flags & sfStateLevels ? 4 : 2);
            continue;
        }
        fb.InitFieldState(n);
        ReadFieldState(file, fb.States[size_t(n - 1)], flags);
    }
    if (last && states >= fb.OwnFieldCount) last->Keep(fb, stored.Take(file.Pos() - stored.Pos()));
}

void SaveFBFields(TByteWriter& file, TFB& fb, quint32 flags) {
    Assert(flags & sfValues);
    TDevice* dev = fb.Device();
    if (flags & sfDesignData) {
        file.U8(0);
    } else {
        file.U8(quint8(fb.RefCount()));
        for (int i = 1; i <= fb.RefCount(); ++i) {
            TFBAddr a = fb.RefAt(i);
            const TRefInfo* info = fb.RefInfo(i);
            if (dev && !(flags & sfRawRefs)) dev->ResolveExtenderRef(a);
            if (!(flags & sfNames)) {
                if (info && IsUpperLevelRef(info->Access)) a = {};
                if (dev) dev->ResolveLocalRef(a);
            }
            const QString text = flags & sfRefTexts && dev ? dev->RefBytesToText(a) : QString();
            if (!(flags & sfNoSameAgr) && a.Agr == fb.AgrNo && a.Agr <= MaxAggregates && a) a.Agr = TFBAddr::SameAgr;
            file.U32(a.Raw());
            if (flags & sfRefNames) file.LongStr(info ? info->Name : QString());
            if (flags & sfRefTexts) file.LongStr(text);
        }
    }

    const qsizetype countAt = file.Pos();
    const int filter = FieldFilter(flags);
    quint8 count = 0;
    file.U8(0);
    for (int n = 1; n <= fb.OwnFieldCount; ++n) {
        const TFieldInfo* info = fb.FldInfoByIndex(n);
        if (!info || info->Number != n)
            throw EError(Format(u"Неверный индекс поля ФБ %s. Должно быть %d, а FldInd выдает %d", DescribeFB(&fb), n,
                                info ? info->Number : 0));
        if (!HasProperty(info->DataType, filter)) continue;
        const void* value = fb.FieldAddr(n);
        if (!value && info->Storage != fdtUnknown)
            throw EError(Format(u"Адрес <Nil> у поля %s (%d) в ФБ %s.", info->Name, n, DescribeFB(&fb)));
        file.U8(quint8(n));
        if (flags & sfNames) {
            file.LongStr(info->Name);
            file.U8(info->Storage);
        }
        WriteFieldValue(file, info->Storage, value, flags);
        ++count;
    }
    file.PutAt<quint8>(countAt, count);

    if (!(flags & sfNames)) return;
    const int states = std::min(fb.OwnFieldCount, int(fb.States.size()));
    file.U8(quint8(states));
    for (int n = 0; n < states; ++n) WriteFieldState(file, fb.States[size_t(n)], flags);
}

void ReadFieldValue(TByteReader& file, TStorage storage, void* value, quint32 flags, TProject* project) {
    if (storage == fdtStr) {
        *static_cast<QString*>(value) = file.LongStr();
    } else if (storage == fdtFB) {
        // A block is stored as its GlobalId; only a block that exists comes back.
        const quint32 id = file.U32();
        *static_cast<TFB**>(value) = project && id <= 65535 ? project->FBByGlobalId(int(id)) : nullptr;
    } else if (storage == fdtFloat && (flags & sfReal48)) {
        *static_cast<float*>(value) = file.Real48();
    } else {
        std::memcpy(value, file.Take(StorageSize[storage]).data(), size_t(StorageSize[storage]));
    }
}

void SkipFieldValue(TByteReader& file, TStorage storage, quint32 flags) {
    if (storage == fdtStr)
        file.SkipLongStr();
    else
        file.Skip(storage == fdtFloat && (flags & sfReal48) ? 6 : StorageSize[storage]);
}

void WriteFieldValue(TByteWriter& file, TStorage storage, const void* value, quint32 flags) {
    if (storage == fdtStr) {
        file.LongStr(*static_cast<const QString*>(value));
    } else if (storage == fdtFB) {
        const TFB* fb = *static_cast<TFB* const*>(value);
        file.U32(fb ? fb->GlobalId() : 0);
    } else if (storage == fdtFloat && (flags & sfReal48)) {
        file.Real48(*static_cast<const float*>(value));
    } else {
        file.Bytes({static_cast<const char*>(value), StorageSize[storage]});
    }
}

void ReadFieldState(TByteReader& file, TFieldState& state, quint32 flags) {
    const quint8 ownLevel = state.Level;
    state.Archive = file.U8() != 0;
    state.Transfer = file.U8() != 0;
    if (flags & sfStateLevels) {
        state.Level = file.U8();
        state.StateFlags = file.U8();
        if (ownLevel == smEditor) {  // no file opens to operators what the type keeps for the designer
            state.Level = ownLevel;
            state.StateFlags &= quint8(~4);
        }
    }
    if (state.Archive) state.StateFlags |= 1;
    if (state.Transfer) state.StateFlags |= 2;
    if (state.Level != ownLevel) state.StateFlags |= 4;
}

void WriteFieldState(TByteWriter& file, const TFieldState& state, quint32 flags) {
    file.U8(state.Archive.Byte);
    file.U8(state.Transfer.Byte);
    if (!(flags & sfStateLevels)) return;
    file.U8(state.Level);
    file.U8(state.StateFlags);
}

TByteReader ReadPreBlock(TByteReader& file) {
    Assert(file.U8() == 255, u"Нет блока определений ФБ"_s);
    const int size = file.U16();
    return TByteReader(file.Take(size));
}

void WritePreBlock(TByteWriter& file, QByteArrayView block) {
    Assert(block.size() <= 0xFFFF, u"Слишком большой блок определений ФБ"_s);
    file.U8(255);
    file.U16(quint16(block.size()));
    file.Bytes(block);
}

void LoadExtraBlock(TByteReader& file, TFB& fb, quint32 flags) {
    const int size = file.U16();
    TByteReader block(file.Take(size));
    fb.LoadExtra(block, flags);
}

void SaveExtraBlock(TByteWriter& file, TFB& fb, quint32 flags) {
    TByteWriter block;
    fb.SaveExtra(block, flags);
    Assert(block.Pos() <= 0xFFFF, u"Слишком много данных у ФБ "_s + DescribeFB(&fb));
    file.U16(quint16(block.Pos()));
    file.Bytes(block.Data());
}

TFBPtr TFB::MakeWorkingCopy() {
    const TFBTypeReg* reg = FindFBType(Key());
    Assert(Kind == fkController || reg, u"Незарегистрированный тип "_s + TypeKeyText(Key()));
    TFBPtr copy(Kind == fkController ? new TDevice(Project()) : reg->Make());
    copy->workingCopy = true;
    copy->Construct(dev, {AgrNo, Index}, *type);
    copy->CopyFrom(*this);
    return copy;
}

void TFB::CopyFrom(TFB& source) {
    Assert(&source != this && source.Kind == Kind && source.Type == Type);
    if (globalId == 0) globalId = source.globalId;  // a working copy stands outside the project's index
    Assert(globalId == source.globalId);
    if (source.States.empty()) source.InitFields();
    SetChildCount(source.ChildCount());
    if (States.size() != size_t(FieldCount())) InitFieldStates();
    name = source.name;
    Comment = source.Comment;
    Flags = MergeFBFlags(Flags, source.Flags);
    std::copy_n(source.States.begin(), std::min(OwnFieldCount, source.OwnFieldCount), States.begin());

    constexpr quint32 flags = sfProject | sfValues;
    TByteWriter out;
    source.BeforeSaveFields(out, flags);
    SaveFBFields(out, source, flags);
    SaveExtraBlock(out, source, flags);
    TByteReader in(out.Data());
    BeforeLoadFields(in, flags & ~quint32(sfValues));
    LoadFBFields(in, *this, flags);
    LoadExtraBlock(in, *this, flags);
}
