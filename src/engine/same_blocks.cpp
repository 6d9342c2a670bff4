#include "engine/same_blocks.h"

#include <QHash>

#include "engine/project.h"

std::vector<TBlockName> NamesOfBlocks(TProject& project) {
    std::vector<TBlockName> names;
    project.ForEachFB([&](const TFB& fb) { names.push_back({project.GetFullFBName(&fb), fb.GlobalId(), fb.Key()}); });
    return names;
}

TSameBlocks::TSameBlocks(std::span<const TBlockName> before, std::span<const TBlockName> now) {
    QHash<QString, QString> formerNames;
    // Controllers, then aggregates, then what lies in them.
    for (const int level : {0, 1, 2}) {
        const auto isHere = [level](const TBlockName& fb) {
            return level == (fb.Type.Kind == fkController ? 0 : fb.Type.Kind == fkAggregate ? 1 : 2);
        };
        const auto pair = [&](const TBlockName& was, const TBlockName& is) {
            Pair(was, is);
            formerNames.insert(is.Name, was.Name);
        };
        QHash<QString, const TBlockName*> gone;
        for (const TBlockName& fb : before)
            if (isHere(fb)) gone.insert(fb.Name.toCaseFolded(), &fb);
        std::vector<const TBlockName*> unknown;
        for (const TBlockName& fb : now) {
            if (!isHere(fb)) continue;
            const qsizetype end = std::max<qsizetype>(fb.Name.lastIndexOf(u'.'), 0);
            const QString owner = fb.Name.left(end);
            if (const auto* same = gone.take((formerNames.value(owner, owner) + fb.Name.mid(end)).toCaseFolded()))
                pair(*same, fb);
            else
                unknown.push_back(&fb);
        }
        if (unknown.empty()) continue;

        QHash<int, const TBlockName*> byId;
        for (const TBlockName* fb : gone)
            if (NeighbourStands(fb->Id, -1) && NeighbourStands(fb->Id, 1)) byId.insert(fb->Id, fb);
        for (const TBlockName* fb : unknown)
            if (const TBlockName* renamed = byId.value(fb->Id);
                renamed && renamed->Type.Kind == fb->Type.Kind && renamed->Type.Type == fb->Type.Type)
                pair(*renamed, *fb);
    }
}

// Whether the next one in that direction has kept its number; nobody there has lost it.
bool TSameBlocks::NeighbourStands(int id, int step) const {
    const int end = int(nowOf.size());
    for (id = std::min(id, end) + step; id > 0 && id < end; id += step)
        if (const int now = nowOf[size_t(id)]) return now == id;
    return true;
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
