#include "archive/arc_numbers.h"

#include <algorithm>

#include "archive/archive_project.h"
#include "archive/hour_file.h"
#include "base/log.h"
#include "engine/same_blocks.h"

TArcNumbers::TArcNumbers(std::shared_ptr<TProject> prj, const TArcReadFilter* asked, bool keepsFormer)
    : project(std::move(prj)), asked(asked), keepsFormer(keepsFormer) {}

std::shared_ptr<const TArcMap> TArcNumbers::MapOf(QByteArrayView initSection) {
    static const auto sameNumbers = std::make_shared<const TArcMap>();
    if ((!project && !asked) || initSection.isEmpty()) return sameNumbers;
    const std::scoped_lock guard(lock);
    std::optional<TImageLayout> layout;
    try {
        if (project && known.empty()) KnowPresent();
        const QByteArrayView image = TInitSection::Read(initSection).Project;
        for (const TKnown& hour : known)
            if (hour.Layout.Fits(image)) return hour.Map;
        layout.emplace(image.toByteArray());
        for (const TKnown& hour : known)
            if (hour.Layout == *layout) return hour.Map;
    } catch (const EError&) {  // a package's type may have a form that nobody else can pass over
    }
    auto map = Make(initSection);
    if (layout) known.push_back({std::move(*layout), map});
    return map;
}

// Most hours have the present project, which need not be loaded once more to tell of them.
void TArcNumbers::KnowPresent() {
    const TProjectDataLock locked(*project);
    auto map = std::make_shared<TArcMap>();
    if (asked) map->unarchived = UnarchivedIn(*project, *map);
    known.push_back({TImageLayout(project->Save()), std::move(map)});
}

std::shared_ptr<const TArcMap> TArcNumbers::Make(QByteArrayView initSection) {
    auto map = std::make_shared<TArcMap>();
    const TQuietLog quiet(TLogLevel(llFatal + 1));  // a curve can do without the answer
    const auto hour = LoadProjectFromArchive(initSection);
    if (!hour) return map;
    const TProjectScope bound(hour.get());
    if (project) Match(*map, hour, TInitSection::Read(initSection).Project);
    if (asked) map->unarchived = UnarchivedIn(*hour, *map);
    return map;
}

void TArcNumbers::Match(TArcMap& map, const std::shared_ptr<TProject>& hour, QByteArrayView image) {
    const TFieldNumbersThen numbers(image, *hour);
    const std::vector<TBlockName> before = NamesOfBlocks(*hour);
    map.blocks.resize(size_t(hour->MaxGlobalId()) + 1);
    const TProjectDataLock locked(*project);
    const TSameBlocks same(before, NamesOfBlocks(*project));
    hour->ForEachFB([&](TFB& fb) {
        TArcMap::TBlock& block = map.blocks[fb.GlobalId()];
        const TFB* now = project->FBByGlobalId(same.Now(fb.GlobalId()));
        block.Fields.resize(size_t(fb.FieldCount()) + 1);
        block.Id = now ? now->GlobalId() : quint16(0);
        bool isWhole = now;
        for (int n = 1; n <= fb.FieldCount(); ++n) {
            const TFieldInfo* info = fb.FldInfoByIndex(numbers.Now(fb.GlobalId(), n));
            if (!info) continue;
            const int field = now ? SameField(*now, info->Name, n) : 0;
            const bool isThere = field && now->FieldStorageKind(field) == info->Storage;
            if (isThere) block.Fields[size_t(n)] = quint8(field);
            isWhole = isWhole && isThere;
            map.isSame = map.isSame && isThere && block.Id == fb.GlobalId() && field == n;
        }
        const int formerId = project->MaxGlobalId() + 1 + int(former.size());
        if (isWhole || !keepsFormer || formerId > 0xFFFE) return;
        block.FormerId = quint16(formerId);
        former.emplace_back(hour, &fb);
    });
    if (map.isSame) map.blocks.clear();
}

std::vector<TArcMap::TField> TArcNumbers::UnarchivedIn(const TProject& hour, const TArcMap& map) const {
    std::vector<TArcMap::TField> fields;
    asked->ForEach([&](quint16 id, quint8 field) { fields.emplace_back(id, field); });
    const auto drop = [&](quint16 hourId, quint8 hourField) {
        const TFB* fb = hour.FBByGlobalId(hourId);
        if (fb && fb->FieldArchiveFlag(hourField)) std::erase(fields, map.Now(hourId, hourField));
    };
    if (map.IsSame()) {
        for (const auto& [id, field] : std::vector(fields)) drop(id, field);
        return fields;
    }
    for (size_t id = 0; id < map.blocks.size(); ++id)
        for (size_t n = 1; n < map.blocks[id].Fields.size(); ++n)
            if (asked->Names(map.blocks[id].Id, map.blocks[id].Fields[n])) drop(quint16(id), quint8(n));
    return fields;
}
