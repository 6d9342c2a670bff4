// Names across controllers, and references that follow fields which change their numbers.
#include "engine/used_targets.h"

TDevice* TProject::ControllerByName(QStringView name) const {
    for (int n = 1; n <= MaxControllers; ++n)
        if (Dev(n) && SameText(Dev(n)->Name(), name)) return Dev(n);
    return nullptr;
}

QString TProject::GetFullFBName(const TFB* fb) const {
    if (!fb) return u"<Nil>"_s;
    const TDevice* dev = fb->Device();
    if (!dev) return u"<Error>"_s;
    return fb->Kind == fkController ? fb->Name() : dev->Name() + u'.' + dev->FBName(fb);
}

TFB* TProject::FindFBByPath(QStringView path) const {
    const qsizetype dot = path.indexOf(u'.');
    TDevice* dev = ControllerByName(dot < 0 ? path : path.left(dot));
    return dev && dot >= 0 ? dev->FindByPath(path.mid(dot + 1)) : dev;
}

namespace {

TFBAddr GlobalAddr(const TFB* fb, int field = 0) {
    return fb ? TFBAddr(TFBAddr::Global, fb->GlobalId(), field) : TFBAddr();
}

}  // namespace

TFBAddr TProject::TextToFBRef(TDevice* from, QStringView text) const {
    const qsizetype dot = text.indexOf(u'.');
    TDevice* dev = ControllerByName(dot < 0 ? text : text.left(dot));
    if (!dev) return from ? from->ParseFBRef(text) : TFBAddr();
    if (dot < 0) return GlobalAddr(dev);
    const QStringView rest = text.mid(dot + 1);
    return dev == from ? dev->ParseFBRef(rest) : GlobalAddr(dev->FindByPath(rest));
}

TFBAddr TProject::TextToFieldRef(TDevice* from, QStringView text) const {
    const qsizetype dot = text.indexOf(u'.');
    TDevice* dev = ControllerByName(dot < 0 ? text : text.left(dot));
    if (!dev) return from ? from->ParseFieldRef(text) : TFBAddr();
    if (dot < 0) return GlobalAddr(dev);
    const TFBAddr a = dev->ParseFieldRef(text.mid(dot + 1));
    return dev == from || !a ? a : GlobalAddr(dev->FBByAddr(a), int(a.Field));
}

namespace {

// Calls change for each reference to a field of target; it says whether it did something. Gives the blocks touched.
template <class Fn>
std::vector<TFB*> ChangeFieldRefs(TProject& project, const TFB& target, Fn&& change) {
    const int lastMovable = target.FieldLimit();  // channels keep their numbers
    std::vector<TFB*> touched;
    project.ForEachFB([&](TFB& fb) {
        bool any = false;
        for (TFBAddr& a : fb.Refs)
            if (a.Field != 0 && int(a.Field) <= lastMovable && fb.Device()->FBByAddr(a) == &target) any |= change(a);
        if (any) touched.push_back(&fb);
    });
    return touched;
}

void SetField(TFBAddr& a, int field) {
    if (field == 0)
        a = {};
    else
        a.Field = quint8(field);
}

}  // namespace

bool TProject::RenumberFieldRefs(TFB& target, int n, int m, bool exchange, bool initRefs) {
    const auto renumbered = [&](int field) {
        if (m == 0) return field == n ? 0 : field > n ? field - 1 : field;
        if (n == 0) return field >= m ? field + 1 : field;
        if (field == n) return m;
        return exchange && field == m ? n : field;
    };
    const std::vector<TFB*> referrers = ChangeFieldRefs(*this, target, [&](TFBAddr& a) {
        const int field = int(a.Field), now = renumbered(field);
        SetField(a, now);
        return now != field || field == n;
    });
    if (initRefs)
        for (TFB* fb : referrers) fb->InitRefs();
    return !referrers.empty();
}

bool TProject::RemapRefsAfterLayoutChange(TFB& fb, const TFB& layout) {
    // All moves at once: a field that takes another's number must not be moved again with it.
    std::vector<int> map(size_t(fb.OwnFieldCount) + 1);
    bool changed = false;
    for (int n = 1; n <= fb.OwnFieldCount; ++n) {
        map[size_t(n)] = SameText(fb.FieldName(n), layout.FieldName(n)) ? n : layout.FieldNumberByName(fb.FieldName(n));
        changed |= map[size_t(n)] != n;
    }
    if (!changed) return false;
    return !ChangeFieldRefs(*this, fb, [&](TFBAddr& a) {
                const int field = int(a.Field);
                if (field > fb.OwnFieldCount) return false;
                SetField(a, map[size_t(field)]);
                return map[size_t(field)] != field;
            }).empty();
}

void TProject::MoveFieldRefs(const TFB& from, int first, int count, const TFB& to, int toFirst) {
    ChangeFieldRefs(*this, from, [&](TFBAddr& a) {
        const int offset = int(a.Field) - first;
        if (offset < 0) return false;
        if (offset < count)
            a = to.AddrAs(a, toFirst + offset);
        else
            a.Field = quint8(int(a.Field) - count);
        return true;
    });
}

QSet<const void*> UsedTargets(TProject& project) {
    QSet<const void*> used;
    project.ForEachFB([&](TFB& fb) {
        for (int n = 1; n <= fb.RefCount(); ++n) {
            const TTarget target = fb.RefTarget(n);
            used << (target.Value ? target.Value : target.FB);
        }
    });
    return used;
}
