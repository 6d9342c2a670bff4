#include "engine/registry.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <ranges>

#include "base/format.h"
#include "base/log.h"
#include "engine/catalogue.h"
#include "engine/device.h"
#include "engine/naming.h"

namespace {

std::map<TFBKey, TFBTypeReg>& Types() {
    static std::map<TFBKey, TFBTypeReg> types;
    return types;
}

struct TGroupMember {
    quint16 Kind, Type, Group;
};
std::vector<TGroupMember> groupMembers;
int registryGuards = 0;

// The catalogue counts as well: it is there before the standard types, so it knows those that are still to come.
bool IsTaken(quint16 kind, quint16 type) {
    const auto same = [=](TFBKey key) { return key.Kind == kind && key.Type == type; };
    return std::ranges::any_of(std::views::keys(Types()), same) ||
           std::ranges::any_of(Catalogue(), same, &TCatalogueEntry::Key);
}

QString KeyIsTaken(TFBKey key) {
    int free = key.Type;
    while (IsTaken(key.Kind, quint16(free))) ++free;
    const TCatalogueEntry* holder = FindFBRegistrationByKey(key);
    return Format(u"ФБ %d.%d.%d пытается зарегистрироваться второй раз. Ключ занимает %s, свободен %d.%d", key.Kind,
                  key.Type, key.Version, holder ? holder->Name.toString() : FBTypeText(key), key.Kind, free);
}

}  // namespace

void RegisterFBType(const TFBTypeReg& reg) {
    if (Types().emplace(reg.Key, reg).second) return;
    const QString text = KeyIsTaken(reg.Key);
    if (registryGuards > 0) throw EAssert(text);  // a package is refused, and the program goes on without it
    ShowEngineMessage(text);
    std::exit(5);
}

const TFBTypeReg* FindFBType(TFBKey key) {
    const auto it = Types().find(key);
    return it == Types().end() ? nullptr : &it->second;
}

std::vector<const TFBTypeReg*> AllFBTypes() {
    std::vector<const TFBTypeReg*> all;
    for (const auto& [key, reg] : Types()) all.push_back(&reg);
    return all;
}

TRegistryGuard::TRegistryGuard()
    : types(AllFBTypes()), groupMemberCount(groupMembers.size()), catalogueCount(Catalogue().size()) {
    ++registryGuards;
}

TRegistryGuard::~TRegistryGuard() {
    --registryGuards;
    if (kept) return;
    std::erase_if(Types(), [&](const auto& type) { return std::ranges::find(types, &type.second) == types.end(); });
    groupMembers.resize(groupMemberCount);
    TruncateCatalogue(catalogueCount);
}

TFBPtr MakeSampleFB(const TFBTypeReg& reg) {
    TFBPtr fb(reg.Make());
    fb->Construct(nullptr, {}, *reg.Info);
    return fb;
}

TFBPtr CreateRegisteredFB(TDevice& dev, TFBAddr place, TFBKey key) {
    const TFBTypeReg* reg = FindFBType(key);
    if (!reg)
        throw EAssert(
            Format(u"Незарегистрированный тип %s Ref=%d,%d,%d", TypeKeyText(key), place.Agr, place.Index, place.Field));
    // Aggregates stand in a controller, everything else in an aggregate; a project makes its controllers itself.
    Assert(key.Kind != fkController && (place.Index == 0) == (key.Kind == fkAggregate),
           Format(u"Тип %s не может стоять здесь: %s", TypeKeyText(key), AddressText(place)));
    TFBPtr fb(reg->Make());
    fb->Construct(&dev, place, *reg->Info);
    Assert(reg->NoKeyCheck || fb->Key() == key);

    if (!IsForLowerLevel(*fb)) fb->Flags |= fbUpperOnly;
    if ((fb->Flags & (fbLink | fbLowerOnly | fbUpperOnly)) == fbLink && !fb->IsOutputModule()) fb->Flags |= fbLowerOnly;
    return fb;
}

void AddFBTypeToGroup(int kind, int type, int group) {
    groupMembers.push_back({quint16(kind), quint16(type), quint16(group)});
}

void AddFBTypeOrGroupToGroup(int kind, int type, int group) {
    if (kind != fkTypeGroup) return AddFBTypeToGroup(kind, type, group);
    for (size_t i = 0, n = groupMembers.size(); i < n; ++i)
        if (groupMembers[i].Group == type) AddFBTypeToGroup(groupMembers[i].Kind, groupMembers[i].Type, group);
}

bool FBInTypeGroup(const TFB& fb, int group) {
    for (const TGroupMember& m : groupMembers)
        if (m.Group == group && m.Kind == fb.Kind && (m.Type == 0 || m.Type == fb.Type)) return true;
    return false;
}

bool FBMatchesKindType(const TFB& fb, int kind, int type) {
    if (kind == fkTypeGroup && FBInTypeGroup(fb, type)) return true;
    return (kind == 0 || kind == fb.Kind) && (type == 0 || type == fb.Type);
}
