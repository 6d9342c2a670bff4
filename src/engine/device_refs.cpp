// How a controller finds the block behind an address, writes an address as text and reads it back.
#include "base/format.h"
#include "base/log.h"
#include "engine/data_container.h"
#include "engine/device.h"
#include "engine/field_vector.h"
#include "engine/project.h"

TFB* TDevice::FBByAddr(TFBAddr a) const {
    if (a.Agr == TFBAddr::Controller) return const_cast<TDevice*>(this);
    if (a.Agr == TFBAddr::Global) return project ? project->FBByGlobalId(a.Index) : nullptr;
    TAgr* agr = Agr(a.Agr);
    return agr && a.Index != 0 ? agr->Member(a.Index) : agr;
}

TTarget TDevice::Resolve(TFBAddr a) {
    TFB* fb = FBByAddr(a);
    if (!fb || a.Field == 0) return {fb};
    struct TDepth {
        int& depth;
        ~TDepth() { --depth; }
    } guard{++refDepth};
    if (refDepth > 9) throw EError(Format(u"Рекурсивная ссылка на %s", RefToText(a)));
    return fb->Field(a.Field);
}

const TFieldInfo* TDevice::FieldInfoByRef(TFBAddr a) const {
    const TFB* fb = FBByAddr(a);
    return fb && a.Field ? fb->FldInfoByIndex(a.Field) : nullptr;
}

// ── Texts ───────────────────────────────────────────────────────────────────────────────────────────────────────────

QString TDevice::FBName(const TFB* fb) const {
    if (!fb) return u"<Nil>"_s;
    if (fb->Kind == fkController && fb->Device() == Device()) return fb->Name();  // also its working copy
    Assert(fb->AgrNo != TFBAddr::Controller, Format(u"Self.Name=%s FB.Name=%s", Name(), fb->Name()));
    if (fb->Kind == fkAggregate && fb->Index == 0) return fb->Name();
    if (fb->AgrNo == 0 || fb->AgrNo > MaxAggregates) return Format(u"FBRef=%d,%d", fb->AgrNo, fb->Index);
    const TAgr* agr = Agr(fb->AgrNo);
    return (agr ? agr->Name() : Format(u"<Agr №%d>", fb->AgrNo)) + u'.' + fb->Name();
}

QString TDevice::RefBytesToText(TFBAddr a) const {
    QString text;
    const TFB* fb = FBByAddr(a);
    if (a.Agr == TFBAddr::Global) {
        if (fb) text = project->GetFullFBName(fb);
    } else if (const TAgr* agr = Agr(a.Agr)) {
        text = agr->Name();
        if (a.Index != 0 && fb) text += u'.' + fb->Name();
    }
    if (const QString field = fb && a.Field ? fb->FieldName(a.Field) : QString(); !field.isEmpty())
        text += text.isEmpty() ? field : u'.' + field;
    return text;
}

bool TDevice::RefTextIs(TFBAddr a, QByteArrayView bytes) const {
    // The common case of a loading project, a field of a member, is compared piece by piece.
    const TAgr* agr = Agr(a.Agr);
    const TFB* fb = agr ? agr->Member(a.Index) : nullptr;
    const TFieldInfo* info = fb ? fb->FldInfoByIndex(a.Field) : nullptr;
    if (!info) return Equals1251(RefBytesToText(a), bytes);
    for (const QString* part : {&agr->Name(), &fb->Name(), &info->Name}) {
        const bool last = part == &info->Name;
        if (bytes.size() < part->size() || !Equals1251(*part, bytes.first(part->size()))) return false;
        bytes = bytes.sliced(part->size());
        if (last) break;
        if (bytes.isEmpty() || bytes.front() != '.') return false;
        bytes = bytes.sliced(1);
    }
    return bytes.isEmpty();
}

QString TDevice::RefToText(TFBAddr a) const {
    const QString text = RefBytesToText(a);
    if (!text.isEmpty()) return text;
    return a ? Format(u"<Error: %d.%d.%d>", a.Agr, a.Index, a.Field) : u"<Nil>"_s;
}

QString TDevice::RefToRelativeText(TFBAddr a, const TFB* seenFrom) const {
    if (!a) return u"<Nil>"_s;
    const TFB* fb = FBByAddr(a);
    if (!fb) return Format(u"<Error: %d.%d.%d>", a.Agr, a.Index, a.Field);
    QString text;
    if (fb == seenFrom && a.Field)
        text.clear();
    else if (fb->Device() != this)
        text = project->GetFullFBName(fb);
    else if (fb == this || fb->Index == 0)
        text = fb->Name();
    else if (fb->Kind == fkVector && std::ranges::find(VectorList, fb) != VectorList.end())
        text.clear();
    else if (seenFrom && seenFrom->Device() == this && seenFrom->AgrNo == fb->AgrNo)
        text = fb->Name();
    else
        text = FBName(fb);
    if (const QString field = a.Field ? fb->FieldName(a.Field) : QString(); !field.isEmpty())
        text += text.isEmpty() ? field : u'.' + field;
    return text;
}

