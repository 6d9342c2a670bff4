#include "st/procedures.h"

#include <memory>

#include "base/errors.h"
#include "base/format.h"
#include "base/text.h"
#include "engine/packages.h"

std::function<const TStRow*(QStringView, quint32)> StProcFindHook;

// Rows live until the program ends: compiled programs and the help list point at them.
struct TStTable {
    std::vector<std::unique_ptr<const TStRow>> Own;
    std::vector<const TStRow*> Rows;
    const TStRow* Slots[StSlotCount] = {};
};

namespace {

TStTable*& Current() {
    static TStTable own;
    static TStTable* current = &own;
    return current;
}

void CheckRow(const TStRow& row) {
    Assert(row.Result == rkNone || row.Result == rkFB || row.Result == rkBool || row.Result == rkInt ||
           row.Result == rkFloat || row.Result == rkStr);
    if (row.Result == rkFB && row.OnLower())
        throw EAssert(Format(u"На НУ нельзя использовать ST-функцию %s, поскольку она выдаёт ФБ", row.Name));
    if (FindStProc(row.Name)) throw EAssert(Format(u"Имя ST-процелуры %s уже зарегистрировано", row.Name));
    if (!row.Run)
        throw EAssert(Format(u"Исполняющая процедура для %s не зарегистрирована при помощи RegisterSTProc", row.Name));
    const TStRow* same = FindStSlot(row.Slot);
    const bool isReserved = row.Slot <= 5 || row.Slot == slElements || (row.Slot >= slAssign && row.Slot <= slUnique);
    if (isReserved || row.Slot >= StSlotCount || (same && same->Run != row.Run)) {
        int free = StFirstNewSlot;
        while (FindStSlot(free)) ++free;
        throw EAssert(Format(u"Номер %d процедуры %s занят или слишком велик, свободен %d", row.Slot, row.Name, free));
    }

    // Compiled code passes the last three arguments that are not floats by value apart from the others; a float between
    // them would have no place.
    int others = 0;
    const TStParam* floatAfter = nullptr;
    for (size_t i = row.Params.size(); i-- > 0;) {
        const TStParam& p = row.Params[i];
        Assert(p.Kind != rkNone);
        Assert(p.Mode == pmRef || p.Mode == pmValue || p.Mode == pmFloatReg);
        Assert(p.Mode != pmValue || p.Kind == rkBool || p.Kind == rkInt || p.Kind == rkFloat || p.Kind == rkStr);
        Assert(p.Mode != pmFloatReg || (p.Kind == rkFloat && !row.OnLower()));
        if (p.IsFloatValue()) {
            floatAfter = &p;
        } else if (++others <= 3 && floatAfter) {
            throw EAssert(
                Format(u"Вещественный параметр %s в процедуре %s нужно передавать по ссылке или переставить в "
                       u"начало",
                       floatAfter->Name, row.Name));
        }
    }
}

}  // namespace

TStTableScope::TStTableScope() : before(std::exchange(Current(), new TStTable)) {}

TStTableScope::~TStTableScope() {
    delete std::exchange(Current(), before);
}

bool TStRow::OnLower() const {
    const QString lower = Module.mid(Module.indexOf(u'/') + 1);
    return !lower.isEmpty() && lower != u"/";
}

void RegisterSt(std::vector<TStRow> rows) {
    TStTable& table = *Current();
    for (TStRow& row : rows) {
        CheckRow(row);
        const TStRow* kept = table.Own.emplace_back(std::make_unique<const TStRow>(std::move(row))).get();
        table.Rows.push_back(kept);
        if (!table.Slots[kept->Slot]) table.Slots[kept->Slot] = kept;
        OnPackageFailure([&table, kept] {
            std::erase(table.Rows, kept);
            if (table.Slots[kept->Slot] == kept) table.Slots[kept->Slot] = nullptr;
        });
    }
}

const TStRow* FindStProc(QStringView name, quint32 context) {
    for (const TStRow* row : Current()->Rows)
        if (SameText(row->Name, name)) return row;
    return StProcFindHook ? StProcFindHook(name, context) : nullptr;
}

const TStRow* FindStSlot(int slot) {
    return slot >= 0 && slot < StSlotCount ? Current()->Slots[slot] : nullptr;
}

QString StSlotModule(int slot) {
    if (slot <= 5) return u"//QX71FlOY"_s;  // the controller's float routines
    if (slot == slElements) return u"QXFBPrVc"_s;
    const TStRow* row = FindStSlot(slot);
    return row ? row->Module : QString();
}

const std::vector<const TStRow*>& StProcs() {
    return Current()->Rows;
}
