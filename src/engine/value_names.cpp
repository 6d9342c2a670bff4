#include "engine/value_names.h"

#include "engine/device.h"

std::vector<TNamedValue> FillFieldValueNames(const TFB& fb, int n, bool idents) {
    const TFieldInfo* command = fb.CommandFieldInfo();
    const TStorage storage = command && command->Number == n ? fdtByte : fb.FieldStorageKind(n);
    const auto nameOf = [&](quint32 v) {
        return idents ? fb.ValueIdentHooked(n, {storage, v}) : fb.ValueNameHooked(n, {storage, v});
    };
    std::vector<TNamedValue> list;
    switch (storage) {
        case fdtBool:
            for (const quint32 v : {0u, 1u}) {
                const QString name = nameOf(v);
                list.push_back({name.isEmpty() || name == QString::number(v) ? v ? u"True"_s : u"False"_s : name, v});
            }
            break;
        case fdtByte:
            for (quint32 v = 0; v < 256; ++v) {
                const QString name = nameOf(v);
                if ((v > 0 && name.isEmpty()) || name == QString::number(v)) break;
                list.push_back({name, v});
            }
            break;
        case fdtLong: {
            bool named = false;  // else it is no set of named bits
            for (quint32 i = 0; i < 32; ++i) {
                const QString name = nameOf(1u << i);
                named |= !name.isEmpty() && name != QString::number(i);
                list.push_back({name, 1u << i});
            }
            if (!named) list.clear();
            break;
        }
        default: break;
    }
    return list;
}

std::vector<TNamedValue> FillRefValueNames(const TDevice& dev, TFBAddr a, bool idents) {
    const TFB* fb = dev.FBByAddr(a);
    Assert(fb, u"Нет ФБ по ссылке "_s + dev.RefToText(a));
    return FillFieldValueNames(*fb, int(a.Field), idents);
}
