// Named lists of fields, to which an operator restricts the archive viewer. A set stores numbers only; the texts come
// from the project in which it is looked at, and an item that this project lacks stays in the set.
#pragma once

#include <vector>

#include "base/settings.h"
#include "engine/field_types.h"

class TFB;
class TProject;

struct TSetItem {
    TSetItem(const TProject& project, quint16 globalId, quint8 fieldIndex);

    quint16 GlobalId;
    quint8 FieldIndex;
    bool Missing = true;  // the project has no such block or field
    QString CtrlName, AgrName, FbName, FullName, FieldName, FieldCaption;
    TStorage StorageKind = fdtUnknown;
    TDataType DataType = dtNone;
    bool ArchiveFlag = false;
};

struct TItemsCollection {
    QString Name;
    std::vector<TSetItem> Items = {};

    int Count() const { return int(Items.size()); }
    int IndexOf(quint16 globalId, quint8 fieldIndex) const;  // -1 for none
    void Add(const TSetItem& item);                          // unless the set holds it
    void AddFields(const std::vector<const TFB*>& blocks);   // all those that it lacks, in their order

    void LoadFromRegistry(const TSettings& key, const TProject& project);  // what is no item ends the set
    void SaveToRegistry(TSettings& key) const;
};

std::vector<TItemsCollection> LoadItemSets(const TSettings& key, const TProject& project);
TSettings ItemSetKey(const TSettings& key, int set);
QString DefaultSetName(int set);  // "Набор №1" for the first
