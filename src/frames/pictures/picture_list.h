// Named pictures that a frame carries inside itself, and how its elements refer to them.
//
// A reference is stored as the list and the picture's name. Once it has found its picture it stays with it: it follows
// a new name, and empties itself when the picture is deleted or loses its name.
#pragma once

#include "frames/kernel/invisible_elem.h"
#include "frames/pictures/metafile.h"

class TPicItem : public TObj {
public:
    static const TClassInfo Info;

    TMetaFileEx Picture;
    QString PicName;
};

class TEMFPictureList : public TInvisibleElem {
public:
    static const TClassInfo Info;

    int Count() const { return int(items.size()); }
    const TPicItem& Item(int i) const { return *items[size_t(i)]; }
    const TMetaFileEx* GetPicture(int i) const { return i >= 0 && i < Count() ? &Item(i).Picture : nullptr; }
    int IndexOfName(QStringView name) const;  // -1 when it is blank or not here

    // Every change reaches the elements that refer to this list.
    int AddItem();
    void DeleteItem(int i);
    void SetPicName(int i, const QString& name);  // throws when it is no identifier or another picture has it
    void SetPicture(int i, const TMetaFileEx& picture);

    void Changed() override { TellReferrers(); }

private:
    friend class TPicRef;
    void CheckName(const TPicItem& item, const QString& name) const;
    std::vector<TPicItem> Pix() const;
    int OnlyRenamed(const std::vector<TPicItem>& read) const;
    void SetPix(const std::vector<TPicItem>& read);

    std::vector<std::shared_ptr<TPicItem>> items;
};

class TPicRef : public TObj {
public:
    static const TClassInfo Info;
    explicit TPicRef(TComponent& owner) : list(owner) {}

    const TMetaFileEx* Picture() const;  // null when there is none to show
    void SetItem(TEMFPictureList* from, int i);
    void Clear() { SetItem(nullptr, -1); }

    TEMFPictureList* Component() const;
    QString PictureName() const;

private:
    void SetPictureName(const QString& to);
    TValue StoredComponent() const;
    void ReadComponent(const TValue& v);
    const TPicItem* Find() const;

    // The list may be read after the element, so the picture is looked for when it is asked for.
    mutable TRef<TEMFPictureList> list;
    mutable QString name;
    mutable std::weak_ptr<TPicItem> item;
    mutable bool isFound = false;
};
