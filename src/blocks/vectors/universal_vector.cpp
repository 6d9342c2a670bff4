#include "blocks/vectors/universal_vector.h"

#include <QRegularExpression>

#include "engine/image.h"
#include "engine/naming.h"

void TFBUniVector::SetNamesText(const QString& text) {
    namesText = text;
    namesText.replace(u' ', u'_');
    names = namesText.isEmpty() ? QStringList() : namesText.split(u',');
    if (!names.isEmpty() && names.size() != ChildCount()) SetChildCount(int(names.size()));
    infos.clear();
}

QString TFBUniVector::ElementName(int n) const {
    return n <= names.size() ? names[n - 1] : QString();
}

const TFieldInfo* TFBUniVector::OwnFieldInfo(int n) const {
    if (int(infos.size()) != OwnFieldCount) {
        infos.resize(size_t(OwnFieldCount));
        for (int i = 1; i <= OwnFieldCount; ++i) {
            const QString name = ElementName(i), number = QString::number(i);
            infos[size_t(i - 1)] = {name.isEmpty() ? u'x' + number : name,
                                    u"Элемент "_s + (name.isEmpty() ? number : name) + u" вектора"_s, quint8(i)};
        }
    }
    TFieldInfo& info = infos[size_t(n - 1)];
    info.DataType = elemDataType;
    info.Storage = ElemType();
    return &info;
}

void TFBUniVector::BeforeSaveFields(TByteWriter& file, quint32 flags) {
    TByteWriter block;
    block.U8(ElemType());
    block.U8(elemDataType);
    if (flags & sfNames) block.LongStr(namesText);
    WritePreBlock(file, block.Data());
}

void TFBUniVector::BeforeLoadFields(TByteReader& file, quint32 flags) {
    TByteReader block = ReadPreBlock(file);
    SetElemType(AllowedType(block.U8()));
    const int type = block.U8();
    Assert(type < DataTypeCount, u"Неверный тип элементов вектора "_s + Name());
    elemDataType = TDataType(type);
    if (!block.AtEnd()) {
        Assert(flags & sfNames);
        SetNamesText(block.LongStr());
    }
    Assert(block.AtEnd(), u"Лишние данные в описании вектора "_s + DescribeFB(this));
    InitFieldStates();
}

// @elements KIND COUNT or @elements KIND "NAME,NAME": @elements Float "Ca,Si,Al"
void TFBUniVector::Define(const QString& what, const QString& text) {
    static const QRegularExpression form(u"^(\\w+)\\s+(?:(\\d+)|\"(.*)\")$"_s);
    const auto m = form.match(text);
    if (what != u"elements" || !m.hasMatch()) return TFB::Define(what, text);
    SetElemType(AllowedType(StorageByName(m.captured(1))));
    if (m.captured(2).isEmpty())
        SetNamesText(m.captured(3));
    else
        SetChildCount(m.captured(2).toInt());
}

TTypeDesc TFBVSet::Describe() {
    return {{fkParamVector, 4},
            fbNoFlags,
            {},
            {Ref(rkFB, u"NameFB"_s, u"ФБ, поля которого дают имена элементов множества"_s, acRequiredSU)}};
}

QString TFBVSet::ValueName(int n, const TFieldValue& value) const {
    if (n < 1 || n > OwnFieldCount) return TFB::ValueName(n, value);
    TFB* source = RefTarget(StaticInfo().RefNamed(u"NameFB")).FB;
    const int count = source ? std::min(source->OwnFieldCount, 32) : 0;
    auto* texts = dynamic_cast<TFBVectorBase*>(source);
    if (texts && texts->ElemType() != fdtStr) texts = nullptr;
    const quint32 set = value.Raw;
    QStringList members;
    for (int i = 1; i <= 32; ++i)
        if (set >> (i - 1) & 1)
            members << (i > count ? u'<' + QString::number(i) + u'>'
                        : texts   ? texts->At<QString>(i)
                                  : source->FieldName(i));
    return set ? members.join(u", "_s) : u"<Empty>"_s;
}
