#include "engine/same_blocks.h"

#include <ranges>

#include <QHash>

#include "engine/project.h"

std::vector<TBlockName> NamesOfBlocks(TProject& project) {
    std::vector<TBlockName> names;
    project.ForEachFB([&](const TFB& fb) { names.push_back({project.GetFullFBName(&fb), fb.GlobalId(), fb.Key()}); });
    return names;
}

TSameBlocks::TSameBlocks(std::span<const TBlockName> before, std::span<const TBlockName> now) {
    QHash<QString, const TBlockName*> gone;
    for (const TBlockName& fb : before) gone.insert(fb.Name.toCaseFolded(), &fb);
    std::vector<const TBlockName*> unknown;
    for (const TBlockName& fb : now)
        if (const TBlockName* same = gone.take(fb.Name.toCaseFolded()))
            Pair(*same, fb);
        else
            unknown.push_back(&fb);

    std::vector<bool> stands(std::max<size_t>(nowOf.size(), 1), true);
    const auto sweep = [&](auto&& ids) {
        bool kept = true;
        for (const size_t id : ids) {
            if (nowOf[id]) kept = nowOf[id] == id;
            stands[id] = stands[id] && kept;
        }
    };
    const auto ids = std::views::iota(size_t(0), nowOf.size());
    sweep(ids);
    sweep(ids | std::views::reverse);

    QHash<int, const TBlockName*> byId;
    for (const TBlockName* fb : gone)
        if (stands[std::min(size_t(fb->Id), stands.size() - 1)]) byId.insert(fb->Id, fb);
    for (const TBlockName* fb : unknown)
        if (const TBlockName* renamed = byId.value(fb->Id);
            renamed && renamed->Type.Kind == fb->Type.Kind && renamed->Type.Type == fb->Type.Type)
            Pair(*renamed, *fb);
}

void TSameBlocks::Pair(const TBlockName& before, const TBlockName& now) {
    const auto set = [](std::vector<quint16>& ids, int id, int other) {
        if (ids.size() <= size_t(id)) ids.resize(size_t(id) + 1);
        ids[size_t(id)] = quint16(other);
    };
    set(nowOf, before.Id, now.Id);
    set(beforeOf, now.Id, before.Id);
}

int SameField(const TFB& now, QStringView name, int n) {
    const TFieldInfo* info = n > 0 && n <= now.FieldCount() ? now.FldInfoByIndex(n) : nullptr;
    return info && SameText(info->Name, name) ? n : now.FieldNumberByName(name);
}
