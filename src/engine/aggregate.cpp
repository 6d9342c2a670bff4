#include "engine/aggregate.h"

#include "engine/profile.h"
#include "engine/project.h"

TTypeDesc TAgr::Describe() {
    return {{fkAggregate, 1},
            fbNoFlags,
            {F<&TAgr::ClearCond>(u"ClearCond"_s, u"Сбрасывать флаг выполнения агрегата"_s, dtEditor)},
            {R<&TAgr::ExecFlag>(rkBool, u"Cond"_s, u"Флаг выполнения агрегата"_s, acOptional)}};
}

void TAgr::Constructed() {
    if (Device()) MasterId = Device()->GlobalId();
}

const TRefInfo* TAgr::RefInfo(int n) const {
    static const TRefInfo writable = [] {
        TRefInfo info = *StaticInfo().Ref(RefNo<&TAgr::ExecFlag>());
        info.Access = acOptionalRW;
        return info;
    }();
    return ClearCond && n == RefNo<&TAgr::ExecFlag>() ? &writable : TFBObj::RefInfo(n);
}

void TAgr::Done() {
    DestroyMembers();
    SetMasterAgr(0);
    TFBObj::Done();
}

void TAgr::Start() {
    for (const TFBPtr& fb : members)
        if (fb) Guarded(u"TFB.Start", fb.get(), [&] { fb->Start(); });
}

void TAgr::Serve() {
    if (ExecFlag) {
        if (!*ExecFlag) return;
        if (ClearCond) *ExecFlag = false;
    }
    constexpr QStringView where = u"TFb.Serve";  // or its length is counted anew for every member
    const bool profiled = ProfilingOn;
    const bool simulated = SimulateOnSU();
    // A large plant is beyond the processor's caches, so a member is asked for some steps before its turn: its
    // beginning and, where others here have work to do, its type's own values.
    constexpr qsizetype ahead = 16;
    const TFBPtr* const askUntil = members.data() + std::max(qsizetype(members.size()) - ahead, qsizetype(0));
    bool working = false;
    for (const TFBPtr& member : members) {
        if (&member < askUntil) {
            const TFB* const later = (&member)[ahead].get();
            __builtin_prefetch(later);
            if (working) {
                __builtin_prefetch(later + 1);
                __builtin_prefetch(reinterpret_cast<const char*>(later + 1) + 64);
            }
        }
        TFB* const fb = member.get();
        if (!fb) continue;
        const int flags = fb->Flags;
        if ((flags & fbLowerOnly) && ((flags & fbUpperOnly) || !((flags & fbLink) || simulated))) continue;
        Guarded(where, fb, [fb] { fb->Serve(); });
        working |= fb->Ok;
        if (profiled) [[unlikely]]
            AccountServeTimeNow(fb->GlobalId());
    }
}

void TAgr::SetChildCount(int n) {
    n = std::max(n, FixedMemberCount());
    Assert(n <= MaxMembers, u"Слишком много ФБ в агрегате"_s);
    if (!members.empty() && n == ChildCount()) return;
    while (ChildCount() > FixedMemberCount()) members.pop_back();
    members.resize(size_t(n));
    NamesChanged();
}

void TAgr::SetMember(int n, TFBPtr fb) {
    Assert(n > 0 && n <= ChildCount());
    members[size_t(n - 1)] = std::move(fb);
    NamesChanged();
}

TFB* TAgr::AddMember(TFBPtr fb) {
    Assert(ChildCount() < MaxMembers, u"Слишком много ФБ в агрегате"_s);
    members.push_back(std::move(fb));
    NamesChanged();
    return members.back().get();
}

int TAgr::MemberIndexByName(QStringView name) const {
    if (!nameIndexValid) {
        nameIndex.clear();
        nameIndex.reserve(ChildCount());
        for (int n = ChildCount(); n > 0; --n)
            if (const TFB* fb = Member(n)) nameIndex.insert(fb->Name().toCaseFolded(), n);
        nameIndexValid = true;
    }
    return nameIndex.value(name.toString().toCaseFolded(), 0);
}

QString TAgr::MemberName(int n) const {
    if (n == 0) return u"<Нет>"_s;
    const TFB* fb = Member(n);
    return fb ? fb->Name() : QString();
}

void TAgr::SetMasterAgr(quint16 id) {
    TProject* project = Project();
    const auto masterOf = [&](int master) {
        return project ? dynamic_cast<TAgr*>(project->FBByGlobalId(master)) : nullptr;
    };
    if (TAgr* old = masterOf(MasterId)) std::erase(old->SlaveIds, GlobalId());
    MasterId = id;
    if (TAgr* master = masterOf(id)) master->SlaveIds.push_back(GlobalId());
}

void TAgr::DestroyMembers() {
    // Each slot is empty before its block goes, so nobody finds it half gone.
    for (TFBPtr& slot : members) const TFBPtr fb = std::move(slot);
    members.clear();
    NamesChanged();
}
