#include "frames/kernel/properties.h"

#include <algorithm>
#include <span>

#include "base/format.h"
#include "frames/kernel/component.h"
#include "frames/kernel/types.h"

struct TClassInfo::TCache {
    std::vector<const TProp*> All, ByName;
};

namespace {

int Compare(const char* row, QStringView name) {
    return QLatin1StringView(row).compare(name, Qt::CaseInsensitive);
}

// Gives each property with its dotted name; those that are not stored only when all are wanted.
void VisitProps(const TObj& object, const TObj& fresh, const TClassInfo& info, const QString& prefix, bool mayBeStored,
                bool all, const std::function<void(TPropState)>& take) {
    for (const TProp* p : info.Props()) {
        const bool isWanted = mayBeStored && p->Store != psNever && (!p->Wanted || p->Wanted(object));
        if (p->Store == psOld || !(isWanted || all)) continue;
        QString name = prefix + QLatin1StringView(p->Name);
        if (p->Inner) {
            VisitProps(p->Inner(const_cast<TObj&>(object)), p->Inner(const_cast<TObj&>(fresh)), *p->Type().Class,
                       name + u'.', isWanted, all, take);
            continue;
        }
        TValue v = p->Get(object);
        const bool isStored = isWanted && !v.IsNull() && (p->Store != psChanged || v != p->Get(fresh));
        if (const char* part = p->Type().Part) name += u'.' + QString::fromLatin1(part);
        if (isStored || all) take({std::move(name), std::move(v), isStored, p, &object});
    }
}

}  // namespace

const TClassInfo::TCache& TClassInfo::Cache() const {
    if (cache) return *cache;
    auto made = std::make_shared<TCache>();
    if (Base) made->All = Base->Props();
    for (const TProp& p : Own) {
        auto same = std::find_if(made->All.begin(), made->All.end(),
                                 [&](const TProp* q) { return qstricmp(q->Name, p.Name) == 0; });
        if (!p.Type) {
            if (same != made->All.end()) made->All.erase(same);
        } else if (same != made->All.end()) {
            *same = &p;  // published again with other rules: it keeps its place
        } else {
            made->All.push_back(&p);
        }
    }
    std::stable_partition(made->All.begin(), made->All.end(), [](const TProp* p) { return !p->IsLast; });
    made->ByName = made->All;
    std::sort(made->ByName.begin(), made->ByName.end(),
              [](const TProp* a, const TProp* b) { return qstricmp(a->Name, b->Name) < 0; });
    cache = std::move(made);
    return *cache;
}

const std::vector<const TProp*>& TClassInfo::Props() const {
    return Cache().All;
}

const TProp* TClassInfo::Find(QStringView name) const {
    const auto& rows = Cache().ByName;
    const auto it = std::lower_bound(rows.begin(), rows.end(), name,
                                     [](const TProp* p, QStringView n) { return Compare(p->Name, n) < 0; });
    return it != rows.end() && Compare((*it)->Name, name) == 0 ? *it : nullptr;
}

bool TClassInfo::Is(const TClassInfo& ancestor) const {
    for (const TClassInfo* c = this; c; c = c->Base)
        if (c == &ancestor) return true;
    return false;
}

std::unique_ptr<TComponent> TClassInfo::New() const {
    Assert(make, Format(u"Класс %s не создаётся сам по себе", QString::fromLatin1(Name)));
    std::unique_ptr<TComponent> component(make());
    component->info = this;
    return component;
}

const TComponent& TClassInfo::Fresh() const {
    if (!fresh) fresh = New();
    return *fresh;
}

TPlace FindPlace(TObj& object, const TClassInfo& info, QStringView path) {
    const qsizetype dot = path.indexOf(u'.');
    const TProp* p = info.Find(path.first(dot < 0 ? path.size() : dot));
    if (!p) return {};
    if (p->Inner)
        return dot < 0 ? TPlace{p, &object} : FindPlace(p->Inner(object), *p->Type().Class, path.sliced(dot + 1));
    const char* part = p->Type().Part;
    const bool whole = dot < 0 || (part && Compare(part, path.sliced(dot + 1)) == 0);
    return whole ? TPlace{p, &object} : TPlace{};
}

bool SetValue(TObj& object, const TClassInfo& info, QStringView path, const TValue& v) {
    const qsizetype dot = path.indexOf(u'.');
    const TProp* p = info.Find(path.first(dot < 0 ? path.size() : dot));
    if (!p) return false;
    if (p->Inner) {
        if (dot < 0 || !SetValue(p->Inner(object), *p->Type().Class, path.sliced(dot + 1), v)) return false;
        if (p->InnerSet) p->InnerSet(object);
        return true;
    }
    if (dot >= 0 && !(p->Type().Part && Compare(p->Type().Part, path.sliced(dot + 1)) == 0)) return false;
    if (p->IsPixels) CheckRange(v, -100'000, 100'000);
    p->Set(object, v);
    return true;
}

std::function<void(const QString&)> DamageSink;

void TellDamage(const QString& problem) {
    if (!DamageSink) throw EValue(problem);
    DamageSink(problem);
}

std::vector<TPropState> PropStates(const TObj& object, const TObj& fresh, const TClassInfo& info) {
    std::vector<TPropState> states;
    VisitProps(object, fresh, info, {}, true, true, [&](TPropState s) { states.push_back(std::move(s)); });
    return states;
}

void StoreProps(const TObj& object, const TObj& fresh, const TClassInfo& info, TNodeProps& to) {
    VisitProps(object, fresh, info, {}, true, false, [&](TPropState s) {
        to.push_back({std::move(s.Name), std::move(s.Value)});
    });
}

QStringList SplitNames(const char* list) {
    QStringList names = QString::fromLatin1(list).split(u',');
    for (QString& name : names) name = name.trimmed();
    return names;
}

int IndexOfName(const QStringList& names, const QString& name) {
    for (int i = 0; i < names.size(); ++i)
        if (SameText(names[i], name)) return i;
    throw EValue(Format(u"%s вместо одного из значений %s", name, names.join(u", "_s)));
}

qint64 CheckRange(const TValue& v, qint64 min, qint64 max) {
    const qint64 n = v.Int();
    if (n < min || n > max) throw EValue(Format(u"%d лежит вне пределов %d..%d", n, min, max));
    return n;
}

TValue NamedNumberValue(qint32 number, std::span<const TNumberName> names) {
    for (const TNumberName& n : names)
        if (n.Number == number) return TIdent{QString::fromLatin1(n.Name)};
    return number;
}

qint32 TakeNamedNumber(const TValue& v, std::span<const TNumberName> names) {
    const auto* word = v.If<TIdent>();
    if (!word) return qint32(v.Int());
    for (const TNumberName& n : names)
        if (Compare(n.Name, word->Name) == 0) return n.Number;
    throw EValue(Format(u"Неизвестное имя %s", word->Name));
}
