#include "frames/elements/cells/repository.h"

#include <algorithm>

#include "frames/kernel/forms.h"
#include "frames/kernel/free_names.h"
#include "frames/kernel/registry.h"
#include "frames/kernel/streaming.h"

namespace {

void NameAnew(TNode& node, TFreeNames& names) {
    node.Name = names.Next(node.Class);
    for (TNode& kid : node.Kids) NameAnew(kid, names);
}

}  // namespace

void TStorageItem::StoreComponent(const TComponent& c) {
    constexpr char endOfList = 0;
    ComponentClass.clear();
    Data.clear();
    try {
        TNode node = StoreFile(c);
        node.Name.clear();
        Data = WriteBinaryForm(node) + endOfList;
        ComponentClass = node.Class;
    } catch (const EError&) {  // the editor clears empty items away
    }
}

TComponent* TStorageItem::CreateComponent(TComponent& owner) const {
    const TClassInfo* info = FindClass(ComponentClass);
    if (Data.isEmpty() || !info || !info->CanMake()) return nullptr;
    TNode node = ReadBinaryForm(Data);
    node.Class = QString::fromLatin1(info->Name);
    TFreeNames names(owner.Root());
    NameAnew(node, names);
    return &ReadInto(owner, node, {.Problem = [](const QString&) {}});
}

TStorageItem& TStorageCollection::Add() {
    const QString name = MakeUniqueName(u"Компонент"_s);
    Items.emplace_back().Name = name;
    return Items.back();
}

void TStorageCollection::SetName(TStorageItem& item, const QString& name) {
    if (name != item.Name) item.Name = FindByName(name) ? MakeUniqueName(name) : name;
}

TStorageItem* TStorageCollection::FindByName(const QString& name) {
    if (name.trimmed().isEmpty()) return nullptr;
    const auto found = std::ranges::find_if(Items, [&](const TStorageItem& item) { return SameText(item.Name, name); });
    return found == Items.end() ? nullptr : &*found;
}

QString TStorageCollection::MakeUniqueName(const QString& base) {
    const QString stem = base.trimmed().isEmpty() ? u"Item"_s : base;
    for (int number = 1;; ++number)
        if (const QString name = stem + QString::number(number); !FindByName(name)) return name;
}

void TStorageCollection::RemoveEmptyItems() {
    std::erase_if(Items, [](const TStorageItem& item) { return item.IsEmpty(); });
}

void TCustomDesignInfo::ReadItems(const std::vector<TStorageItem>& items) {
    Storage.Items.clear();
    for (TStorageItem item : items) {
        if (Storage.FindByName(item.Name)) item.Name = Storage.MakeUniqueName(item.Name);
        Storage.Items.push_back(std::move(item));
    }
}

const TClassInfo TStorageItem::Info =
    PublishedObject("TStorageItem", {
                                        P<&TStorageItem::Name>("Name"),
                                        P<&TStorageItem::ComponentClass>("ComponentClass").Last(),
                                        P<&TStorageItem::Data>("Data").Last(),
                                    });

const TClassInfo TCustomDesignInfo::Info = PublishedObject(
    "TCustomDesignInfo", {
                             P<&TCustomDesignInfo::ALeft>("ALeft").Pixels(),
                             P<&TCustomDesignInfo::ATop>("ATop").Pixels(),
                             P<&TCustomDesignInfo::AWidth>("AWidth").Pixels(),
                             P<&TCustomDesignInfo::AHeight>("AHeight").Pixels(),
                             P<&TCustomDesignInfo::AGridWidth>("AGridWidth").Pixels(),
                             P<&TCustomDesignInfo::AComment>("AComment"),
                             P<&TCustomDesignInfo::StoredItems, &TCustomDesignInfo::ReadItems>("Storage").Always(),
                         });
