#include "blocks/cement/mills/dosed_mill.h"

#include "blocks/cement/built_in_members.h"
#include "blocks/cement/mills/grade.h"
#include "blocks/cement/operator_inputs.h"
#include "blocks/dosers/driver.h"
#include "blocks/operator/inputs.h"

TTypeDesc TTrvMill::Describe() {
    return {
        {fkAggregate, 9},
        fbNoFlags,
        {},
        {R<&TTrvMill::Marks>(rkFB, u"Marks"_s, u"Ссылка на таблицу марок"_s, acRequiredSU).Target(grTableAggregates)}};
}

void TTrvMill::Constructed() {
    static constexpr TBuiltInMember builtIn[] = {{u"MarkInp", TFBMenuDin::StaticInfo},
                                                 {u"R8", TFBInpFP::StaticInfo},
                                                 {u"SO3", TFBInpFP::StaticInfo},
                                                 {u"Driver", TDriver::StaticInfo}};
    TAgr::Constructed();
    MakeBuiltInMembers(*this, builtIn);
}

// The settings keep the choice over a restart, but not the limits.
void TTrvMill::Serve() {
    if (!std::exchange(Ok, true)) TakeLimits();
    TAgr::Serve();
    if (TakeEdited(BuiltInMember<TFBMenuDin>(*this, gradeMenu))) TakeLimits();
}

void TTrvMill::TakeLimits() {
    const TFBMenuDin* menu = BuiltInMember<TFBMenuDin>(*this, gradeMenu);
    if (!menu || !Marks) return;
    const auto* grade = dynamic_cast<const TCementMark*>(Marks->Member(menu->Chs));
    if (!grade) return;
    SetLimits(finenessInput, grade->R8L, grade->R8H);
    SetLimits(gypsumInput, grade->SO3L, grade->SO3H);
}

void TTrvMill::SetLimits(TMember input, float low, float high) {
    if (TFBInpFP* number = BuiltInMember<TFBInpFP>(*this, input)) {
        number->XBL = low;
        number->XBH = high;
    }
}
