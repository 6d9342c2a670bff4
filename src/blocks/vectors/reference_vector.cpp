#include "blocks/vectors/reference_vector.h"

#include "base/format.h"
#include "base/scoped.h"
#include "engine/device.h"
#include "engine/naming.h"
#include "engine/project.h"

void TFBRefVector::SetChildCount(int n) {
    TFBUniVector::SetChildCount(n);
    Refs.resize(size_t(n));
    fields.resize(size_t(n));
}

const TRefInfo* TFBRefVector::RefInfo(int n) const {
    static thread_local TRefInfo info;
    if (n < 1 || n > RefCount()) return nullptr;
    const TFieldInfo& element = *FldInfoByIndex(n);
    info = {RefKindOf(ElemType()), element.Name, element.Caption, 0, 0, acOptional};
    if (ElemType() != fdtFB) return &info;
    // The first block of the list tells what the others must be; vectors may differ in type.
    info.Access = acRequired;
    for (int i = 1; i <= RefCount(); ++i)
        if (const TFB* first = RefTarget(i).FB) {
            info.TargetKind = first->Kind;
            info.TargetType = first->Kind == fkParamVector ? quint16(0) : first->Type;
            break;
        }
    return &info;
}

void TFBRefVector::InitRefs() {
    for (int n = 1; n <= RefCount(); ++n) {
        const TTarget target = RefTarget(n);
        if (ElemType() == fdtFB) At<TFB*>(n) = target.FB;
        fields[size_t(n - 1)] = target.Storage == ElemType() ? target.Value : nullptr;
    }
}

void TFBRefVector::Serve() {
    for (int n = 1; n <= RefCount(); ++n)
        if (const void* field = fields[size_t(n - 1)]) CopyFieldValue(field, Element(n), ElemType());
}

void TFBRefVector::FieldWritten(int n) {
    TFBUniVector::FieldWritten(n);
    WriteToRef(n);
}

void TFBRefVector::WriteAllToRefs() {
    for (int n = 1; n <= RefCount(); ++n) WriteToRef(n);
}

// A program may have changed the reference since it was bound, so the kind of its field is tested at each use.
TTarget TFBRefVector::FieldBehind(int n) const {
    const TTarget target = n >= 1 && n <= RefCount() && fields[size_t(n - 1)] ? RefTarget(n) : TTarget();
    return target.FB && target.Value && target.Storage == ElemType() ? target : TTarget();
}

// The field is written as an operator would write it, with all that its block makes of that.
void TFBRefVector::WriteToRef(int n) {
    TFB* const fb = FieldBehind(n).FB;
    if (!fb || ElemType() == fdtFB || writing[size_t(n)]) return;
    const TScoped busy(writing, std::bitset(writing).set(size_t(n)));
    fb->SetFieldFromProgram(int(RefAt(n).Field), TFieldValue::Read(ElemType(), Element(n)));
}

QString TFBRefVector::ValueName(int n, const TFieldValue& value) const {
    if (naming) return {};
    const TScoped busy(naming, true);
    const TTarget target = FieldBehind(n);
    if (!target.FB || target.FB == this) return TFB::ValueName(n, value);
    return target.FB->ValueName(int(RefAt(n).Field), value);
}

QString TFBRefVector::CheckConfig() {
    QString text = TFBUniVector::CheckConfig();
    if (ElemType() != fdtFB) return text;
    InitRefs();
    const auto kindName = [](const TFB* fb, int field) {
        return QString::fromUtf16(StorageNames[fb->FieldStorageKind(field)]);
    };
    const QString self = DescribeFB(this);
    int m = 0;
    for (int x = 1; x <= RefCount(); ++x) {
        const TFB* other = At<TFB*>(x);
        if (!other || !m) {
            if (other) m = x;
            continue;
        }
        const TFB* model = At<TFB*>(m);
        const QString modelName = Project()->GetFullFBName(model), otherName = Project()->GetFullFBName(other);
        if (model->OwnFieldCount != other->OwnFieldCount) {
            AddLine(
                text,
                Format(u"В %s ссылка %d ссылается на ФБ %s с %d полями, а ссылка  %d ссылается на ФБ %s с %d полями",
                       self, m, modelName, model->OwnFieldCount, x, otherName, other->OwnFieldCount));
            continue;
        }
        for (int j = 1; j <= model->OwnFieldCount; ++j) {
            if (model->FieldStorageKind(j) == other->FieldStorageKind(j)) continue;
            AddLine(text, Format(u"В %s ссылка %d ссылается на ФБ %s, у которого поле %d имеет тип %s, а ссылка  %d "
                                 u"ссылается на ФБ %s, у которого поле %d имеет тип %s",
                                 self, m, modelName, j, kindName(model, j), x, otherName, j, kindName(other, j)));
            break;
        }
    }
    for (int n = 1; n <= OwnFieldCount; ++n) {
        if (FieldArchiveFlag(n))
            AddLine(text,
                    Format(u"В %s для поля %d установлен флаг архивации. Список ФБ не допускает архивации своих полей.",
                           self, n));
        if (FieldTransferFlag(n))
            AddLine(text, Format(u"В %s для поля %d установлен флаг передачи на ВУ. Список ФБ не допускает передачи на "
                                 u"ВУ своих полей.",
                                 self, n));
    }
    return text;
}
