#include "exchange/tag_session.h"

#include <map>

#include "base/format.h"
#include "engine/used_targets.h"

namespace {

struct TSystemTagRow {
    TFieldInfo Info;
    void* (*At)(TProjectState&);
};

template <auto Member>
TSystemTagRow SystemRow(const QString& name, const QString& caption, TDataType type) {
    return {{name, caption, 0, type, StorageOf<typename TMemberOf<decltype(Member)>::Value>()},
            [](TProjectState& state) -> void* { return &(state.*Member); }};
}

const TSystemTagRow& SystemTag(int i) {
    static const TSystemTagRow tags[SystemTagCount] = {
        SystemRow<&TProjectState::SavePrj>(u"SavePrj"_s, u"Флаг сохранения проекта"_s, dtCommand),
        SystemRow<&TProjectState::SimPrj>(u"SimPrj"_s, u"Имитация разрешена"_s, dtStatusSU),
        SystemRow<&TProjectState::SecurityLevel>(u"SecureMode"_s, u"Режим безопасности"_s, dtValueDirective),
        SystemRow<&TProjectState::HangMainLoop>(u"HangMainLoop"_s, u"Зависание основного цыкла"_s, dtStatusSU),
        SystemRow<&TProjectState::MasterDbName>(u"MasterDbName"_s, u"Имя базы данных основного сервера"_s, dtCommandSU),
        SystemRow<&TProjectState::SlaveDbName>(u"SlaveDbName"_s, u"Имя базы данных резервного сервера"_s, dtCommandSU),
    };
    return tags[i];
}

}  // namespace

QString UnsavedText(quint8 why) {
    const auto because = [](const QString& reason) { return u"Изменения приняты, но проект не сохранён: "_s + reason; };
    switch (why) {
        case unFileChanged:
            return because(u"на диске сервера уже другой файл проекта, вероятно новая сборка. Он остался как есть."_s);
        case unFromText: return because(u"сервер запущен из текста. После перезапуска действует то, что в нём."_s);
        case unServedTwice: return because(u"его ведёт ещё один сервер."_s);
        default: return u"Изменения приняты, но сервер не подтвердил, что проект сохранён на диске."_s;
    }
}

bool TTagInfo::SameShape(const TTagInfo& o) const {
    return FB == o.FB && Field == o.Field && Kind == o.Kind && DataType == o.DataType && Flags == o.Flags &&
           Part == o.Part;
}

// ── Numbering ───────────────────────────────────────────────────────────────────────────────────────────────────────

TTagSession::TTagSession(std::shared_ptr<TProject> prj, std::optional<TDateTime> time) : project(std::move(prj)) {
    Number();
    values = std::make_unique<TValue[]>(infos.size());
    for (int tag = 0; tag < Count(); ++tag) {
        if (Info(tag).Kind == fdtStr) {
            values[size_t(tag)].Raw = quint32(texts.size());
            texts.emplace_back();
        }
        if (time) Store(tag, *time, newest);
    }
}

void TTagSession::Number() {
    const TProjectScope bound(project.get());
    tagsOfFB.resize(size_t(project->MaxGlobalId()) + 1);
    AddSystemTags();
    const auto numbered = [this](TFB& fb, auto add) {
        const int first = Count();
        add(fb);
        tagsOfFB[fb.GlobalId()] = {first, Count() - first};
    };
    // Of controllers and aggregates the fields come first, of their members the status words.
    project->ForEachFB([&](TFB& fb) {
        numbered(fb, [&](TFB& fb) {
            if (fb.Index == 0 || fb.AgrNo == TFBAddr::Controller) {
                AddFields(fb);
                AddStatusWords(fb);
            } else {
                if (fb.Kind != fkModule) AddStatusWords(fb);
                AddFields(fb);
            }
        });
    });
}

void TTagSession::AddSystemTags() {
    tagsOfFB[0] = {0, SystemTagCount};
    for (int i = 0; i < SystemTagCount; ++i) {
        const auto& [info, at] = SystemTag(i);
        infos.push_back({at(*project), 0, 0, info.Storage, info.DataType, 9, tfTransferred | tfPlain, quint8(i)});
    }
}

