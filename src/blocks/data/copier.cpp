#include "blocks/data/copier.h"

TTypeDesc TCopier::Describe() {
    return {{}, fbNoFlags, {}, {R<&TCopier::Cond>(rkBool, {}, u"Условие копирования"_s, acOptional)}};
}

TTypeDesc TFBCopy::Describe() {
    return {
        {fkService, 6}, fbNoFlags, {}, {R<&TCopier::Cond>(rkBool, u"Cond"_s, u"Условие копирования"_s, acOptional)}};
}

TTypeDesc TFBICopy::Describe() {
    return {{fkService, 7}};
}

void TCopier::SetNRefs(int n) {
    Assert(n >= FixedRefs() && n <= 255 && (n - FixedRefs()) % GroupSize() == 0,
           u"Неполная группа ссылок у копировщика"_s);
    Refs.resize(size_t(n));
}

const TRefInfo* TCopier::RefInfo(int n) const {
    static const TRefInfo group[] = {{rkAny, {}, u"Копируемое значение"_s, 0, 0, acRequired},
                                     {rkAny, {}, u"Куда копируем значение"_s, 0, 0, acRequiredRW},
                                     {rkBool, {}, u"Условие копирования"_s, 0, 0, acOptional}};
    return n <= FixedRefs() || n > RefCount() ? TFB::RefInfo(n) : &group[(n - FixedRefs() - 1) % GroupSize()];
}

void TCopier::InitRefs() {
    TFB::InitRefs();
    groups.clear();
    for (int n = FixedRefs() + 1; n <= RefCount(); n += GroupSize()) {
        const TTarget source = RefTarget(n), target = RefTarget(n + 1);
        TGroup group;
        if (source.Value && target.Value && source.Storage == target.Storage)
            group = {source.Storage, source.Value, target.Value, {}};
        if (GroupSize() == 3) group.Cond.Bind(RefTarget(n + 2));
        groups.push_back(group);
    }
}

void TCopier::Serve() {
    if (!Cond.Or(true)) return;
    for (const TGroup& g : groups)
        if (!g.Cond.Or(true))
            continue;
        else if (g.Kind == fdtFB)
            *static_cast<TFB**>(g.Target) = *static_cast<TFB* const*>(g.Source);
        else
            CopyFieldValue(g.Source, g.Target, g.Kind);
}
