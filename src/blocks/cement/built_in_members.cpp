#include "blocks/cement/built_in_members.h"

#include "engine/registry.h"

namespace {

void KeepOnUpperLevel(TFB& fb) {
    fb.Flags = quint16((fb.Flags | fbUpperOnly) & ~fbLowerOnly);
}

}  // namespace

void MakeBuiltInMembers(TAgr& owner, std::span<const TBuiltInMember> members) {
    owner.SetChildCount(int(members.size()));
    if (!owner.Device() || owner.IsWorkingCopy()) return;
    for (int n = 1; const TBuiltInMember& member : members) {
        TFBPtr fb = CreateRegisteredFB(*owner.Device(), {owner.AgrNo, n}, member.Type().Key);
        KeepOnUpperLevel(*fb);
        fb->SetName(member.Name.toString());
        owner.SetMember(n++, std::move(fb));
    }
}

void WireInput(TInterf* input, qint32* events, int bit, const TBool* lock) {
    if (!input) return;
    KeepOnUpperLevel(*input);
    input->SelfBit = 1 << bit;
    input->Receipt.Bind({.Value = events, .Storage = fdtLong});
    if (lock) input->LockIn.BindTo(*lock);
}