void TTagSession::AddFields(TFB& fb) {
    for (const TExtField& x : fb.ExtFields()) grafts << QString::number(x.VectorId) + u' ' + x.Info.Name;
    for (int n = 1; n <= fb.FieldCount(); ++n) {
        const bool archived = fb.FieldArchiveFlag(n), transferred = fb.FieldTransferFlag(n);
        if (!archived && !transferred) continue;
        const TTarget field = fb.Field(n);
        if (field.Storage == fdtUnknown || field.Storage == fdtFB || !field.Value) continue;
        const TDataType type = field.Info ? field.Info->DataType : dtNone;
        const int flags =
            (archived ? tfArchived : 0) | (transferred ? tfTransferred : 0) | (IsEditableAccess(type) ? 0 : tfPlain);
        infos.push_back({field.Value, fb.GlobalId(), quint8(n), field.Storage, type,
                         FieldAccessCategory(type, field.Storage), quint8(flags), 0});
    }
}

void TTagSession::AddStatusWords(TFB& fb) {
    if (fb.CommandList(cmdCaptions).isEmpty() && fb.CommandList(cmdTable).isEmpty()) return;
    for (int i = 0; i < 3; ++i)
        infos.push_back({fb.StatusWordAddr(i), fb.GlobalId(), 0, fdtWord, dtStatusSU,
                         FieldAccessCategory(dtStatusSU, fdtWord), tfTransferred | tfPlain, quint8(i)});
}

void TTagSession::Bind() {
    for (TTagInfo& info : infos)
        if (info.Field != 0) {
            TFB* fb = project->FBByGlobalId(info.FB);
            info.Address = fb && fb->FieldStorageKind(info.Field) == info.Kind ? fb->FieldAddr(info.Field) : nullptr;
        }
}

bool TTagSession::SameShape(const TTagSession& other) const {
    return std::equal(infos.begin(), infos.end(), other.infos.begin(), other.infos.end(),
                      [](const TTagInfo& a, const TTagInfo& b) { return a.SameShape(b); });
}

bool TTagSession::IsPresent() const {
    TTagSession present;
    present.project = project;
    present.infos.reserve(infos.size());
    present.Number();
    return SameShape(present) && SameGrafts(present);
}

void TTagSession::TakeTimes(const TTagSession& before) {
    for (int tag = 0; tag < Count(); ++tag) {
        const auto [first, count] = before.TagsOf(Info(tag).FB);
        for (int old = first; old < first + count; ++old)
            if (before.Info(old).SameShape(Info(tag)) && before.Value(old) == Value(tag))
                values[size_t(tag)].Time = before.Time(old);
    }
}

// ── Names ───────────────────────────────────────────────────────────────────────────────────────────────────────────

int TTagSession::Find(QStringView path) const {
    path = path.trimmed();
    const qsizetype dot = path.indexOf(u'.');
    if (dot < 0) return -1;
    if (SameText(path.left(dot), SystemBranch)) {
        for (int i = 0; i < SystemTagCount; ++i)
            if (SameText(path.mid(dot + 1), SystemTag(i).Info.Name)) return i;
        return -1;
    }
    const TProjectDataLock locked(*project);
    // A block that holds no others takes the whole rest as the name of its value, points included.
    TFB* fb = project->ControllerByName(path.left(dot));
    for (path = path.mid(dot + 1); fb;) {
        const qsizetype next = path.indexOf(u'.');
        TFB* below = nullptr;
        if (next >= 0 && fb->ChildCount() > 0) {
            if (fb->AgrNo == TFBAddr::Controller)
                below = static_cast<TDevice*>(fb)->AgrByName(path.left(next));
            else if (fb->Index == 0)
                below = static_cast<TAgr*>(fb)->MemberByName(path.left(next));
        }
        if (!below) break;
        fb = below;
        path = path.mid(next + 1);
    }
    if (!fb) return -1;
    const auto [first, count] = TagsOf(*fb);
    for (int tag = first; tag < first + count; ++tag)
        if (SameText(path, Name(tag))) return tag;
    return -1;
}

