#include "frames/kernel/binding.h"

#include <algorithm>
#include <set>

#include "base/log.h"
#include "frames/kernel/names.h"

static TDataSource* current = nullptr;

TDataSource* DataSource() {
    return current;
}
TDataSource* SetDataSource(TDataSource* source) {
    return std::exchange(current, source);
}

static std::vector<TTagNotify*> listeners;

TTagNotify::TTagNotify(std::function<void(bool)> tell) : tell(std::move(tell)) {
    listeners.push_back(this);
}
TTagNotify::~TTagNotify() {
    std::erase(listeners, this);
}

void NotifyTags(bool connected) {
    for (TTagNotify* l : std::vector(listeners))  // one who is told may close others
        if (std::find(listeners.begin(), listeners.end(), l) != listeners.end()) l->tell(connected);
}

template <class F>
static void Write(QStringView path, F&& value, bool send) {
    if (!IsConnected()) return;
    const int tag = current->Find(path);
    if (tag >= 0) current->Write(tag, value(current->Kind(tag)), send);
}

void WriteTag(QStringView path, double number, bool send) {
    Write(
        path, [&](TStorage kind) { return TFieldValue::Of(kind, number); }, send);
}
void WriteTag(QStringView path, const QString& text, bool send) {
    Write(
        path, [&](TStorage) { return TFieldValue::Of(text); }, send);
}

TFieldValue ReadTag(QStringView path) {
    const int tag = IsConnected() ? current->Find(path) : -1;
    return tag < 0 ? TFieldValue() : current->Value(tag);
}

bool TBinding::Bind(std::vector<TLink> links) {
    subs.clear();
    if (!IsConnected()) return false;
    bool any = false;
    for (TLink& link : links) {
        const int tag = link.Path.isEmpty() ? -1 : current->Find(link.Path);
        if (tag < 0 && link.IsNeeded) {
            subs.clear();
            return false;
        }
        any |= tag >= 0;
        subs.push_back({tag, tag < 0 ? 0 : current->Version(tag), std::move(link)});
    }
    if (!any) subs.clear();
    for (const TSub& s : subs)
        if (s.Tag >= 0 && s.Link.Take) s.Link.Take(current->Value(s.Tag));
    return any;
}

bool TBinding::Refresh(bool stopsAtMissing) {
    if (subs.empty() || !IsConnected()) return false;
    bool changed = false;
    for (const TSub& s : subs) {
        if (s.Tag < 0) {
            if (stopsAtMissing) break;
        } else if (s.Link.Kind == lkFollow && current->Version(s.Tag) != s.Seen) {
            changed = true;
            break;
        }
    }
    if (!changed) return false;
    for (TSub& s : subs) {
        const quint32 version = s.Tag < 0 ? s.Seen : current->Version(s.Tag);
        if (version == s.Seen) continue;
        s.Seen = version;  // before the value: one that comes meanwhile is read again
        if (s.Link.Take) s.Link.Take(current->Value(s.Tag));
    }
    return true;
}

template <class F>
static void ForEachFromBelow(TComponent& c, F&& f) {
    for (const auto& child : c.Children()) ForEachFromBelow(*child, f);
    f(c);
}

// What fails at every refresh is told once a connection.
static std::set<QString> told;

static void Guarded(TComponent& root, const char16_t* what, void (*step)(TComponent&)) {
    ForEachFromBelow(root, [&](TComponent& c) {
        try {
            step(c);
        } catch (const EError& e) {
            const QString text = QStringLiteral("%1: %2: %3").arg(QStringView(what), c.Name, e.Message);
            if (told.insert(text).second) LogMessage(text, llError);
        }
    });
}

void BindAll(TComponent& root) {
    told.clear();
    Guarded(root, u"Ошибка выполнения метода инициализации тэгов", [](TComponent& c) {
        ResolveNames(c);
        c.Bind();
    });
}
void UnbindAll(TComponent& root) {
    Guarded(root, u"Ошибка выполнения метода отключения тэгов", [](TComponent& c) { c.Unbind(); });
}
void RefreshAll(TComponent& root) {
    Guarded(root, u"Ошибка обновления мнемосхемы", [](TComponent& c) { c.Refresh(); });
}
