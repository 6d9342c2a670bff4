#include "blocks/datalink/link_blocks.h"

#include "base/format.h"
#include "engine/image.h"
#include "engine/project.h"

TTypeDesc TFBDataLink::Describe() {
    using T = TFBDataLink;
    return {
        {fkVector, 0},
        fbUpperOnly,
        {},
        {R<&T::DataConf>(rkFB, u"DataConf"_s, u"Конфигуратор DataLink"_s, acRequired).Target(kyDataLinkConfigurator),
         R<&T::Cond>(rkBool, u"Cond"_s, u"Флаг выполнения"_s, acOptional)}};
}

void TFBDataLink::Constructed() {
    if (Project()) LinkName = Project()->GetName().left(DLinkNameLength);
}

void TFBDataLink::InitRefs() {
    try {
        TFBData::InitRefs();
    } catch (const EError&) {
        Detach();  // its tags hold the addresses of the last binding
        throw;
    }
    Attach();
}

void TFBDataLink::Done() {
    Detach();
    TFBData::Done();
}

void TFBDataLink::Attach() {
    LinkName.truncate(DLinkNameLength);
    TFBDataConf* const wanted = InProject() && !LinkName.isEmpty() ? DataConf : nullptr;
    if (wanted != joined) Detach();
    if (!wanted) return;
    TDLink& link = OwnLink();
    link.Name = LinkName;
    link.Enable = Cond.Get();
    link.SetTags(FieldsAsTags());
    joined = wanted;
    Join(*joined);
}

void TFBDataLink::Detach() {
    if (joined) Leave(*std::exchange(joined, nullptr));
}

// A field that holds a block means nothing to another program: it goes as a tag without a kind.
std::vector<TDTag> TFBDataLink::FieldsAsTags() {
    constexpr int longestName = 255;
    std::vector<TDTag> tags;
    for (int n = 1; n <= OwnFieldCount; ++n) {
        const TTarget field = Field(n);
        const TStorage kind = field.Storage == fdtFB ? fdtUnknown : field.Storage;
        tags.push_back({{To1251(TagName(n)).left(longestName), kind}, field.Value});
    }
    return tags;
}

// The lower level's form has no field names elsewhere, so they follow the link's.
void TFBDataLink::SaveExtra(TByteWriter& block, quint32 flags) {
    block.ShortStr(LinkName);
    if (flags & sfNames) return;
    for (int n = 1; n <= OwnFieldCount; ++n) WriteDLinkName(block, FieldName(n));
}

void TFBDataLink::LoadExtra(TByteReader& block, quint32 flags) {
    LinkName = block.ShortStr();
    if (!(flags & sfNames))
        for (int n = 1; n <= OwnFieldCount; ++n) FieldDef(n).Name = ReadDLinkName(block);
    Attach();
}

void TFBDataLink::Define(const QString& what, const QString& text) {
    if (what != u"link") return TFBData::Define(what, text);
    LinkName = text.trimmed();
}

// A project learns its name only when it has been loaded.
void TFBDataLinkWrite::Start() {
    TFBDataLink::Start();
    if (Project()) Link.ProjectName = Project()->GetName();
}

QString TFBDataLinkWrite::TagName(int n) const {
    return HasFlag(fbLowerOnly) ? FieldName(n).left(DLinkNameLength) : FieldName(n);
}

// ── By reference ────────────────────────────────────────────────────────────────────────────────────────────────────

template <class Link>
void TLinkByReference<Link>::FieldCountChanging(int n) {
    constexpr int maxRefs = 255;
    Assert(n + DataFieldOffset() <= maxRefs, u"Слишком много полей в "_s + this->Name());
    this->Refs.resize(size_t(n + DataFieldOffset()));
}

template <class Link>
void TLinkByReference<Link>::SetNRefs(int n) {
    this->SetNFields(n - DataFieldOffset());
    for (int i = 1; i <= this->OwnFieldCount; ++i) {
        // A field without a kind could not be saved. Its reference will give it the right one.
        if (this->FieldDef(i).Storage == fdtUnknown)
            this->DefineField(i, Format(u"Field%d", i), {}, Role().DataType, fdtFloat);
        this->FieldDef(i).DataType = Role().DataType;
    }
}

template <class Link>
const TRefInfo* TLinkByReference<Link>::RefInfo(int n) const {
    if (n <= DataFieldOffset() || n > this->RefCount()) return Link::RefInfo(n);
    static thread_local TRefInfo info;
    info = {rkAny, QString::number(n - 1), Role().Caption.toString(), 0, 0, Role().Access};
    return &info;
}

template class TLinkByReference<TFBDataLinkRead>;
template class TLinkByReference<TFBDataLinkWrite>;