std::pair<int, int> TTagSession::TagsOf(const TFB& fb) const {
    return TagsOf(fb.GlobalId());
}

std::pair<int, int> TTagSession::TagsOf(quint16 id) const {
    return id < tagsOfFB.size() ? tagsOfFB[id] : std::pair(0, 0);
}

int TTagSession::TagOf(const TFB& fb, int field) const {
    const auto [first, count] = TagsOf(fb);
    for (int tag = first; tag < first + count; ++tag)
        if (Info(tag).Field == field) return tag;
    return -1;
}

QString TTagSession::Text(int tag, QString TFieldInfo::*part, QString (TFB::*ofField)(int) const) const {
    const TTagInfo& info = Info(tag);
    if (info.FB == 0) return SystemTag(info.Part).Info.*part;
    if (info.Field == 0) return TFB::StatusWordInfo(info.Part).*part;
    const TProjectDataLock locked(*project);
    const TFB* fb = project->FBByGlobalId(info.FB);
    return fb ? (fb->*ofField)(info.Field) : QString();
}

QString TTagSession::FullName(int tag) const {
    const TTagInfo& info = Info(tag);
    const TProjectDataLock locked(*project);
    const QString owner =
        info.FB == 0 ? SystemBranch.toString() : project->GetFullFBName(project->FBByGlobalId(info.FB));
    return owner + u'.' + Name(tag);
}

// ── Values ──────────────────────────────────────────────────────────────────────────────────────────────────────────

TFieldValue TTagSession::Value(int tag) const {
    if (!HasCome(tag)) return {};
    const TStorage kind = Info(tag).Kind;
    const quint32 raw = values[size_t(tag)].Raw.load(std::memory_order_relaxed);
    if (kind != fdtStr) return {kind, raw};
    const std::scoped_lock lock(textLock);
    return TFieldValue::Of(texts[raw]);
}

void TTagSession::Store(int tag, TDateTime time, quint32 version) {
    const TTagInfo& info = infos[size_t(tag)];
    TValue& value = values[size_t(tag)];
    if (info.Kind != fdtStr) return value.Set(ReadRaw(info.Kind, info.Address), time, version);
    const std::scoped_lock lock(textLock);
    texts[value.Raw] = *static_cast<const QString*>(info.Address);
    value.Set(value.Raw, time, version);
}

const std::vector<int>& TTagSession::StoreChanges(TDateTime time) {
    const quint32 next = newest + 1;
    changes.clear();
    for (int tag = 0; tag < Count(); ++tag) {
        const TTagInfo& info = Info(tag);
        if (!info.Address) continue;
        TValue& value = values[size_t(tag)];
        const quint32 before = value.Raw.load(std::memory_order_relaxed);
        if (info.Kind == fdtStr) {
            if (*static_cast<const QString*>(info.Address) == texts[before]) continue;
            Store(tag, time, next);
        } else {
            const quint32 raw = ReadRaw(info.Kind, info.Address);
            if (raw == before) continue;
            value.Set(raw, time, next);
        }
        changes.push_back(tag);
    }
    for (const int tag : std::exchange(touched, {}))
        if (Version(tag) != next && Info(tag).Address) {
            Store(tag, time, next);
            changes.push_back(tag);
        }
    if (!changes.empty()) newest = next;
    return changes;
}

void TTagSession::Touch(const TFB& fb, int field) {
    if (const int tag = TagOf(fb, field); tag >= 0) touched.push_back(tag);
}

void TTagSession::Collect(TFieldsDataBuff& package, quint32 after) const {
    for (int tag = 0; tag < Count(); ++tag) {
        const TValue& value = values[size_t(tag)];
        if (qint32(value.Version.load(std::memory_order_relaxed) - after) <= 0) continue;
        const quint32 raw = value.Raw.load(std::memory_order_relaxed);
        package.Add({Addr(tag), Time(tag), Info(tag).Kind == fdtStr ? package.AddLine(texts[raw]) : raw});
    }
}

