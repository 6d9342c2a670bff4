#include "frames/kernel/binding.h"

#include "base/log.h"
#include "frames/kernel/control.h"
#include "frames/kernel/names.h"
#include "frames/kernel/tree_walk.h"

namespace {

void StepAll(TComponent& root, QStringView fault, void (TComponent::*step)()) {
    const TTreeWalk walk(root);
    for (TComponent* const& c : walk) try {
            if (c) (c->*step)();
        } catch (const std::exception& e) {
            LogElementFault(fault, c, e);
        }
}

TLink LockLink(TControl& control, QString path, bool on, bool TControl::*state, void (TControl::*set)(bool)) {
    TLink link(std::move(path), [&control, on, set](const TFieldValue& v) {
        (control.*set)((v.Number() != 0) == on || control.IsDesigning());
    });
    link.Restore = [&control, set, own = control.*state] { (control.*set)(own); };
    return link.Lock();
}

}  // namespace

TLink EnabledWhile(TControl& control, QString path, bool on) {
    return LockLink(control, std::move(path), on, &TControl::Enabled, &TControl::SetEnabled);
}

TLink VisibleWhile(TControl& control, QString path, bool on) {
    return LockLink(control, std::move(path), on, &TControl::Visible, &TControl::SetVisible);
}

bool TBinding::Bind(const TComponent& owner, std::vector<TLink> links) {
    Forget();
    if (!IsConnected()) return false;
    const TDataSource& source = *DataSource();
    std::vector<TSub> found;
    bool any = false;
    for (TLink& link : links) {
        const int tag = link.Path.isEmpty() ? -1 : source.Find(link.Path);
        if (tag < 0 && link.IsNeeded) {
            LogMissingName(owner, link.Path);
            return false;
        }
        any |= tag >= 0;
        found.push_back({tag, tag < 0 ? 0 : source.Version(tag), std::move(link)});
    }
    if (!any) {
        for (const TSub& s : found) LogMissingName(owner, s.Link.Path);
        return false;
    }
    subs = std::move(found);
    isBound = true;
    // The designer shows what there is: it never refreshes, and a frame is checked there whatever the plant says.
    isWaiting = !owner.IsDesigning() && LacksValues();
    if (isWaiting) return false;
    for (TSub& s : subs)
        if (s.IsShown() && source.Version(s.Tag) != 0) TakeValue(s);
    return true;
}

void TBinding::TakeValue(TSub& s) {
    const TFieldValue value = DataSource()->Value(s.Tag);
    const bool isNone = LacksValue(value) && !s.Link.MayLack;
    lackingNumbers += isNone - std::exchange(s.LacksNumber, isNone);
    s.Link.Take(value);
}

bool TBinding::LacksValues() const {
    bool showsAny = false, hasAny = false;
    for (const TSub& s : subs) {
        if (!s.IsShown()) continue;
        const bool hasCome = DataSource()->Version(s.Tag) != 0;
        if (!hasCome && !s.Link.MayLack) return true;
        showsAny = true;
        hasAny |= hasCome;
    }
    return showsAny && !hasAny;
}

void TBinding::Forget() {
    isBound = isWaiting = false;
    lackingNumbers = 0;
    for (const TSub& s : std::exchange(subs, {}))
        if (s.Link.Restore) s.Link.Restore();
}

bool TBinding::Refresh(bool stopsAtMissing) {
    if (!isBound || !IsConnected()) return false;
    const TDataSource& source = *DataSource();
    if (isWaiting) return !LacksValues();
    bool changed = false;
    for (const TSub& s : subs) {
        if (s.Tag < 0) {
            if (stopsAtMissing) break;
        } else if (s.Link.Kind == lkFollow && source.Version(s.Tag) != s.Seen) {
            changed = true;
            break;
        }
    }
    if (!changed) return false;
    for (TSub& s : subs) {
        const quint32 version = s.Tag < 0 ? s.Seen : source.Version(s.Tag);
        if (version == s.Seen) continue;
        s.Seen = version;  // before the value: one that comes meanwhile is read again
        if (version == 0)
            isWaiting |= s.IsShown();  // it is not believed any more
        else if (s.Link.Take)
            TakeValue(s);
    }
    return true;
}

void TBinding::TakeLocks() const {
    if (!isBound || !IsConnected()) return;
    const TDataSource& source = *DataSource();
    for (const TSub& s : subs)
        if (const quint32 version = s.Link.IsLock && s.Tag >= 0 ? source.Version(s.Tag) : 0;
            version && version != s.Seen)
            s.Link.Take(source.Value(s.Tag));
}

void LogElementFault(QStringView what, const TComponent* element, const std::exception& e) {
    if (dynamic_cast<const EAbort*>(&e)) return;
    const QString text = Format(u"%s: %s: %s", what, element ? element->Name : QString(), QString::fromUtf8(e.what()));
    LogOnce(text, text, llError);
}

void BindOne(TComponent& c) {
    const TComponentPtr element(&c);
    try {
        c.BindAnew();
    } catch (const std::exception& e) {
        LogElementFault(u"Ошибка выполнения метода инициализации тэгов", element.Get(), e);
    }
    if (!element) return;
    std::vector<TComponentPtr> made;
    for (const auto& child : c.Children())
        if (!child->IsFollowing()) made.emplace_back(child.get());
    for (const TComponentPtr& child : made)
        if (child) BindAll(*child);
}

void BindAll(TComponent& root) {
    const TTreeWalk walk(root);
    for (TComponent* c : walk)
        if (c) BindOne(*c);
}

void UnbindAll(TComponent& root) {
    StepAll(root, u"Ошибка выполнения метода отключения тэгов", &TComponent::LeavePlant);
}

void RefreshAll(TComponent& root) {
    if (!root.IsDesigning()) StepAll(root, u"Ошибка обновления мнемосхемы", &TComponent::Refresh);
}
