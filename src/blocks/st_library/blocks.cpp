// Whole blocks as a program sees them: served, started, copied, ordered about, marked for the other level.
#include "base/format.h"
#include "base/scoped.h"
#include "blocks/st_library/library.h"
#include "engine/data_container.h"
#include "engine/device.h"
#include "engine/level.h"
#include "engine/naming.h"
#include "st/run_watch.h"

namespace {

// ── Checks ──────────────────────────────────────────────────────────────────────────────────────────────────────────

QString CheckLikeFirst(TStCheck& check, TFBAddr address) {
    Assert(check.First);
    const TFB& first = *check.First;
    const quint16 type = first.Kind == fkParamVector ? quint16(0) : first.Type;
    const QString refusal = CheckStFB(check, address, u"соответствующий ФБ"_s, first.Kind, type);
    if (!refusal.isEmpty()) return refusal;
    const TFB& fb = *BlockAt(check, address);
    if (fb.OwnFieldCount != first.OwnFieldCount)
        return Format(u"параметром должен быть ФБ из %d, а не из %d полей (без учёта расширителей)",
                      first.OwnFieldCount, fb.OwnFieldCount);
    for (int n = 1; n <= fb.OwnFieldCount; ++n)
        if (const TStorage wanted = first.FieldStorageKind(n), found = fb.FieldStorageKind(n); wanted != found)
            return Format(
                u"параметром должен быть ФБ, поле %d (%s) которого должно иметь тип данных <%s>, а не из <%s>", n,
                fb.FieldName(n), KindName(wanted), KindName(found));
    return {};
}

bool TakesCommands(const TFB& fb) {
    const TFieldInfo* info = fb.CommandFieldInfo();
    return info && info->Number == 1 && info->Storage < fdtStr;
}

QString CheckTakesCommands(TStCheck& check, TFBAddr address) {
    const TFB* fb = BlockAt(check, address);
    return fb && TakesCommands(*fb) ? QString() : u"параметром должен быть ФБ, принимающий команды, а не просто ФБ"_s;
}

QString CheckOnLower(TStCheck& check, TFBAddr address) {
    if (!FBOnlyOnUpperLevel(BlockAt(check, address))) return {};
    return u"параметром должен быть ФБ, выполняющийся на НУ, а не ФБ выполняющийся только на СУ"_s;
}

QString CheckFieldOfFirst(TStCheck& check, TFBAddr address) {
    const TFB* fb = check.Device->FBByAddr(address);
    if (!fb) return u"параметром должно быть поле существующего ФБ"_s;
    if (!address.Field) return u"параметр должен быть полем, а не ФБ"_s;
    if (fb == check.First) return {};
    return u"параметром должен быть поле "_s + DescribeFB(check.First) + u", а не "_s + DescribeFB(fb);
}

// ── Fields by mask: bit i - 1 stands for field i ────────────────────────────────────────────────────────────────────

template <class Fn>
void ForEachMarked(const TFB& source, TFB& target, qint32 mask, Fn&& fn) {
    for (int n = 1; n <= std::min(source.OwnFieldCount, 32); ++n)
        if (quint32(mask) >> (n - 1) & 1 && target.CanSetField(n)) fn(n);
}

void CopyBlock(TStCall& call) {
    TFB &from = BlockArg(call, 1), &to = BlockArg(call, 2);
    ForEachMarked(from, to, call.Int(3), [&](int n) {
        const TStorage kind = from.FieldStorageKind(n);
        if (kind != to.FieldStorageKind(n)) WrongBlock(&to);
        to.SetFieldValue(n, TFieldValue::Read(kind, from.FieldAddr(n)));
    });
}

void ClearBlock(TStCall& call) {
    TFB& fb = BlockArg(call, 1);
    ForEachMarked(fb, fb, call.Int(2), [&](int n) { fb.SetFieldValue(n, {fb.FieldStorageKind(n)}); });
}

// ── Life of a block ─────────────────────────────────────────────────────────────────────────────────────────────────

// An aggregate that is told to serve does so whatever its own condition says.
void Serve(TStCall& call) {
    TFB& fb = BlockArg(call, 1);
    auto* agr = dynamic_cast<TAgr*>(&fb);
    if (!agr) return fb.Serve();
    const TScoped always(agr->ExecFlag, TOut<TBool>());
    agr->Serve();
}

void ExecCommand(TStCall& call) {
    TFB& fb = BlockArg(call, 1);
    if (!TakesCommands(fb)) WrongBlock(&fb);
    fb.Set<&TFBObj::Command>(call.Int(2));
}

// A program has written a field directly; now its block shall see the change.
void SetField(TStCall& call) {
    TFB& fb = BlockArg(call, 1);
    const void* value = call.Cell(2).Value;
    int n = 1;
    while (n <= fb.OwnFieldCount && fb.FieldAddr(n) != value) ++n;
    Assert(value && n <= fb.OwnFieldCount, Format(u"ST SetField %s поле НЕ НАЙДЕНО", DescribeFB(&fb)));
    fb.SetFieldValue(n, TFieldValue::Read(fb.FieldStorageKind(n), value));
}

template <TFBFlag Flag>
void Mark(TStCall& call) {
    BlockArg(call, 1).Flags |= Flag;
}

}  // namespace