inline bool TTagSession::Fits(const TFieldItem& item) const {
    if (quint32(item.Addr.Tag) >= quint32(Count())) return false;
    const TTagInfo& info = Info(item.Addr.Tag);
    return info.FB == item.Addr.FB && info.Field == item.Addr.Field;
}

QString TTagSession::WhyForeign(const TFieldItem& item) const {
    if (quint32(item.Addr.Tag) >= quint32(Count()))
        return Format(u"Тег с индексом %d отсутствует в кэше", item.Addr.Tag);
    return Format(u"Тег %d обозначает другое поле", item.Addr.Tag);
}

// Only their numbers tell the status words of a block apart. One that fits by chance would stand for its neighbour, so
// none of this block is believed any more. The values of the system are in the same case.
void TTagSession::LeaveOut(const TFieldItem& foreign) {
    fitsServer = false;
    if (foreign.Addr.Field != 0) return;
    const auto [first, count] = TagsOf(foreign.Addr.FB);
    for (int tag = first; tag < first + count; ++tag)
        if (Info(tag).Field == 0) {
            infos[size_t(tag)].Address = nullptr;
            values[size_t(tag)].Version = 0;
        }
}

void TTagSession::ExpectAll() {
    for (int tag = 0; tag < Count(); ++tag)
        if (Info(tag).Field != 0 && Info(tag).Flags & tfTransferred && Info(tag).Address && !HasCome(tag))
            fitsServer = false;
}

void TTagSession::Apply(const TFieldsDataBuff& package, std::vector<int>* alarms) {
    const TProjectDataLock locked(*project);
    // A block may fail at a value that the server got from elsewhere. All others are still to be seen.
    QString refused;
    const auto set = [&](const TTagInfo& info, const TFieldValue& value) {
        try {
            project->FBByGlobalId(info.FB)->SetFieldValue(info.Field, value);
        } catch (const EError& e) {
            if (refused.isEmpty()) refused = e.Message;
        }
    };
    const auto take = [&](const TFieldItem& item, const TTagInfo& info) {
        TValue& value = values[size_t(item.Addr.Tag)];
        const quint32 before = value.Raw.load(std::memory_order_relaxed),
                      version = value.Version.load(std::memory_order_relaxed);
        bool changed = version == 0;
        if (info.Kind == fdtStr) {
            const QString text = package.Line(item.Value);
            if (info.Flags & tfPlain)
                *static_cast<QString*>(info.Address) = text;
            else
                set(info, TFieldValue::Of(text));
            const std::scoped_lock texting(textLock);
            if ((changed |= texts[before] != text)) texts[before] = text;
        } else {
            if (info.Flags & tfPlain) [[likely]]
                WriteRaw(info.Kind, info.Address, item.Value);
            else
                set(info, {info.Kind, item.Value & RawMask(info.Kind)});
            // A value that has become no number is a change like any other: the last good one would be a lie.
            const quint32 raw = item.Value & RawMask(info.Kind);
            if ((changed |= raw != before)) value.Raw.store(raw, std::memory_order_relaxed);
        }
        value.Time.store(item.Time, std::memory_order_relaxed);
        if (changed) value.Version.store(version + 1, std::memory_order_release);
        if (alarms && info.IsAlarm()) alarms->push_back(item.Addr.Tag);
    };
    // References may move the fields that the same package names, so they come last, and also when an item does not
    // fit.
    std::vector<TFieldItem> references;
    try {
        for (int i = 0; i < package.Count(); ++i) {
            const TFieldItem item = package.Item(i);
            if (Fits(item)) [[likely]] {
                const TTagInfo& info = Info(item.Addr.Tag);
                if (!info.Address) continue;
                if (info.Kind != fdtStr || package.HasLine(item.Value)) [[likely]] {
                    take(item, info);
                } else {
                    if (FitsServer()) refused = Format(u"Строка %u отсутствует в пакете", item.Value);
                    fitsServer = false;
                }
            } else if (item.Addr.Tag == TTagAddr::RawReference) {
                references.push_back(item);
            } else {
                if (FitsServer()) refused = WhyForeign(item);
                LeaveOut(item);
            }
        }
    } catch (const EError& e) {
        refused = e.Message;
    }
    if (!references.empty()) {
        if (const QString why = SetReferences(*project, references); refused.isEmpty()) refused = why;
        Bind();
    }
    if (!refused.isEmpty()) throw EError(refused);
}

