#include "engine/field_vector.h"

#include "base/format.h"
#include "base/scoped.h"
#include "engine/image.h"
#include "engine/level.h"
#include "engine/naming.h"
#include "engine/project.h"

TFBVect* FieldVectorOf(const TProject& project, int id) {
    return dynamic_cast<TFBVect*>(project.FBByGlobalId(id));
}

void TFBVect::Done() {
    SetNRefs(0);
    TFB::Done();
}

// ── Elements ────────────────────────────────────────────────────────────────────────────────────────────────────────

void TFBVect::SetChildCount(int n) {
    Assert(n % FieldsPerElement() == 0, u"Неверное число полей расширителя "_s + Name());
    SetNRefs(n / FieldsPerElement());
}

void TFBVect::SetNRefs(int n) {
    CheckOwnFieldCount(n * FieldsPerElement());
    while (RefCount() > n) DeleteElementAt(RefCount());
    Refs.resize(size_t(n));
    while (int(Elements.size()) < n) Elements.push_back(MakeElement());
    SetOwnFieldCount(n * FieldsPerElement());
}

void TFBVect::DeleteElementAt(int e) {
    Ungraft(e);
    const int first = FirstFieldOfElement(e), count = FieldsPerElement();
    if (InProject() && Project()->ExtensionCount != 0)
        for (int n = first + count - 1; n >= first; --n) Project()->RenumberFieldRefs(*this, n, 0, false, false);
    Elements.erase(Elements.begin() + (e - 1));
    Refs.erase(Refs.begin() + (e - 1));
    // The own fields' states go with their element too.
    if (int(States.size()) == FieldCount())
        std::rotate(States.begin() + (first - 1), States.begin() + (first - 1 + count), States.begin() + OwnFieldCount);
    SetOwnFieldCount(OwnFieldCount - count);
    if (InProject()) Project()->BindingsWentStale();  // blocks that were bound earlier may point into the element
}

void TFBVect::AddElement(TFB& host, int field) {
    Assert(&host != this, u"Расширение самого себя запрещено"_s);
    const int count = FieldsPerElement();
    if (FieldCount() + count > FieldLimit() || host.FieldCount() + count > host.FieldLimit())
        throw EError(
            Format(u"Расширитель %s заполнен, добавлять в него больше нельзя", Project()->GetFullFBName(this)));
    if (host.Device() != Device()) throw EError(u"Нельзя добавлять поля в расширитель из другого контроллера"_s);
    SetNRefs(RefCount() + 1);
    Refs.back() = {host.AgrNo, host.Index, field};
    InitRefs();
    Project()->MarkRefChanged(*this, RefCount());
}

void TFBVect::RemoveElement(quint32 key) {
    DeleteElementAt(ElementOfField(FieldOfKey(key)));
    Project()->RefChanged(*this, 0);
}

void TFBVect::RemoveHostElements(const TFB& host) {
    for (int e = RefCount(); e >= 1; --e)
        if (Elements[size_t(e - 1)]->Host == &host) DeleteElementAt(e);
}

int TFBVect::FieldOfKey(quint32 key) const {
    const auto it = std::ranges::find_if(Elements, [key](const auto& e) { return e->Host && e->Key == key; });
    Assert(it != Elements.end(), u"Нет такого элемента в расширителе "_s + Name());
    return FirstFieldOfElement(int(it - Elements.begin()) + 1);
}

const TRefInfo* TFBVect::RefInfo(int n) const {
    static thread_local TRefInfo info;
    if (n < 0 || n > RefCount()) return nullptr;
    const bool upperOnly = n > 0 && Device() && FBRefOnlyOnUpperLevel(*Device(), RefAt(n));
    info = {VectorInfo().InputKind,
            QString::number(n),
            VectorInfo().InputCaption,
            0,
            0,
            upperOnly ? acRequiredSU : acRequired};
    return &info;
}

// ── The hosts ───────────────────────────────────────────────────────────────────────────────────────────────────────

TFB* TFBVect::HostOf(int e) const {
    TFB* host = Device()->FBByAddr(RefAt(e));
    return host != this ? host : nullptr;
}

void TFBVect::InitRefs() {
    if (!Project() || !Project()->Loading) storedNames = false;
    if (InProject()) {
        // An element that leaves its host takes its fields along, and another element may have stood on one of them.
        for (bool again = true; std::exchange(again, false);)
            for (int e = RefCount(); e >= 1; --e) {
                const TFB *host = HostOf(e), *before = Elements[size_t(e - 1)]->Host;
                again |= !host || (before && before != host);
                if (before != host) Ungraft(e);
                if (!host) DeleteElementAt(e);
            }
        for (int e = 1; e <= RefCount(); ++e)
            if (!Elements[size_t(e - 1)]->Host) Graft(e, *HostOf(e));
        for (int e = 1; e <= RefCount(); ++e) NameOnHost(e);
    }
    if (!storedNames) infos.clear();
    for (int e = 1; e <= RefCount(); ++e) Elements[size_t(e - 1)]->Bind(RefTarget(e));
}

