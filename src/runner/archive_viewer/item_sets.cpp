#include "runner/archive_viewer/item_sets.h"

#include <set>

#include "base/bytes.h"
#include "base/format.h"
#include "base/log.h"
#include "engine/project.h"

namespace {

constexpr int storedItemSize = 3;  // the GlobalId, then the field

int StoredSetCount(const TSettings& key) {
    bool isNumber = false;
    const QString text = key.GetStr(u"Count", u"0"_s);
    const int count = text.toInt(&isNumber);
    if (!isNumber) throw EConvertError(Format(u"значение Count=%s не понято", text));
    return count;
}

}  // namespace

TSetItem::TSetItem(const TProject& project, quint16 globalId, quint8 fieldIndex)
    : GlobalId(globalId), FieldIndex(fieldIndex) {
    const TFB* fb = project.FBByGlobalId(globalId);
    if (!fb) {
        FbName = FullName = Format(u"<ФБ %d>", globalId);
    } else {
        CtrlName = fb->Device()->DisplayName();
        if (fb->Aggregate()) AgrName = fb->Aggregate()->DisplayName();
        FbName = fb->DisplayName();
        FullName = project.GetFullFBName(fb);
        ArchiveFlag = fb->FieldArchiveFlag(fieldIndex);
    }
    const TFieldInfo* info = fb ? fb->FldInfoByIndex(fieldIndex) : nullptr;
    if (!info) {
        FieldCaption = Format(u"<Поля %d нет в проекте архива>", fieldIndex);
        return;
    }
    Missing = false;
    FieldName = info->Name;
    FieldCaption = info->Caption;
    StorageKind = info->Storage;
    DataType = info->DataType;
    if (!FullName.isEmpty() && !FieldName.isEmpty()) FullName += u'.' + FieldName;
}

int TItemsCollection::IndexOf(quint16 globalId, quint8 fieldIndex) const {
    for (int i = 0; i < Count(); ++i)
        if (Items[i].GlobalId == globalId && Items[i].FieldIndex == fieldIndex) return i;
    return -1;
}

void TItemsCollection::Add(const TSetItem& item) {
    if (IndexOf(item.GlobalId, item.FieldIndex) < 0) Items.push_back(item);
}

void TItemsCollection::AddFields(const std::vector<const TFB*>& blocks) {
    std::set<std::pair<int, int>> held;  // IndexOf for each field of a whole project would take seconds
    for (const TSetItem& item : Items) held.emplace(item.GlobalId, item.FieldIndex);
    for (const TFB* fb : blocks)
        for (int n = 1; n <= fb->FieldCount(); ++n)
            if (held.emplace(fb->GlobalId(), n).second) Items.emplace_back(*fb->Project(), fb->GlobalId(), quint8(n));
}

void TItemsCollection::LoadFromRegistry(const TSettings& key, const TProject& project) try {
    for (int n = 0, count = StoredSetCount(key); n < count; ++n) {
        const QString name = Format(u"Item%d", n);
        if (!key.Has(name)) return;
        const QByteArray stored = key.GetBytes(name);
        if (stored.size() != storedItemSize)
            throw EConvertError(Format(u"значение %s=%s не понято", name, key.GetStr(name)));
        TByteReader in(stored);
        const quint16 globalId = in.U16();
        const quint8 field = in.U8();
        if (globalId == 0 || field == 0) return;
        Items.emplace_back(project, globalId, field);
    }
} catch (const EError& e) {
    LogMessage(u"TItemsCollection.LoadFromRegistry: "_s + e.Message, llError);
}

void TItemsCollection::SaveToRegistry(TSettings& key) const {
    key.SetStr(u"Name", Name);
    key.SetInt(u"Count", Count());
    for (int n = 0; n < Count(); ++n) {
        TByteWriter out;
        out.U16(Items[n].GlobalId);
        out.U8(Items[n].FieldIndex);
        key.SetBytes(Format(u"Item%d", n), out.Release());
    }
}

std::vector<TItemsCollection> LoadItemSets(const TSettings& key, const TProject& project) {
    std::vector<TItemsCollection> sets;
    try {
        for (int i = 0, count = StoredSetCount(key); i < count; ++i) {
            const TSettings stored = ItemSetKey(key, i);
            const QString name = stored.GetStr(u"Name");
            sets.push_back({name.isEmpty() ? DefaultSetName(i) : name});
            sets.back().LoadFromRegistry(stored, project);
        }
    } catch (const EError& e) {
        LogMessage(u"TCollectionsContainer.LoadFromRegistry: "_s + e.Message, llError);
    }
    return sets;
}

TSettings ItemSetKey(const TSettings& key, int set) {
    return key.Sub(Format(u"Collection%d", set));
}

QString DefaultSetName(int set) {
    return Format(u"Набор №%d", set + 1);
}
