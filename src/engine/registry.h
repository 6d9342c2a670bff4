// The types of function blocks by key. A project file knows only the key; the registry makes the block. Types enter by
// explicit calls at program start, never by themselves: linkers drop what nobody calls.
#pragma once

#include "engine/catalogue.h"
#include "engine/fb.h"

struct TFBTypeReg {
    TFBKey Key;
    const TTypeInfo* Info;
    TFB* (*Make)();
    bool NoKeyCheck;  // blocks made for this key carry another one
};

void AddFBTypeToGroup(int kind, int type, int group);  // type 0 stands for every type of the kind

// A key that is taken ends the program; under a TRegistryGuard it throws.
void RegisterFBType(const TFBTypeReg& reg);
// A type is in the groups that its class names, or one that it derives from.
template <class T>
void RegisterFBType() {
    const TFBKey key = T::StaticInfo().Key;
    RegisterFBType({key, &T::StaticInfo(), [] { return static_cast<TFB*>(new T); }, false});
    if constexpr (requires { T::Groups; })
        for (const TTypeGroup group : T::Groups) AddFBTypeToGroup(key.Kind, key.Type, group);
}
template <class... T>
void RegisterFBTypes() {
    (RegisterFBType<T>(), ...);
}
// A type that the standard catalogue does not name brings its entry; the key is the type's own.
template <class T>
void RegisterFBType(TCatalogueEntry entry) {
    RegisterFBType<T>();
    entry.Key = T::StaticInfo().Key;
    static const TCatalogueEntry kept = entry;
    RegisterCatalogue({&kept, 1});
}
// The same type under a second key, kept for the projects that hold it.
template <class T>
void RegisterFBAlias(TFBKey key) {
    RegisterFBType({key, &T::StaticInfo(), [] { return static_cast<TFB*>(new T); }, true});
}

const TFBTypeReg* FindFBType(TFBKey key);
std::vector<const TFBTypeReg*> AllFBTypes();  // in the order of their keys

// Takes back the types, groups and catalogue entries that are registered during its life, unless they are kept.
class TRegistryGuard {
public:
    TRegistryGuard();
    ~TRegistryGuard();
    TRegistryGuard(const TRegistryGuard&) = delete;
    void Keep() { kept = true; }

private:
    std::vector<const TFBTypeReg*> types;
    size_t groupMemberCount, catalogueCount;
    bool kept = false;
};

// A block as its constructor leaves it, outside any project.
TFBPtr MakeSampleFB(const TFBTypeReg& reg);
// A block at its place in a controller, with the marks that tell on which level it runs.
TFBPtr CreateRegisteredFB(TDevice& dev, TFBAddr place, TFBKey key);

void AddFBTypeOrGroupToGroup(int kind, int type, int group);  // fkTypeGroup: the members that group `type` has now
bool FBInTypeGroup(const TFB& fb, int group);
bool FBMatchesKindType(const TFB& fb, int kind, int type);
