// What a controller keeps beside its fields: values saved with the project, the fingerprint of its layout, and its
// block of the settings file.
#include "base/crc32.h"
#include "base/log.h"
#include "engine/device.h"
#include "engine/image.h"
#include "engine/project.h"

quint32 TDevice::GetStreamMask(int purpose) const {
    constexpr quint32 masks[] = {sfProject, sfRefsFirst | sfTrustModes | sfWideModes,
                                 sfRefsFirst | sfTrustModes | sfDesignData | sfWideModes,
                                 sfRefsFirst | sfTrustModes | sfWideModes | sfLink};
    Assert(purpose >= 0 && purpose < 4);
    quint32 mask = masks[purpose];
    if (purpose != 0 && !HasFlag(fbUpperOnly)) mask |= sfLowerLevel | (Real48 ? sfReal48 : 0u);
    return mask;
}

quint32 TDevice::CalcLayoutHash() const {
    quint32 crc = 0xFFFFFFFF;
    const_cast<TDevice*>(this)->ForEachFB([&crc](TFB& fb) {
        for (int n = 1; n <= fb.FieldCount(); ++n) {
            const TFieldInfo* info = fb.FldInfoByIndex(n);
            if (!info || !HasProperty(info->DataType, dpFastWrite)) continue;
            crc = CRC32Step(info->DataType, crc);
            crc = CRC32Step(info->Storage, crc);
            crc = CRC32Step(info->Number, crc);
        }
    });
    return crc;
}

// ── Saved values ────────────────────────────────────────────────────────────────────────────────────────────────────

namespace {

// u16 count, then records of address, storage kind and value. Old files leave the kind out.
template <class TRecords, class TKindOf>
TRecords ReadSavedValues(TByteReader block, bool kinds, TKindOf kindOf) {
    TRecords values;
    const int count = block.U16();
    for (int i = 0; i < count; ++i) {
        const auto a = TFBAddr::FromRaw(block.U32());
        const TStorage kind = kinds ? TStorage(block.U8()) : kindOf(a);
        values.push_back({a, kind == fdtStr ? TFieldValue::Of(block.LongStr()) : TFieldValue{kind, block.U32()}});
    }
    if (!block.AtEnd()) throw EInOutError(u"Лишние данные"_s);
    return values;
}

}  // namespace

void TDevice::LoadExtra(TByteReader& block, quint32) {
    savedValues.clear();
    if (block.AtEnd()) return;
    Assert(block.Left() != 1);
    const auto kindOf = [this](TFBAddr a) {
        const TFieldInfo* info = FieldInfoByRef(a);
        return info ? info->Storage : fdtUnknown;
    };
    // One number and one empty string have the length of two records without kinds: the form with kinds is tried first
    // and holds when it ends exactly at the end.
    const TByteReader start = block;
    block.Rest();
    try {
        savedValues = ReadSavedValues<decltype(savedValues)>(start, true, kindOf);
    } catch (const EError&) {
        savedValues = ReadSavedValues<decltype(savedValues)>(start, false, kindOf);
    }
}

void TDevice::SaveExtra(TByteWriter& block, quint32 flags) {
    if (!(flags & sfNames) || savedValues.empty() || savedValues.size() >= 7282) return;
    block.U16(quint16(savedValues.size()));
    for (const TSavedValue& v : savedValues) {
        block.U32(v.Addr.Raw());
        block.U8(v.Value.Kind);
        if (v.Value.Kind == fdtStr)
            block.LongStr(v.Value.Text);
        else
            block.U32(v.Value.Raw);
    }
}

QString TDevice::GetExtraText() const {
    QString text;
    for (const TSavedValue& v : savedValues) {
        const bool exists = Device()->FieldInfoByRef(v.Addr);
        AddLine(text, Device()->RefToText(v.Addr) + u" := "_s + ValueToText(exists ? v.Value : TFieldValue()));
    }
    return text;
}

void TDevice::SwapSavedValues() {
    for (TSavedValue& v : savedValues) {
        const TTarget target = Resolve(v.Addr);
        if (!target.Value || target.Storage != v.Value.Kind) {
            v = {};
        } else if (target.Storage != fdtFB) {
            const TFieldValue now = TFieldValue::Read(target.Storage, target.Value);
            v.Value.Write(target.Value);
            v.Value = now;
        }
    }
}

// ── Block of the settings file ──────────────────────────────────────────────────────────────────────────────────────

