#include "engine/kept_values.h"

#include <algorithm>

#include "base/format.h"
#include "engine/field_vector.h"
#include "engine/image.h"
#include "engine/naming.h"
#include "engine/project.h"

namespace {

// ── The form in the file: the blocks with the names, kinds and said values of their settings, compressed since it is
// long and changes rarely; then what changes with every entry.

void WriteText(TByteWriter& file, const QString& text) {
    const QByteArray bytes = text.toUtf8();
    file.U32(quint32(bytes.size()));
    file.Bytes(bytes);
}
QString ReadText(TByteReader& file) {
    return QString::fromUtf8(file.Take(file.U32()));
}

void WriteValue(TByteWriter& file, const TFieldValue& value) {
    file.U8(value.Kind);
    if (value.Kind == fdtStr)
        WriteText(file, value.Text);
    else
        file.U32(value.Raw);
}
TFieldValue ReadValue(TByteReader& file) {
    const auto kind = TStorage(file.U8());
    Assert(kind < StorageCount, u"Неизвестный вид значения"_s);
    return kind == fdtStr ? TFieldValue::Of(ReadText(file)) : TFieldValue{kind, file.U32()};
}

// "rest" reads or writes what one value has beside its name.
template <class Fn>
void WriteBlocks(TByteWriter& file, const std::vector<TKeptBlock>& blocks, Fn&& rest) {
    file.U32(quint32(blocks.size()));
    for (const auto& [fb, values] : blocks) {
        WriteText(file, fb.Name);
        for (const int part : {fb.Id, int(fb.Type.Kind), int(fb.Type.Type), int(values.size())})
            file.U16(quint16(part));
        for (const TKeptValue& value : values) {
            WriteText(file, value.Name);
            rest(value);
        }
    }
}
template <class Fn>
std::vector<TKeptBlock> ReadBlocks(TByteReader& file, Fn&& rest) {
    std::vector<TKeptBlock> blocks;
    for (quint32 left = file.U32(); left > 0; --left) {
        auto& [fb, values] = blocks.emplace_back();
        fb = {ReadText(file), file.U16()};
        fb.Type.Kind = file.U16();
        fb.Type.Type = file.U16();
        for (int count = file.U16(); count > 0; --count) {
            TKeptValue& value = values.emplace_back();
            value.Name = ReadText(file);
            rest(value);
        }
    }
    return blocks;
}

// ── The values of a block

// What a type keeps beside its fields, under the names that it gives. Without them it is one piece, whose bytes find a
// place only among as many.
void TakeExtra(TFB& fb, std::vector<TKeptValue>& values) {
    TByteWriter extra;
    fb.SaveSettingsExtra(extra);
    TByteReader file(extra.Data());
    if (file.AtEnd()) return;
    for (const QString& name : fb.SettingsExtraNames())
        values.push_back({.Name = name, .Value = {fdtFloat, file.U32()}});
    while (!file.AtEnd()) {
        const QString name = Format(u"%d/%d", file.Pos(), file.Size());
        values.push_back({.Name = name, .Value = {fdtByte, file.U8()}});
    }
}

bool IsChoice(const TFB& fb, int n) {
    return fb.FieldStorageKind(n) == fdtFB || fb.ChoiceRows(n);
}
// The name of the row that the field's value chooses, or of the block that it holds.
QString RowOf(const TFB& fb, int n) {
    if (fb.FieldStorageKind(n) == fdtFB) {
        const TFB* chosen = *static_cast<TFB* const*>(fb.FieldAddr(n));
        return chosen ? fb.Project()->GetFullFBName(chosen) : QString();
    }
    const std::optional<QStringList> rows = fb.ChoiceRows(n);
    return rows ? rows->value(qsizetype(fb.FieldValue(n).Whole()) - 1) : QString();
}

}  // namespace

TKeptValues TKeptValues::Of(TProject& project) {
    TKeptValues all;
    for (int d = 1; TDevice* dev = project.Dev(d); ++d) {
        if (!dev->KeepsSettings()) continue;
        dev->ForEachFB([&](TFB& fb) {
            auto& [name, values] = all.Blocks.emplace_back();
            name = {project.GetFullFBName(&fb), fb.GlobalId(), fb.Key()};
            const bool grafts = dynamic_cast<const TFBVect*>(&fb);
            ForEachSetting(fb, [&](const TFieldInfo& info, const void* p) {
                const bool shownElsewhere = grafts && info.Number <= fb.OwnFieldCount;
                values.push_back(
                    {.Name = shownElsewhere ? QString() : info.Name, .Value = TFieldValue::Read(info.Storage, p)});
                if (IsChoice(fb, info.Number)) all.choices.emplace_back(fb.GlobalId(), info.Number);
            });
            TakeExtra(fb, values);
            for (TKeptValue& value : values) value.Said = value.Value;
        });
    }
    return all;
}

