#include "frames/pictures/picture_list.h"

#include <algorithm>

#include "base/format.h"

int TEMFPictureList::IndexOfName(QStringView name) const {
    name = name.trimmed();
    for (int i = 0; i < Count() && !name.isEmpty(); ++i)
        if (SameText(Item(i).PicName, name)) return i;
    return -1;
}

int TEMFPictureList::AddItem() {
    items.push_back(std::make_shared<TPicItem>());
    Changed();
    return Count() - 1;
}

void TEMFPictureList::DeleteItem(int i) {
    items.erase(items.begin() + i);
    Changed();
}

void TEMFPictureList::CheckName(const TPicItem& item, const QString& name) const {
    if (name.trimmed().isEmpty()) return;
    if (!IsIdentifierStr(name) || name[0].isDigit()) throw EValue(Format(u"%s - неверное имя элемента", name));
    for (const auto& other : items)
        if (other.get() != &item && SameText(other->PicName, name))
            throw EValue(Format(u"Элемент -  %s уже существует", name));
}

void TEMFPictureList::SetPicName(int i, const QString& name) {
    TPicItem& item = *items[size_t(i)];
    CheckName(item, name);
    item.PicName = name;
    Changed();
}

void TEMFPictureList::SetPicture(int i, const TMetaFileEx& picture) {
    items[size_t(i)]->Picture = picture;
    Changed();
}

std::vector<TPicItem> TEMFPictureList::Pix() const {
    std::vector<TPicItem> all;
    for (const auto& item : items) all.push_back(*item);
    return all;
}

int TEMFPictureList::OnlyRenamed(const std::vector<TPicItem>& read) const {
    if (read.size() != items.size()) return -1;
    std::vector<int> renamed;
    for (int i = 0; i < Count(); ++i)
        if (read[size_t(i)].PicName != Item(i).PicName) renamed.push_back(i);
    return renamed.size() == 1 ? renamed[0] : -1;
}

// A new picture with the name of an old one inherits the references to it; so does the one picture that is renamed in a
// list which is otherwise as it was.
void TEMFPictureList::SetPix(const std::vector<TPicItem>& read) {
    if (const int renamed = OnlyRenamed(read); renamed >= 0 && !IsReading())
        SetPicName(renamed, read[size_t(renamed)].PicName);
    const auto old = std::exchange(items, {});
    try {
        for (TPicItem item : read) {
            try {
                CheckName(item, item.PicName);
            } catch (const EError& e) {  // the picture is worth more than its name
                TellDamage(e.Message);
                item.PicName.clear();
            }
            const auto same = std::find_if(old.begin(), old.end(), [&](const auto& o) {
                return !item.PicName.isEmpty() && SameText(o->PicName, item.PicName);
            });
            items.push_back(same == old.end() ? std::make_shared<TPicItem>() : *same);
            *items.back() = item;
        }
    } catch (const EError&) {
        items = old;
        throw;
    }
}

const TPicItem* TPicRef::Find() const {
    std::shared_ptr<TPicItem> found = isFound ? item.lock() : nullptr;
    if (isFound && (!found || !list || found->PicName.trimmed().isEmpty())) {
        found = nullptr;
        list = nullptr;
        name.clear();
        isFound = false;
    }
    if (!isFound && list) {
        const int i = list->IndexOfName(name);
        if (i >= 0) item = found = list->items[size_t(i)], isFound = true;
    }
    if (found) name = found->PicName;
    return found.get();
}

const TMetaFileEx* TPicRef::Picture() const {
    const TPicItem* found = Find();
    return found ? &found->Picture : nullptr;
}

void TPicRef::SetItem(TEMFPictureList* from, int i) {
    list = from;
    name = from ? from->Item(i).PicName : QString();
    isFound = false;
}

TEMFPictureList* TPicRef::Component() const {
    Find();
    return list.Get();
}

QString TPicRef::PictureName() const {
    Find();
    return name;
}

void TPicRef::SetPictureName(const QString& to) {
    name = to;
    isFound = false;
}

TValue TPicRef::StoredComponent() const {
    Find();
    return list.Stored();
}

void TPicRef::ReadComponent(const TValue& v) {
    list.Read(v);
    isFound = false;
}

using TList = TEMFPictureList;

const TClassInfo TPicItem::Info = PublishedObject("TPicItem", {
                                                                  P<&TPicItem::PicName>("PicName"),
                                                                  P<&TPicItem::Picture>("Picture"),
                                                              });

const TClassInfo TList::Info =
    Published<TList>("TEMFPictureList", TInvisibleElem::Info, {P<&TList::Pix, &TList::SetPix>("Pix")});

const TClassInfo TPicRef::Info =
    PublishedObject("TPicRef", {
                                   P<&TPicRef::StoredComponent, &TPicRef::ReadComponent>("Component").As<TRef<TList>>(),
                                   P<&TPicRef::PictureName, &TPicRef::SetPictureName>("PictureName"),
                               });
