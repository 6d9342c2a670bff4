#include "engine/param_vector.h"

#include "base/format.h"
#include "engine/level.h"
#include "engine/naming.h"
#include "engine/project.h"

void* TFBVectorBase::Element(int n) {
    Assert(n >= 1 && n <= maxCount);
    if (elemType == fdtStr) return &texts[size_t(n - 1)];
    return numbers.get() + (n - 1) * Stride();
}

void TFBVectorBase::SetElemType(TStorage type) {
    if (type == elemType) return;
    Assert(type != fdtUnknown && type < StorageCount, u"Неверный тип элементов вектора"_s);
    elemType = type;
    std::fill_n(numbers.get(), maxCount * sizeof(TFB*), std::byte());
    if (texts) std::fill_n(texts.get(), maxCount, QString());
    if (type == fdtStr && !texts) texts.reset(new QString[maxCount]);
}

void TFBVectorBase::SetElementCount(int n) {
    CheckOwnFieldCount(n);
    for (int i = n + 1; i <= OwnFieldCount; ++i)
        if (elemType == fdtStr)
            texts[size_t(i - 1)].clear();
        else
            std::fill_n(static_cast<std::byte*>(Element(i)), Stride(), std::byte());
    // Grafted fields stand behind the elements and change their numbers with the length.
    if (!ExtFields().empty() && InProject()) {
        for (int i = OwnFieldCount; i > n; --i) Project()->RenumberFieldRefs(*this, i, 0, false, false);
        for (int i = OwnFieldCount; i < n; ++i) Project()->RenumberFieldRefs(*this, 0, i + 1, false, false);
    }
    SetOwnFieldCount(n);
}

QString TFBVectorBase::CheckConfig() {
    QString text = TFB::CheckConfig();
    if (elemType == fdtStr && !FBOnlyOnUpperLevel(this))
        AddLine(text, Format(u"В %s НЕЛЬЗЯ использовать на НУ строковый вектор.", DescribeFB(this)));
    return text;
}