// The fields change while the plant runs: a program resizes a vector, an engineer moves a reference. What was said of
// those that are still there holds.
void TKeptValues::Follow(TProject& project) {
    TKeptValues now = Of(project);
    auto before = Blocks.begin();
    for (auto& [fb, values] : now.Blocks) {
        const auto same =
            std::ranges::find(before, Blocks.end(), fb.Id, [](const TKeptBlock& b) { return b.Block.Id; });
        if (same == Blocks.end()) continue;
        for (TKeptValue& value : values)
            if (const auto it = std::ranges::find(same->Values, value.Name, &TKeptValue::Name);
                it != same->Values.end() && it->Said.Kind == value.Value.Kind)
                value.Said = it->Said;
        before = same + 1;
    }
    Blocks = std::move(now.Blocks);
    choices = std::move(now.choices);
}

void TKeptValues::WriteNames(TByteWriter& file, TProject& project, QByteArrayView layout) {
    if (names.isEmpty() || namedLayout != layout || namedChanges != project.LayoutChanges) {
        Follow(project);
        namedChanges = project.LayoutChanges;
        TByteWriter all;
        WriteBlocks(all, Blocks, [&all](const TKeptValue& value) { WriteValue(all, value.Said); });
        constexpr int quick = 1;
        names = qCompress(all.Data(), quick);
        namedLayout = layout.toByteArray();
    }
    file.U32(quint32(names.size()));
    file.Bytes(names);

    file.U32(quint32(choices.size()));
    for (const auto& [id, n] : choices) {
        const TFB* fb = project.FBByGlobalId(id);
        file.U16(quint16(id));
        WriteText(file, fb ? fb->FieldName(n) : QString());
        WriteText(file, fb ? RowOf(*fb, n) : QString());
    }
    WriteBlocks(file, project.Orders.Take(project), [&file](const TKeptValue& value) {
        file.U8(value.Place);
        WriteText(file, value.Row);
        WriteValue(file, value.Value);
        WriteValue(file, value.Said);
    });
    file.U32(quint32(Files.size()));
    for (const quint32 mark : Files) file.U32(mark);
}

void TKeptValues::TakeValues(TByteReader settings) {
    for (auto& [fb, values] : Blocks) {
        if (fb.Type.Kind == fkController) settings.Skip(SettingsBlockHead);
        for (TKeptValue& value : values) {
            value.Value = {value.Said.Kind};
            const QByteArrayView raw = settings.Take(StorageSize[value.Said.Kind]);
            std::memcpy(&value.Value.Raw, raw.data(), size_t(raw.size()));
        }
    }
    Assert(settings.AtEnd(), u"Лишние данные в файле сеттингов"_s);
}

TKeptValues TKeptValues::Read(TByteReader file, TByteReader settings) {
    TKeptValues all;
    const QByteArray names = qUncompress(file.Take(file.U32()).toByteArray());
    TByteReader named(names);
    all.Blocks = ReadBlocks(named, [&named](TKeptValue& value) { value.Said = ReadValue(named); });
    all.TakeValues(settings);

    const auto blockOf = [&all](const TBlockName& fb) -> TKeptBlock& {
        const auto it = std::ranges::find(all.Blocks, fb.Id, [](const TKeptBlock& b) { return b.Block.Id; });
        return it != all.Blocks.end() ? *it : all.Blocks.emplace_back(fb);
    };
    for (quint32 left = file.U32(); left > 0; --left) {
        TKeptBlock& block = blockOf({.Id = file.U16()});
        const QString name = ReadText(file), row = ReadText(file);
        const auto it = std::ranges::find(block.Values, name, &TKeptValue::Name);
        if (it != block.Values.end()) it->Row = row;
    }
    for (auto& [fb, values] : ReadBlocks(file, [&file](TKeptValue& value) {
             value.Place = TKeptValue::TPlace(file.U8());
             value.Row = ReadText(file);
             value.Value = ReadValue(file);
             value.Said = ReadValue(file);
         }))
        std::ranges::move(values, std::back_inserter(blockOf(fb).Values));
    for (quint32 left = file.U32(); left > 0; --left) all.Files.push_back(file.U32());
    return all;
}

// ── What lies elsewhere

const TFieldValue* TKeptOrders::Said(const TPlace& place) const {
    const auto it = orders.find(place);
    return it == orders.end() ? nullptr : &it->second;
}

std::vector<TKeptBlock> TKeptOrders::Take(const TProject& project) const {
    std::vector<TKeptBlock> blocks;
    for (const auto& [place, said] : orders)
        if (const TFB* fb = project.FBByGlobalId(place.FB)) {
            TKeptValue order{.Place = TKeptValue::Order, .Said = said};
            if (place.TrustOf) {
                order.Place = TKeptValue::TrustMode;
                order.Name = GetRefName(*fb, place.TrustOf);
                order.Value = {fdtByte, quint32(fb->PlantTrustMode(place.TrustOf))};
            } else {
                order.Name = fb->FieldName(place.Field);
                order.Value = fb->FieldValue(place.Field);
                order.Row = RowOf(*fb, place.Field);
            }
            blocks.push_back({{project.GetFullFBName(fb), place.FB, fb->Key()}, {std::move(order)}});
        }
    return blocks;
}
