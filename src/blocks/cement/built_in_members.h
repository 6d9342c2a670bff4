// The first members of a complex are its own: inputs, buttons and menus that it makes by itself and through which the
// operator talks to it. The project keeps their tunings, and may hold a block of another type in the place of one.
#pragma once

#include <span>

#include "blocks/operator/operator_interface.h"
#include "engine/aggregate.h"

struct TBuiltInMember {
    QStringView Name;
    const TTypeInfo& (*Type)();
};

// For Constructed. A working copy and a sample outside any project get empty places only.
void MakeBuiltInMembers(TAgr& owner, std::span<const TBuiltInMember> members);

// Nil when something else stands there.
template <class T>
T* BuiltInMember(const TAgr& owner, int n) {
    TFB* fb = owner.Member(n);
    return fb && &fb->TypeInfo() == &T::StaticInfo() ? static_cast<T*>(fb) : nullptr;
}

// An accepted input sets this bit in the owner's word, if there is one. While the lock is True the input is refused.
// The input's own InitRefs undoes this, so the owner repeats it before it serves its members.
void WireInput(TInterf* input, qint32* events, int bit, const TBool* lock = nullptr);
