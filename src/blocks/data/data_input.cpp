#include "blocks/data/data_input.h"

#include "engine/level.h"

namespace {

const TValueNames kinds = [] {
    TValueNames names;
    for (const char16_t* name : StorageNames) names.Texts.push_back(QString::fromUtf16(name));
    names.Texts[0] = u" "_s;
    return names;
}();

}  // namespace

TTypeDesc TFBDataInp::Describe() {
    return {{fkOperator, 8},
            fbLink,
            {F<&TFBDataInp::DataType>(u"DataType"_s, u"Тип данных"_s, dtEditor).Names(kinds),
             FieldAt(u"XT"_s, u"Последнее введенное значение"_s, dtCommand, fdtFloat,
                     [](TFB& fb) -> void* {
                         auto& self = static_cast<TFBDataInp&>(fb);
                         return self.XT.At(self.Kind());
                     }),
             F<&TFBDataInp::Edited>(u"Edited"_s, u"Признак ввода данных"_s, dtComputed)},
            {R<&TFBDataInp::Enabled>(rkBool, u"Enabled"_s, u"Ссылка на признак разрешения установки поля Edited"_s,
                                     acOptional)}};
}

const TFieldInfo* TFBDataInp::OwnFieldInfo(int n) const {
    const TFieldInfo* info = TFB::OwnFieldInfo(n);
    static const int xt = StaticInfo().FieldNamed(u"XT");
    if (n != xt) return info;
    value = *info;
    value.Storage = Kind();
    return &value;
}

// What is entered may be a recipe or an order to start. A whole number may be either, so only a measure and a text
// outlive a restart.
void TFBDataInp::FieldWritten(int n) {
    TFB::FieldWritten(n);
    if (FieldAddr(n) == XT.At(Kind()) && (Kind() == fdtFloat || Kind() == fdtStr)) KeepField(n);
}

void TFBDataInp::Enter() {
    if (NodeRunsPlant()) entered = SimulateOnSU() || FBOnlyOnUpperLevel(this);
}

void TFBDataInp::Serve() {
    Edited = entered && Enabled.Or(true);
    entered = false;
}

QString TFBDataInp::CheckConfig() {
    return DataType == fdtUnknown ? u"Для элемента ввода не определен тип данных."_s : QString();
}