TStRows BlockProcedures() {
    const QString fields = u"QXSTFB"_s, both = u"QXSTServ"_s, upper = u"QXSTServ/"_s;
    const TStParam any{rkFB, u"FB"_s, u"Любой ФБ"_s, pmRef, 0, 0, CheckExistingBlock},
        mask{rkLong, u"Mask"_s, u"Битовая маска полей"_s},
        lower{rkFB, u"LowFB"_s, u"ФБ, выполняющийся на НУ"_s, pmRef, 0, 0, CheckOnLower};
    return {
        TStRow(29, u"FBCopy"_s, fields, u"Копирование ФБ по маске"_s, rkNone,
               {{rkFB, u"FromFB"_s, u"ФБ-источник"_s, pmRef, 0, 0, CheckExistingBlock},
                {rkFB, u"ToFB"_s, u"ФБ-приёмник"_s, pmRef, 0, 0, CheckLikeFirst},
                mask},
               CopyBlock),
        TStRow(43, u"ClearFBMask"_s, fields, u"Очистить поля ФБ по маске"_s, rkNone,
               {{rkFB, u"ToFB"_s, u"ФБ, поля которого очищаются"_s}, mask}, ClearBlock),
        TStRow(44, u"Enum2Set"_s, fields, u"Enum 0..31 -> в битовую маску"_s, rkNone,
               {{rkByte, u"Enum"_s, u"Enum 0..31"_s}, {rkLong, u"ResMask"_s, u"Маска полей - результат"_s}},
               [](TStCall& call) { call.SetInt(2, qint32(1u << (call.Int(1) & 31))); }),
        TStRow(6, u"Initialize"_s, both, u"Инициализировать ФБ"_s, rkNone, {any},
               [](TStCall& call) { BlockArg(call, 1).Start(); }),
        TStRow(7, u"Serve"_s, both, u"Выполнить ФБ (Serve)"_s, rkNone, {any}, Serve),
        TStRow(8, u"PreServe"_s, both, u"Выполнить PreServe ФБ"_s, rkNone, {any},
               [](TStCall& call) { BlockArg(call, 1).PresServe(); }),
        TStRow(9, u"ExecCommand"_s, both, u"Выполнить команду для ФБ"_s, rkNone,
               {{rkFB, u"DirFB"_s, u"ФБ, принимающий команды"_s, pmRef, 0, 0, CheckTakesCommands},
                {rkLong, u"Command"_s, u"Выполняемая команда"_s}},
               ExecCommand),
        TStRow(10, u"Assigned"_s, both, u"Проверить ссылку на ФБ на Nil"_s, rkBool, {any},
               [](TStCall& call) { call.Ret(call.FB(1) != nullptr); }),
        TStRow(22, u"Debug"_s, both, u"Вывести отладочное значение"_s, rkNone,
               {{rkInt, u"Value"_s, u"Выводимое значение"_s, pmValue}},
               [](TStCall& call) { ShowProgramMessage(Format(u"ST Debug %d", call.Int(1))); }),
        TStRow(23, u"DebugStr"_s, both, u"Вывести отладочную строку"_s, rkNone,
               {{rkStr, u"Msg"_s, u"Выводимый текст"_s, pmValue}},
               [](TStCall& call) { ShowProgramMessage(call.Str(1)); }),
        TStRow(54, u"SettingChanged"_s, upper, u"Передать уставки и настройки на НУ"_s, rkNone, {lower},
               Mark<fbSetPointsChanged>),
        TStRow(54, u"StatusChanged"_s, both, u"Передать статусы на СУ"_s, rkNone, {lower}, Mark<fbSetPointsChanged>),
        TStRow(55, u"CommandChanged"_s, upper, u"Передать команды на НУ"_s, rkNone, {lower}, Mark<fbCommandsChanged>),
        TStRow(55, u"AlarmChanged"_s, both, u"Передать алармы на СУ"_s, rkNone, {lower}, Mark<fbCommandsChanged>),
        TStRow(80, u"SetField"_s, upper, u"Пересчитать зависимости от поля"_s, rkNone,
               {any, {rkCalc, u"AnyFBField"_s, u"Любое поле этого ФБ"_s, pmRef, 0, 0, CheckFieldOfFirst}}, SetField),
    };
}
