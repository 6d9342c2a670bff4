#include "blocks/data/route_table.h"

namespace {

constexpr quint8 formatVersion = 1;
constexpr int slotBytes = 5;  // the byte of the slot, then four unused bytes

}  // namespace

void TMarshTab::SetChildCount(int n) {
    if (n < 0 || n > MaxRoutes) throw ERangeError(u"В таблице может быть до 30 маршрутов"_s);
    routes.resize(size_t(n));
    Refs.resize(size_t(n * Slots));
}

void TMarshTab::SetNRefs(int n) {
    Assert(n % Slots == 0, u"В маршруте восемь УЛУ"_s);
    SetChildCount(n / Slots);
}

const TRefInfo* TMarshTab::RefInfo(int n) const {
    static const TRefInfo unit{rkFB, {}, u"УЛУ"_s, fkTypeGroup, grControlUnits, acOptional};
    return n >= 1 && n <= RefCount() ? &unit : nullptr;
}

void TMarshTab::LoadExtra(TByteReader& block, quint32) {
    if (block.Left() != ChildCount() * Slots * slotBytes + 1 || block.U8() != formatVersion) return;
    for (TRoute& route : routes)
        for (quint8& slot : route) {
            slot = block.U8();
            block.U32();
        }
}

void TMarshTab::SaveExtra(TByteWriter& block, quint32) {
    block.U8(formatVersion);
    for (const TRoute& route : routes)
        for (const quint8 slot : route) {
            block.U8(slot);
            block.U32(0);
        }
}
