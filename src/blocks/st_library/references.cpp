// References between blocks, as the programs of libraries find and set them.
#include "base/arithmetic.h"
#include "blocks/st_library/library.h"
#include "engine/data_container.h"
#include "engine/project.h"

namespace {

// Projects name library files as the plant's old machines do, "Lib\Mill.lib".
QStringView FileTitle(QStringView path) {
    const QStringView file =
        path.sliced(std::max({path.lastIndexOf(u'\\'), path.lastIndexOf(u'/'), path.lastIndexOf(u':')}) + 1);
    const qsizetype dot = file.lastIndexOf(u'.');
    return dot < 0 ? file : file.first(dot);
}

TFB* LibraryAggregate(const QString& name) {
    for (int d = 1; d <= MaxControllers; ++d)
        for (int a = 1; GetProject()->Dev(d) && a <= MaxAggregates; ++a) {
            TAgr* agr = GetProject()->Dev(d)->Agr(a);
            for (const QString& line : agr ? agr->AgrTexts : QStringList())
                if (SameText(FileTitle(line), name)) return agr;
        }
    return nullptr;
}

int RefNumber(const TFB& fb, int n) {
    Assert(n >= 1 && n <= fb.RefCount(), u"Нет ссылки с таким номером"_s);
    return n;
}

TFBAddr AddressFor(const TFB& fb, const TFB& target, int field) {
    const int form = target.Device() == fb.Device() ? 0 : TFBAddr::Global;
    return target.AddrAs({form, 0}, Narrow<quint8>(field));
}

// The block is not bound anew, unless the reference decides which fields the project has or of what kind they are: then
// whoever drives the cycle does that afterwards.
void SetRef(TStCall& call) {
    TFB& owner = BlockArg(call, 1);
    const int n = RefNumber(owner, call.Int(2));
    const TFBAddr address = AddressFor(owner, BlockArg(call, 3), call.Int(4));
    if (address == owner.RefAt(n)) return;
    const bool reshapes =
        owner.Kind == fkVector ||
        (dynamic_cast<TFBData*>(&owner) && owner.Device()->Resolve(address).Storage != owner.RefTarget(n).Storage);
    owner.Refs[size_t(n - 1)] = address;
    if (reshapes) owner.Project()->BindingsWentStale();
}

void AddRef(TStCall& call) {
    TFB &fb = BlockArg(call, 1), &to = BlockArg(call, 2);
    const TFBAddr address = AddressFor(fb, to, call.Int(3));
    Assert(fb.Device());
    const TTarget wanted = fb.Device()->Resolve(address);
    for (int n = 1; n <= fb.RefCount(); ++n)
        if (const TTarget t = fb.RefTarget(n); t.FB == wanted.FB && t.Value == wanted.Value) return;
    Assert(fb.RefCount() < 255, u"Больше 255 ссылок у ФБ быть не может"_s);
    std::vector<TFBAddr> refs = fb.Refs;  // many types empty them all when their number changes
    refs.push_back(address);
    fb.SetNRefs(int(refs.size()));
    fb.Refs = refs;
}

}  // namespace

TStRows ReferenceProcedures() {
    const QString module = u"QXSTDecl/"_s;
    const TStParam fb{rkFB, u"FB"_s, u"ФБ"_s}, index{rkInt, u"RefIndex"_s, u"Номер ссылки"_s, pmValue},
        to{rkFB, u"RefFB"_s, u"ФБ, на который идёт ссылка"_s}, field{rkInt, u"FldIndex"_s, u"Номер поля"_s, pmValue};
    return {
        TStRow(92, u"GetLib"_s, module, u"Получить агрегат по имени библиотеки"_s, rkFB,
               {{rkStr, u"LibName"_s, u"Имя библиотеки"_s, pmValue}},
               [](TStCall& call) { call.RetFB({LibraryAggregate(call.Str(1))}); }),
        TStRow(93, u"GetFB"_s, module, u"Получить ФБ агрегат по имени библиотеки"_s, rkFB,
               {{rkFB, u"Agr"_s, u"Агрегат"_s}, {rkStr, u"FBName"_s, u"Имя ФБ"_s, pmValue}},
               [](TStCall& call) { call.RetFB({BlockArg<TAgr>(call, 1).MemberByName(call.Str(2))}); }),
        TStRow(94, u"GetRef"_s, module, u"Получить ссылку"_s, rkFB, {fb, index},
               [](TStCall& call) {
                   const int n = call.Int(2);
                   call.RetFB(n < 1 ? TTarget() : BlockArg(call, 1).RefTarget(n));
               }),
        TStRow(95, u"NRefs"_s, module, u"Получить количество ссылок"_s, rkInt, {fb},
               [](TStCall& call) { call.Ret(BlockArg(call, 1).RefCount()); }),
        TStRow(96, u"SetRef"_s, module, u"Установить ссылку на ФБ"_s, rkNone, {fb, index, to, field}, SetRef),
        TStRow(97, u"AddRef"_s, module, u"Добавить ссылку на ФБ в список ссылок"_s, rkNone, {fb, to, field}, AddRef),
    };
}