QStringList TTagSession::Execute(const TFieldsDataBuff& package, std::vector<TFieldItem>& references) {
    const TProjectScope bound(project.get());
    std::vector<std::pair<int, int>> writes;  // the tag and its item
    for (int i = 0; i < package.Count(); ++i)
        if (const TFieldItem item = package.Item(i); item.Addr.Tag == TTagAddr::RawReference)
            references.push_back(item);
        else if (!Fits(item) || !Info(item.Addr.Tag).Address)
            throw EAssert(WhyForeign(item));
        else if (Info(item.Addr.Tag).Writable())
            writes.emplace_back(item.Addr.Tag, i);

    QStringList refused;
    for (const auto& [tag, i] : writes) {
        const TTagInfo& info = Info(tag);
        try {
            const TFieldValue value = package.Value(i, info.Kind);  // many may name one long line: each in its turn
            if (const QString why = value.WhyUnwritable(); !why.isEmpty()) throw EError(why);
            if (TFB* fb = project->FBByGlobalId(info.FB)) {
                // A command earlier in the package may have run a program that changed the block's fields.
                if (fb->FieldStorageKind(info.Field) != info.Kind) throw EError(u"поля больше нет"_s);
                if (!fb->SetFieldValue(info.Field, value)) throw EError(u"ФБ не принял значение"_s);
            } else {
                value.Write(info.Address);
            }
        } catch (const EError& e) {
            refused << FullName(tag) + u": "_s + e.Message;
        }
    }
    return refused;
}

// All are stored before any is bound: an extender drops an element without an input, and the later ones move up.
QString SetReferences(TProject& project, const std::vector<TFieldItem>& items) {
    std::map<int, std::vector<TFBAddr>> before;  // by GlobalId
    std::vector<std::pair<const TFB*, TFBAddr>> outputs;
    project.BeginUpdate();
    for (const TFieldItem& item : items) {
        TFB* fb = project.FBByGlobalId(item.Addr.FB);
        if (!fb || item.Addr.Field < 1 || item.Addr.Field > fb->RefCount()) continue;
        before.try_emplace(item.Addr.FB, fb->Refs);
        if (const TRefInfo* info = fb->RefInfo(item.Addr.Field); info && info->Kind == rkBoolOut)
            outputs.emplace_back(fb, fb->RefAt(item.Addr.Field));
        fb->Refs[item.Addr.Field - 1u] = TFBAddr::FromRaw(item.Value);
        Guarded(u"TProject.RefChanged", nullptr, [&] { project.RefChanged(*fb, item.Addr.Field); });
    }
    QString refused;
    for (const auto& [id, refs] : before) {
        TFB& fb = *project.FBByGlobalId(id);
        try {
            fb.InitRefs();
        } catch (const EError& e) {
            if (fb.Refs.size() == refs.size()) fb.Refs = refs;
            refused = e.Message;
        }
    }
    project.EndUpdate();
    if (outputs.empty() || !project.NodeRunsPlant()) return refused;
    const QSet<const void*> used = UsedTargets(project);
    for (const auto& [fb, address] : outputs) {
        const TTarget target = fb->Device()->Resolve(address);
        auto* output = static_cast<TBool*>(target.Storage == fdtBool ? target.Value : nullptr);
        if (output && !used.contains(output) && !used.contains(target.FB)) *output = false;
    }
    return refused;
}
