#include "engine/catalogue.h"

#include <map>

#include <QStringList>

#include "base/format.h"
#include "base/log.h"
#include "engine/registry.h"

namespace {

struct TIndex {
    std::vector<const TCatalogueEntry*> Order;
    std::map<TFBKey, const TCatalogueEntry*> ByKey;
};
TIndex& Index() {
    static TIndex index;
    return index;
}

}  // namespace

void RegisterCatalogue(std::span<const TCatalogueEntry> entries) {
    for (const TCatalogueEntry& e : entries) {
        if (const TFBTypeReg* type = FindFBType(e.Key); type && (type->Info->Flags & fbLink) && !e.ForLowerLevel) {
            ShowEngineMessage(Format(u"Тип <%s> поддерживает связь НУ и СУ, но не предназначен для НУ.", e.Caption));
            continue;
        }
        const auto [it, fresh] = Index().ByKey.emplace(e.Key, &e);
        if (fresh) {
            Index().Order.push_back(&e);
            continue;
        }
        ShowEngineMessage(
            Format(u"Процедура создания <%s> создала ФБ типа %d.%d. Однако этот ФБ уже зарегистрирован как <%s>.",
                   e.Caption, e.Key.Kind, e.Key.Type, it->second->Caption));
    }
}

void TruncateCatalogue(size_t count) {
    for (; Index().Order.size() > count; Index().Order.pop_back()) Index().ByKey.erase(Index().Order.back()->Key);
}

const std::vector<const TCatalogueEntry*>& Catalogue() {
    return Index().Order;
}

const TCatalogueEntry* FindFBRegistrationByKey(TFBKey key) {
    const auto it = Index().ByKey.find(key);
    return it == Index().ByKey.end() ? nullptr : it->second;
}

const TCatalogueEntry* FindFBRegistrationByName(QStringView factory) {
    for (const TCatalogueEntry* e : Index().Order)
        if (SameText(e->Name, factory)) return e;
    return nullptr;
}

const TCatalogueEntry* FindFBRegistration(const TFB& fb) {
    const TCatalogueEntry* exact = FindFBRegistrationByKey(fb.Key());
    return exact ? exact : FindFBRegistrationByKey({fb.Kind, fb.Type, 0});
}

QString RegistrationCaption(const TCatalogueEntry* entry) {
    if (!entry) return {};
    QStringView caption = entry->Caption.isEmpty() ? entry->Name : entry->Caption;
    return (caption.startsWith(u'P') ? caption.mid(1) : caption).toString();
}

QString StripTypeName(QStringView name) {
    if (name.startsWith(u'P', Qt::CaseInsensitive)) name = name.mid(1);
    if (name.startsWith(u"FB", Qt::CaseInsensitive)) name = name.mid(2);
    return name.toString();
}

QString DefaultFBName(const TFB& fb) {
    const TCatalogueEntry* entry = FindFBRegistrationByKey(fb.Key());
    return StripTypeName(entry ? entry->Name : u"PFB") + QString::number(fb.Kind == fkAggregate ? fb.AgrNo : fb.Index);
}

TRefMode FBRegistrationRefMode(const TFB& fb) {
    const TCatalogueEntry* entry = FindFBRegistration(fb);
    return entry ? entry->RefMode : rmLocked;
}

QString FBPropsForm(const TFB& fb) {
    const TCatalogueEntry* entry = FindFBRegistrationByKey(fb.Key());
    if (!entry || entry->PropsForm.isEmpty()) entry = FindFBRegistrationByKey({fb.Kind, fb.Type, 0});
    return entry ? entry->PropsForm.toString() : QString();
}

bool IsForLowerLevel(const TFB& fb) {
    const TCatalogueEntry* entry = FindFBRegistration(fb);
    return entry && entry->ForLowerLevel;
}

QString FormatFBPlatforms(QStringView spec) {
    if (spec.isEmpty()) return {};
    const QStringList parts = spec.toString().split(u'/');
    if (parts.size() == 1) return u"СУ и НУ: "_s + parts[0];
    const QString upper = u"СУ (win32): "_s + parts[0], microPc = parts[1], icpDas = parts.value(2);
    if (microPc.isEmpty() && icpDas.isEmpty()) return u"Только "_s + upper;
    if (parts.size() == 2) return upper + u", все НУ: "_s + microPc;
    return upper + (microPc.isEmpty() ? QString() : u", НУ (Micro PC): "_s + microPc) +
           (icpDas.isEmpty() ? QString() : u", НУ (ICP DAS): "_s + icpDas);
}
