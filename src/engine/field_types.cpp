#include "engine/field_types.h"

#include "base/errors.h"
#include "base/format.h"

// One bit a property (TDataProperty); bits without a name there are used by block types and forms.
const quint32 DataTypeProperties[DataTypeCount] = {
    0x000000,  // dtNone
    0x02E411,  // dtEditor
    0x01A411,  // dtEditorSU
    0x02E401,  // dtAutoProject
    0x01A401,  // dtAutoProjectSU
    0x0A8057,  // dtTuning
    0x018057,  // dtTuningSU
    0x10806E,  // dtCommand
    0x01806E,  // dtCommandSU
    0x26807F,  // dtSavedDirective
    0x0E805F,  // dtSetPoint
    0x05805F,  // dtSetPointSU
    0x001500,  // dtComputed
    0x009104,  // dtComputedBoth
    0x400904,  // dtStatus
    0x018904,  // dtStatusSU
    0x460915,  // dtSavedStatus
    0x800306,  // dtAlarm
    0x018306,  // dtAlarmSU
    0x059006,  // dtTEP
    0x001180,  // dtWorkData
    0x0181CE,  // dtWorkSetPoint
    0x20806E,  // dtValueDirective
    0x0A8003,  // dtAutoTuning
};

const char16_t* const StorageNames[StorageCount] = {
    u"Не задан", u"Логическое", u"Байт", u"Слово", u"Целое", u"Дл. целое", u"Вещественное", u"Строка", u"ФБ",
};

const char16_t* const StorageIdents[StorageCount] = {
    u"fdtUnknown", u"fdtBool", u"fdtByte", u"fdtWord", u"fdtInt", u"fdtLong", u"fdtFloat", u"fdtStr", u"fdtFB",
};

const char16_t* const DataTypeNames[DataTypeCount] = {
    u"Отсутствует",
    u"Редактор",
    u"Редактор СУ",
    u"АвтоПроект",
    u"АвтоПроект СУ",
    u"Наладка",
    u"Наладка СУ",
    u"Директива-команда",
    u"Директива СУ",
    u"Сохраняемая директива",
    u"Уставка",
    u"Уставка СУ",
    u"Вычисляемое",
    u"Вычисляемое и на НУ и на СУ",
    u"Статус",
    u"Статус СУ",
    u"Сохраняемый статус",
    u"Аларм",
    u"Аларм СУ",
    u"ТЭП",
    u"Рабочие данные (RW)",
    u"RW уставки",
    u"Директива-значение",
    u"АвтоНастройка",
};

const char16_t* const RefKindNames[RefKindCount] = {
    u"Нет ссылки",
    u"Любой ФБ",
    u"Дискретный вход",
    u"Дискретный выход",
    u"Аналоговый вход",
    u"Аналоговый выход",
    u"Логическое",
    u"Байтовое",
    u"Словное",
    u"Целое",
    u"Длинное целое",
    u"Вещественное",
    u"Строковые",
    u"Логическое или число",
    u"Логическое, число или ФБ",
    u"Любая",
};

const char16_t* const RefKindPluralNames[RefKindCount] = {
    u"Нет ссылок",
    u"Любые ФБ",
    u"Дискретные входы",
    u"Дискретные выходы",
    u"Аналоговые входы",
    u"Аналоговые выходы",
    u"Логические",
    u"Байтовые",
    u"Словные",
    u"Целые",
    u"Длинные целые",
    u"Вещественные",
    u"Строки",
    u"Логические или числа",
    u"Логические, числа или ФБ",
    u"Любые поля",
};

const char16_t* const RefKindIdents[RefKindCount] = {
    u"<None>", u"PFB",     u"<BoolInp>", u"<BoolOut>", u"<FltInp>", u"<FltOut>", u"Boolean",  u"Byte",
    u"Word",   u"Integer", u"Long",      u"Float",     u"String",   u"<Calc>",   u"<FBCalc>", u"<Any>",
};

const char16_t* const RefAccessNames[RefAccessCount] = {
    u"Опциональная RO",
    u"C признаком доверия",
    u"С признаком имитации",
    u"Обязательная RO",
    u"Обязательная только на СУ",
    u"Опциональная только на СУ",
    u"Опциональная RW",
    u"Обязательная RW",
    u"Опциональная без значения",
    u"Обязательная без значения",
    u"Обязательная RW только на СУ",
    u"Неиспользуемая",
};

namespace {

template <size_t N>
int IndexByName(const char16_t* const (&names)[N], const QString& name) {
    for (int i = 0; i < int(N); ++i)
        if (SameText(QString::fromUtf16(names[i]), name)) return i;
    QStringList known;
    for (int i = 1; i < int(N); ++i) known << QString::fromUtf16(names[i]);  // 0: none
    throw EConvertError(Format(u"Неизвестный тип %s, возможны: %s", name, known.join(u", "_s)).remove(u"fdt"_s));
}

}  // namespace

TStorage StorageByName(const QString& name) {
    return TStorage(IndexByName(StorageIdents, u"fdt"_s + name));
}
TDataType DataTypeByName(const QString& name) {
    return TDataType(IndexByName(DataTypeNames, name));
}

bool IsOperatorWritableAccess(quint8 d) {
    return HasProperty(d, dpOperatorEdits) || HasProperty(d, dpSetByUpperLevel);
}
bool IsEditableAccess(quint8 d) {
    return IsOperatorWritableAccess(d) || HasProperty(d, dpDesignerEdits);
}

TRefKind RefKindOf(TStorage storage) {
    constexpr TRefKind kinds[StorageCount] = {rkAny, rkBool, rkByte, rkWord, rkInt, rkLong, rkFloat, rkStr, rkFB};
    return kinds[storage];
}

bool RefKindAdmits(TRefKind kind, TStorage storage) {
    if (storage >= StorageCount) return false;
    switch (kind) {
        case rkNone:
        case rkFB: return false;  // blocks are tested apart
        case rkBoolIn:
        case rkBoolOut: return storage == fdtBool;
        case rkFloatIn:
        case rkFloatOut: return storage == fdtWord || storage == fdtInt;
        case rkCalc:
        case rkFBCalc: return storage >= fdtBool && storage <= fdtStr;
        case rkAny: return true;
        default: return RefKindOf(storage) == kind;
    }
}

TSecureMode AccessLevelForType(quint8 d) {
    if (HasProperty(d, dpOperatorEdits)) return smOper;
    return HasProperty(d, dpSetByUpperLevel) ? smTuning : smEditor;
}

quint8 FieldAccessCategory(quint8 d, TStorage storage) {
    constexpr quint8 none = 12, ofStatus = 255;
    static constexpr quint8 categories[DataTypeCount] = {
        none, 7, 7, 7, 7, 11, 11, 2, 2, 2, 8, 8, 7, 7, ofStatus, ofStatus, ofStatus, 0, 0, 10, 7, 8, 2, 11};
    static constexpr quint8 statuses[StorageCount] = {none, 4, 6, 6, 6, 6, 1, 7, none};
    Assert(d < DataTypeCount);
    return categories[d] == ofStatus ? statuses[storage] : categories[d];
}

QString AddressText(TFBAddr a) {
    return Format(u"%d.%d.%d", a.Agr, a.Index, a.Field);
}

QString TypeKeyText(TFBKey key) {
    QString s = QString::number(key.Kind) + u'.';
    if (key.Type != 0 || key.Kind == 4 || key.Kind == fkController)
        s += QString::number(key.Type);
    else
        s += u'*';
    if (key.Version != 0) s += u'.' + QString::number(key.Version);
    return s;
}
