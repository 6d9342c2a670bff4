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
