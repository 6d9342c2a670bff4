// The grinding department: a table whose rows are cement silos. It books the events of all mills of the project in its
// store of analyses, and tells each mill what waits for the laboratory.
#pragma once

#include <set>

#include "blocks/aggregates/table_aggregate.h"
#include "blocks/cement/mills/analysis_store.h"
#include "blocks/cement/mills/cement_mill.h"

class TCemSiloDemo;

class TCemComplexDemo final : public TFBType<TCemComplexDemo, TTableAgr> {
public:
    TBool RESERV1;
    TAnalysCalc Store;

    static TTypeDesc Describe();
    void Constructed() override;
    int FixedMemberCount() const override;
    const TRefInfo* RefInfo(int n) const override { return TypeInfo().Ref(n); }
    void InitRefs() override;
    void Start() override;
    void Serve() override;

    const std::vector<TCemMillDemo*>& Mills() const { return mills; }
    const std::vector<TCemSiloDemo*>& Silos() const { return silos; }

private:
    void CollectMillsAndSilos();
    void Book(TCemMillDemo& mill, const TMillEvent& event);
    void ShowWaiting(TCemMillDemo& mill, TAnalysisKind kind) const;
    void RefreshMills() const;

    std::vector<TCemMillDemo*> mills;
    std::vector<TCemSiloDemo*> silos;
    std::set<quint16> bookedMills;  // GlobalIds; the others are new, or another complex does their books
    bool started = false;
};