void TFBVect::Graft(int e, TFB& host) {
    Assert(host.Device() == Device(), u"Нельзя добавлять поля в расширитель из другого контроллера"_s);
    const std::vector<TElementRow>& rows = VectorInfo().Fields;
    Assert(host.FieldCount() + int(rows.size()) <= host.FieldLimit(), u"Слишком много полей в "_s + DescribeFB(&host));
    TVectorElement& elem = *Elements[size_t(e - 1)];
    elem.Host = &host;
    elem.Key = quint32(++Project()->ExtensionCount);
    const bool upperOnly = FBOnlyOnUpperLevel(&host);
    for (size_t j = 0; j < rows.size(); ++j) {
        TExtField field{rows[j], GlobalId(), elem.Key, rows[j].At(elem), quint8(RefAt(e).Field)};
        field.Info.Number = quint8(host.FieldCount() + 1);
        if (upperOnly && field.Info.DataType == dtStatus) field.Info.DataType = dtStatusSU;
        host.ext.push_back(std::move(field));
        host.States.emplace_back();
        host.InitFieldState(host.FieldCount());
        if (j >= elem.States.size()) continue;

        TFieldState& state = host.States.back();
        const TFieldState& kept = elem.States[j];
        state.StateFlags = quint8((kept.Archive != state.Archive) | (kept.Transfer != state.Transfer) << 1 |
                                  (kept.Level != state.Level) << 2);
        state.Archive = kept.Archive, state.Transfer = kept.Transfer, state.Level = kept.Level;
    }
    elem.States.clear();
}

// Number of the element's first field on its host.
int TFBVect::FieldOnHost(int e) const {
    const TVectorElement& elem = *Elements[size_t(e - 1)];
    const auto it = std::ranges::find(elem.Host->ext, elem.Key, &TExtField::VectorKey);
    Assert(it != elem.Host->ext.end(), u"Нет полей расширителя в "_s + DescribeFB(elem.Host));
    return it->Info.Number;
}

void TFBVect::KeepHostStates(int e) {
    TVectorElement& elem = *Elements[size_t(e - 1)];
    const auto first = elem.Host->States.begin() + (FieldOnHost(e) - 1);
    elem.States.assign(first, first + FieldsPerElement());
}

void TFBVect::ForgetHosts() {
    for (int e = 1; e <= RefCount(); ++e) {
        if (Elements[size_t(e - 1)]->Host) KeepHostStates(e);
        Elements[size_t(e - 1)]->Host = nullptr;
    }
}

void TFBVect::Ungraft(int e) {
    TVectorElement& elem = *Elements[size_t(e - 1)];
    if (!elem.Host) return;
    if (!Project() || Project()->ExtensionCount == 0) {  // the whole project goes
        elem.Host = nullptr;
        return;
    }
    TFB& host = *elem.Host;
    const int first = FieldOnHost(e), count = FieldsPerElement();
    KeepHostStates(e);
    // Who refers to these fields goes on doing so, wherever the element is grafted next. To the fields on another
    // vector nobody refers: elements stand there only while a project is being loaded.
    if (!dynamic_cast<TFBVect*>(&host)) Project()->MoveFieldRefs(host, first, count, *this, FirstFieldOfElement(e));
    const auto record = host.ext.begin() + (first - 1 - host.OwnFieldCount);
    host.ext.erase(record, record + count);
    host.States.erase(host.States.begin() + (first - 1), host.States.begin() + (first - 1 + count));
    for (size_t k = 0; k < host.ext.size(); ++k) host.ext[k].Info.Number = quint8(host.OwnFieldCount + int(k) + 1);
    elem.Host = nullptr;
}

bool TFBVect::VectorToHostAddr(TFBAddr& a) const {
    const int e = ElementOfField(int(a.Field));
    Assert(e <= RefCount(), u"Нет такого поля в расширителе "_s + Name());
    const TFB* host = Elements[size_t(e - 1)]->Host;
    if (!host || dynamic_cast<const TFBVect*>(host)) return false;
    a = host->AddrAs(a, FieldOnHost(e) + int(a.Field) - FirstFieldOfElement(e));
    return true;
}

// ── Names ───────────────────────────────────────────────────────────────────────────────────────────────────────────

namespace {

QString SuffixText(int suffix) {
    return suffix ? u'_' + QString::number(suffix) : QString();
}

}  // namespace

// Vectors of one type on one field are told apart by a number, in the order in which they were grafted.
int TFBVect::SuffixOf(int e) const {
    const TVectorElement& elem = *Elements[size_t(e - 1)];
    int suffix = 0;
    quint32 before = 0;
    if (elem.Host)
        for (const TExtField& x : elem.Host->ext) {
            if (x.VectorKey == elem.Key) break;
            if (x.VectorKey == std::exchange(before, x.VectorKey) || x.Source != RefAt(e).Field) continue;
            const TFB* vector = Project()->FBByGlobalId(x.VectorId);
            suffix += vector && vector->Key() == Key();
        }
    return suffix;
}

