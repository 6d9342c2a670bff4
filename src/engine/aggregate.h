// An aggregate: the part of a controller that holds the blocks of one machine or line, in the order in which they are
// served. A Boolean reference may decide whether it runs in a cycle.
#pragma once

#include <QHash>
#include <QStringList>

#include "engine/fb.h"

constexpr int MaxAggregates = 63, MaxMembers = 8191;

class TAgr : public TFBType<TAgr, TFBObj> {
public:
    TBool ClearCond;  // the flag below is reset each time before the members run
    TOut<TBool> ExecFlag;
    QStringList GroupNames{u"<Остальные ФБ>"_s};
    QStringList AgrTexts;
    quint16 MasterId = 0;  // GlobalId of the master aggregate, or of the controller at the top
    std::vector<quint16> SlaveIds;

    static TTypeDesc Describe();
    void Constructed() override;
    void Done() override;
    void Start() override;
    void Serve() override;
    int ChildCount() const override { return int(members.size()); }
    void SetChildCount(int n) override;
    const TRefInfo* RefInfo(int n) const override;
    void ExecCommand(int n) override { Assert(IsField<&TAgr::Command>(n)); }

    virtual int FixedMemberCount() const { return 0; }

    TFB* Member(int n) const { return n > 0 && n <= ChildCount() ? members[size_t(n - 1)].get() : nullptr; }
    void SetMember(int n, TFBPtr fb);  // destroys the one before
    TFB* AddMember(TFBPtr fb);         // in a new last slot
    TFB* MemberByName(QStringView name) const { return Member(MemberIndexByName(name)); }
    int MemberIndexByName(QStringView name) const;
    QString MemberName(int n) const;
    void SetMasterAgr(quint16 id);
    void DestroyMembers();
    void NamesChanged() { nameIndexValid = false; }

private:
    std::vector<TFBPtr> members;
    mutable QHash<QString, int> nameIndex;  // folded name to the first member that has it, made when asked
    mutable bool nameIndexValid = false;
};

// One that its aggregate makes and wires by itself.
inline bool IsBuiltInMember(const TFB& fb) {
    const TAgr* agr = fb.Index ? fb.Aggregate() : nullptr;
    return agr && int(fb.Index) <= agr->FixedMemberCount();
}
