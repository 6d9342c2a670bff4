// What the designer's editor of a cell grid keeps in the frame file: the place of its window, a comment, and a
// repository of ready-made cells to stamp into others.
#pragma once

#include "frames/kernel/component.h"

// One component in its binary form. One of a class that this program doesn't know keeps the class's name and its bytes.
struct TStorageItem : TObj {
    static const TClassInfo Info;

    QString Name;  // unique: given by the collection
    QString ComponentClass;
    QByteArray Data;

    bool IsEmpty() const { return ComponentClass.isEmpty() || Data.isEmpty(); }
    void StoreComponent(const TComponent& c);  // a failure leaves the item empty
    // Makes it a child of the owner, under a free name, and finds what it refers to in the owner's frame. Properties
    // that cannot be read keep their defaults. Null for an empty item and for an unknown class; damaged bytes throw.
    TComponent* CreateComponent(TComponent& owner) const;
};

class TStorageCollection {
public:
    std::vector<TStorageItem> Items;

    TStorageItem& Add();                                    // "Компонент1", "Компонент2", …
    void SetName(TStorageItem& item, const QString& name);  // a name that is taken gets a number
    TStorageItem* FindByName(const QString& name);
    QString MakeUniqueName(const QString& base);
    void RemoveEmptyItems();
};

struct TCustomDesignInfo : TObj {
    static const TClassInfo Info;

    qint32 ALeft = 10, ATop = 10, AWidth = 700, AHeight = 500;
    qint32 AGridWidth = 500;
    QString AComment;
    TStorageCollection Storage;

private:
    const std::vector<TStorageItem>& StoredItems() const { return Storage.Items; }
    void ReadItems(const std::vector<TStorageItem>& items);
};