void TFBVect::NameOnHost(int e) {
    TFB& host = *Elements[size_t(e - 1)]->Host;
    const QString source = host.FieldName(int(RefAt(e).Field)) + SuffixText(SuffixOf(e));
    auto x = host.ext.begin() + (FieldOnHost(e) - 1 - host.OwnFieldCount);
    for (const TElementRow& row : VectorInfo().Fields) {
        x->VectorId = GlobalId();
        x->Source = quint8(RefAt(e).Field);
        x->Info.Name = row.Name + source;
        x->Info.Caption = row.Caption + source;
        ++x;
    }
}

const TFieldInfo* TFBVect::OwnFieldInfo(int n) const {
    const bool whole = int(infos.size()) == OwnFieldCount;
    const quint32 now = Project() ? Project()->NameChanges : 0;
    if (!whole || (!storedNames && infosMade != now)) {
        infosMade = now;
        NameFields();
    }
    return &infos[size_t(n - 1)];
}

void TFBVect::NameFields() const {
    const std::vector<TElementRow>& rows = VectorInfo().Fields;
    infos.resize(size_t(OwnFieldCount));
    // The names of the inputs may lead back here: by then every field has at least the name of its kind.
    for (size_t i = 0; i < infos.size(); ++i) {
        infos[i] = rows[i % rows.size()];
        infos[i].Number = quint8(i + 1);
    }
    if (!Device()) return;
    for (int e = 1; e <= RefCount(); ++e) {
        const QString text = Device()->RefToText(RefAt(e)), name = MakeIdentifier(text) + SuffixText(SuffixOf(e));
        const bool upperOnly = FBRefOnlyOnUpperLevel(*Device(), RefAt(e));
        for (size_t j = 0; j < rows.size(); ++j) {
            TFieldInfo& info = infos[size_t(FirstFieldOfElement(e) - 1) + j];
            info.Name += name;
            info.Caption += text;
            if (upperOnly && info.DataType == dtStatus) info.DataType = dtStatusSU;
        }
    }
}

void* TFBVect::OwnFieldAddr(int n) {
    const std::vector<TElementRow>& rows = VectorInfo().Fields;
    return rows[size_t(n - 1) % rows.size()].At(*Elements[size_t(ElementOfField(n) - 1)]);
}

QString TFBVect::ValueName(int n, const TFieldValue& value) const {
    if (n < 1 || n > OwnFieldCount) return TFB::ValueName(n, value);
    const int e = ElementOfField(n);
    return ElementText(e, n - FirstFieldOfElement(e) + 1, value);
}

QString TFBVect::ElementText(int e, int row, const TFieldValue& value) const {
    return TFB::ValueName(FirstFieldOfElement(e) + row - 1, value);
}

QString TFBVect::ElementValueName(int e, const TFieldValue& value) const {
    const TFB* host = Device() ? Device()->FBByAddr(RefAt(e)) : nullptr;
    if (!host || naming) return {};
    const TScoped busy(naming, true);
    return host == this ? TFB::ValueName(int(RefAt(e).Field), value) : host->ValueName(int(RefAt(e).Field), value);
}

// ── Stored form: the names, so that references in the file find the fields before they are grafted, and the states
// that the fields have on their hosts.

void TFBVect::BeforeSaveFields(TByteWriter& file, quint32 flags) {
    if (!(flags & sfNames)) return;
    TByteWriter block;
    for (int n = 1; n <= OwnFieldCount; ++n) block.LongStr(FieldName(n));
    for (int n = 1; n <= OwnFieldCount; ++n) {
        const int e = ElementOfField(n);
        const size_t j = size_t(n - FirstFieldOfElement(e));
        const TVectorElement& elem = *Elements[size_t(e - 1)];
        const TFieldState& state = elem.Host                ? elem.Host->States[size_t(FieldOnHost(e) - 1) + j]
                                   : elem.States.size() > j ? elem.States[j]
                                                            : States[size_t(n - 1)];
        WriteFieldState(block, state, flags);
    }
    WritePreBlock(file, block.Data());
}

void TFBVect::BeforeLoadFields(TByteReader& file, quint32 flags) {
    if (!(flags & sfNames)) return;
    TByteReader block = ReadPreBlock(file);
    NameFields();
    for (TFieldInfo& info : infos) info.Name = block.LongStr();
    storedNames = true;
    InitFieldStates();
    for (const auto& e : Elements) e->States.clear();
    if (block.AtEnd()) return;
    for (int n = 1; n <= OwnFieldCount; ++n) {
        TFieldState state = States[size_t(n - 1)];
        ReadFieldState(block, state, flags);
        Elements[size_t(ElementOfField(n) - 1)]->States.push_back(state);
    }
    Assert(block.AtEnd(), u"Неверный размер состояний полей у "_s + DescribeFB(this));
}