// ── Parsing ─────────────────────────────────────────────────────────────────────────────────────────────────────────

int TDevice::AgrNumberByName(QStringView name) const {
    for (int a = 1; a <= MaxAggregates; ++a)
        if (Agr(a) && SameText(Agr(a)->Name(), name)) return a;
    return 0;
}

TFB* TDevice::FindByPath(QStringView path) const {
    TFB* fb = nullptr;
    bool first = true;
    for (QStringView part : path.tokenize(u'.')) {
        if (first) {
            fb = AgrByName(part);
        } else {
            const TAgr* agr = dynamic_cast<TAgr*>(fb);
            fb = agr ? agr->MemberByName(part) : nullptr;
        }
        first = false;
        if (!fb) return nullptr;
    }
    return fb;
}

TFBAddr TDevice::ParseFBRef(QStringView text) const {
    const qsizetype dot = text.indexOf(u'.');
    const int a = AgrNumberByName(dot < 0 ? text : text.left(dot));
    if (a == 0 || dot < 0) return a ? TFBAddr(a, 0) : TFBAddr();
    const int m = Agr(a)->MemberIndexByName(text.mid(dot + 1));
    return m ? TFBAddr(a, m) : TFBAddr();
}

TFBAddr TDevice::ParseFieldRef(QStringView text) const {
    const qsizetype dot = text.indexOf(u'.');
    if (dot < 0) {
        if (const int n = FieldNumberByName(text)) return {TFBAddr::Controller, 0, n};
        const int a = AgrNumberByName(text);
        return a ? TFBAddr(a, 0) : TFBAddr();
    }
    const int a = AgrNumberByName(text.left(dot));
    if (a == 0) return {};
    const TAgr& agr = *Agr(a);
    const QStringView rest = text.mid(dot + 1);
    const qsizetype second = rest.indexOf(u'.');
    const int m = agr.MemberIndexByName(second < 0 ? rest : rest.left(second));
    if (m == 0) {
        const int n = second < 0 ? agr.FieldNumberByName(rest) : 0;
        return n ? TFBAddr(a, 0, n) : TFBAddr();
    }
    if (second < 0) return {a, m};
    const int n = agr.Member(m)->FieldNumberByName(rest.mid(second + 1));
    return n ? TFBAddr(a, m, n) : TFBAddr();
}

// ── Forms for other places ──────────────────────────────────────────────────────────────────────────────────────────

void TDevice::ResolveLocalRef(TFBAddr& a) const {
    if (a.Agr != TFBAddr::Global) return;
    const TFB* fb = FBByAddr(a);
    if (fb == this)
        a = {TFBAddr::Controller, 0, int(a.Field)};
    else if (fb && fb->Device() == this)
        a = {fb->AgrNo, fb->Index, int(a.Field)};
    else
        a = {};
}

void TDevice::ResolveExtenderRef(TFBAddr& a) const {
    const TFB* fb = FBByAddr(a);
    if (!fb || a.Field <= quint32(fb->OwnFieldCount)) return;
    int source = 0;
    const TFB* vector = fb->ExtFieldVector(a.Field, &source);
    if (!vector) return;
    Assert(vector != fb, u"Расширение самого себя запрещено"_s);
    a = vector->AddrAs(a, source);
}

namespace {

template <class Fn>
void InitBlocks(TDevice& dev, const QString& where, Fn&& fn) {
    const auto guarded = [&](TFB& fb) {
        try {
            fn(fb);
        } catch (const EError& e) {
            ShowEngineMessage(where + e.Message);
        }
    };
    for (int a = 1; a <= MaxAggregates; ++a)
        if (TAgr* agr = dev.Agr(a)) {
            for (int m = 1; m <= agr->ChildCount(); ++m)
                if (TFB* fb = agr->Member(m)) guarded(*fb);
            guarded(*agr);
        }
    guarded(dev);
}

}  // namespace

void TDevice::PreInitRefsInAllFB() {
    InitBlocks(*this, u"PreInitRefsInAllFB: "_s, [](TFB& fb) { fb.PreInitRefs(); });
}
void TDevice::InitRefsInAllFB() {
    InitBlocks(*this, u"InitRefsInAllFB: "_s, [](TFB& fb) { fb.InitRefs(); });
}