namespace {

bool IsSetting(const TFieldInfo* info) {
    return info && HasProperty(info->DataType, dpFastWrite) && StorageSize[info->Storage] != 0;
}

// Calls fn for each value that the settings keep: fast-written fields of a fixed size.
template <class Fn>
void ForEachSetting(TFB& fb, Fn&& fn) {
    for (int n = 1; n <= fb.FieldCount(); ++n) {
        const TFieldInfo* info = fb.FldInfoByIndex(n);
        if (!IsSetting(info)) continue;
        if (void* p = fb.FieldAddr(n)) fn(*info, p);
    }
}

// The block of that name in another project. One that was inserted may have moved the numbers.
TFB* Namesake(const TFB& fb, TProject& other) {
    const QString name = fb.Project()->GetFullFBName(&fb);
    TFB* same = other.FBByGlobalId(fb.GlobalId());
    return same && other.GetFullFBName(same) == name ? same : other.FindFBByPath(name);
}

}  // namespace

bool TDevice::KeepsSettings() const {
    constexpr int placesInFile = 7;
    return SaveSettingsPeriod != 0 && DevNo() <= placesInFile;
}

void TDevice::SaveSettings(TByteWriter& file, quint32 stamp) {
    file.U32(SettingsMagic);
    file.U8(1);
    file.U32(stamp);
    file.I32(QxcCrc32);
    ForEachFB([&file](TFB& fb) {
        ForEachSetting(fb, [&](const TFieldInfo& info, const void* p) { WriteFieldValue(file, info.Storage, p, 0); });
        fb.SaveSettingsExtra(file);
    });
}

void TDevice::LeaveOutOrders(TByteReader& own, QStringList& leftOut) {
    own.Skip(sizeof(quint32) + 1 + 2 * sizeof(quint32));
    ForEachFB([&](TFB& fb) {
        ForEachSetting(fb, [&](const TFieldInfo& info, void* p) {
            const TFieldValue kept = TFieldValue::Read(info.Storage, p);
            ReadFieldValue(own, info.Storage, p, 0, fb.Project());
            if (kept == TFieldValue::Read(info.Storage, p)) return;
            if (fb.SetsGoing(info.Number, kept))
                leftOut << fb.Project()->GetFullFBName(&fb) + u'.' + info.Name;
            else if (info.Storage != fdtFB)
                kept.Write(p);
            else
                *static_cast<TFB**>(p) = fb.Project()->FBByGlobalId(int(kept.Raw));
        });
        TByteWriter extra;
        fb.SaveSettingsExtra(extra);
        own.Skip(extra.Pos());
    });
}

void TDevice::CopySettings(TProject& from, QStringList* leftOut) {
    ForEachFB([&](TFB& fb) {
        TFB* source = Namesake(fb, from);
        if (!source || !source->Device()->KeepsSettings()) return;
        ForEachSetting(fb, [&](const TFieldInfo& info, void* p) {
            const TFieldInfo* same = source->FldInfoByIndex(info.Number);
            if (!same || same->Name != info.Name) same = source->FieldInfoByName(info.Name);
            // What the other project didn't keep is only what stood in its text.
            if (!IsSetting(same) || same->Storage != info.Storage) return;
            const void* value = source->FieldAddr(same->Number);
            if (!value) return;
            if (const auto kept = TFieldValue::Read(info.Storage, value);
                leftOut && kept != TFieldValue::Read(info.Storage, p) && fb.SetsGoing(info.Number, kept)) {
                *leftOut << fb.Project()->GetFullFBName(&fb) + u'.' + info.Name;
                return;
            }
            if (info.Storage != fdtFB) {
                std::memcpy(p, value, StorageSize[info.Storage]);
            } else {
                const TFB* chosen = *static_cast<TFB* const*>(value);
                *static_cast<TFB**>(p) = chosen ? Namesake(*chosen, *fb.Project()) : nullptr;
            }
        });
        TByteWriter theirs, ours;
        source->SaveSettingsExtra(theirs);
        fb.SaveSettingsExtra(ours);
        TByteReader in(theirs.Data());
        if (theirs.Pos() == ours.Pos()) fb.LoadSettingsExtra(in);
    });
}

bool TDevice::LoadSettings(TByteReader& file) {
    if (file.U32() != SettingsMagic) {
        ShowEngineMessage(u"Неверный формат файла сеттингов"_s);
        return false;
    }
    file.U8();
    file.U32();
    if (file.I32() != QxcCrc32) {
        ShowEngineMessage(u"Настройки контроллера "_s + Name() +
                          u" изменились, поэтому уставки не могут быть прочитаны"_s);
        return false;
    }
    ForEachFB([&file](TFB& fb) {
        ForEachSetting(
            fb, [&](const TFieldInfo& info, void* p) { ReadFieldValue(file, info.Storage, p, 0, fb.Project()); });
        fb.LoadSettingsExtra(file);
    });
    return true;
}
