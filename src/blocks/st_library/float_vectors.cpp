// Vectors of floats: arithmetic, interpolation, and volumes of material on their way, where a vector holds how much of
// each component there is. The first vector of a call tells how many elements count.
#include <algorithm>
#include <numeric>

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/scoped.h"
#include "blocks/cement/portion_queue.h"
#include "blocks/st_library/library.h"

namespace {

float SumOf(std::span<const float> vector) {
    return std::accumulate(vector.begin(), vector.end(), 0.0f);
}

template <class Fn>
void Combine(TStCall& call, Fn&& fn) {
    const auto a = VectorArg<float>(call, 1), b = VectorArg<float>(call, 2, a.size());
    const auto sum = VectorArg<float>(call, 3, a.size());
    for (size_t i = 0; i < a.size(); ++i) sum[i] = fn(a[i], b[i]);
}

void Multiply(TStCall& call) {
    const float factor = float(call.Float(1));
    const auto from = VectorArg<float>(call, 2), to = VectorArg<float>(call, 3, from.size());
    for (size_t i = 0; i < from.size(); ++i) to[i] = factor * from[i];
}

void Interpolate(TStCall& call) {
    const double x = call.Float(1);
    const auto a = VectorArg<float>(call, 2), b = VectorArg<float>(call, 3, a.size());
    Assert(!a.empty());
    if (!(x > double(a.front()))) return call.RetFloat(b[0]);
    if (!(x < double(a.back()))) return call.RetFloat(b[a.size() - 1]);
    for (size_t i = 0; i + 1 < a.size(); ++i)
        if (a[i] != a[i + 1] && double(a[i]) < x && x <= double(a[i + 1]))
            return call.RetFloat((x - a[i]) * (double(b[i + 1]) - b[i]) / (double(a[i + 1]) - a[i]) + b[i]);
    throw EAssert(u"Абсциссы вектора не возрастают"_s);
}

// ── Volumes ─────────────────────────────────────────────────────────────────────────────────────────────────────────

void Remove(TStCall& call) {
    const float volume = float(call.Float(1));
    const auto from = VectorArg<float>(call, 2), to = VectorArg<float>(call, 3, from.size());
    const float total = SumOf(from);
    // A source whose sum is NaN would pass for an empty one below and be cleared.
    if (!std::isfinite(total)) throw EStFault(u"Remove - сумма вектора не является числом"_s);
    const double share = total > 0 ? double(volume) / double(total) : 0;
    if (!(total > 0)) std::ranges::fill(from, 0.0f);
    const bool moves = share > 0 && share <= 1;
    for (size_t i = 0; moves && i < from.size(); ++i) {
        const float moved = float(share * double(from[i]));
        from[i] -= moved;
        to[i] += moved;
    }
    call.Ret(moves);
}

void Match(TStCall& call) {
    const double volume = call.Float(1);
    const auto vector = VectorArg<float>(call, 2), shape = VectorArg<float>(call, 3, vector.size());
    const double sum = double(SumOf(vector));
    const bool enough = !(0.1 * volume > sum);
    const double whole = enough ? sum : double(SumOf(shape.first(vector.size())));
    Assert(enough || whole > 0, u"Пустой вектор-образец"_s);
    const double factor = FDiv(volume, whole);
    for (size_t i = 0; i < vector.size(); ++i) vector[i] = float(factor * double(enough ? vector[i] : shape[i]));
    call.Ret(enough);
}

QString CheckPortion(TStCheck& check, TFBAddr address) {
    const auto* queue = dynamic_cast<const TFBPortion*>(BlockAt(check, address));
    if (!queue || !queue->Vector)
        return Format(
            u"Параметром процедуры %s должен быть ФБ порция с НАЗНАЧЕННОЙ ссылкой на вектор вещественных элементов",
            check.Row.Name);
    check.Count = queue->Vector->ChildCount();
    return {};
}

// The command works on the given vector in the place of the queue's own.
void CommandQueue(TStCall& call) {
    auto& queue = BlockArg<TFBPortion>(call, 1);
    auto& vector = BlockArg<TFBVectorBase>(call, 3);
    if (!queue.Vector) WrongBlock(&queue);
    VectorArg<float>(call, 3, size_t(queue.Vector->ChildCount()));
    const TScoped bound(queue.Vector, &vector);
    queue.Set<&TFBObj::Command>(call.Int(2));
}

}  // namespace

TStRows FloatVectorProcedures() {
    const QString module = u"QXSTFVct"_s, volumes = u"QXSTQmdl"_s, text = u"Вектор вещественных"_s;
    const TStParam first{rkFB, u"FltVect1"_s, text, pmRef, fkParamVector, 0, CheckFloatVector},
        next{rkFB, u"FltVectN"_s, text, pmRef, fkParamVector, 0, CheckFloatVectorSameCount},
        volume{rkFloat, u"SQ"_s, u"Переносимый объём"_s, pmValue};
    return {
        TStRow(16, u"Clm"_s, module, u"Очистка вектора"_s, rkNone, {first},
               [](TStCall& call) { std::ranges::fill(VectorArg<float>(call, 1), 0.0f); }),
        TStRow(17, u"Adv"_s, module, u"Сложение векторов"_s, rkNone, {first, next, next},
               [](TStCall& call) { Combine(call, std::plus<float>()); }),
        TStRow(18, u"Sbv"_s, module, u"Вычитание векторов"_s, rkNone, {first, next, next},
               [](TStCall& call) { Combine(call, std::minus<float>()); }),
        TStRow(19, u"Msv"_s, module, u"Произведение вектора на число"_s, rkNone,
               {{rkFloat, u"R"_s, u"Множитель"_s, pmValue}, first, next}, Multiply),
        TStRow(20, u"Sum"_s, module, u"Сумма вектора"_s, rkFloat, {first},
               [](TStCall& call) { call.RetFloat(SumOf(VectorArg<float>(call, 1))); }),
        TStRow(48, u"Slinp"_s, module, u"Кусочно-линейная интерполяция"_s, rkFloat,
               {{rkFloat, u"X"_s, u"Интерполируемое значение"_s, pmValue}, first, next}, Interpolate),
        TStRow(30, u"Remove"_s, volumes, u"Перенос объема из вектора в вектор"_s, rkBool, {volume, first, next},
               Remove),
        TStRow(31, u"Verify"_s, volumes, u"Проверка неотрицательности элементов вектора"_s, rkBool, {first},
               [](TStCall& call) {
                   call.Ret(std::ranges::none_of(VectorArg<float>(call, 1), [](float v) { return v < -0.01f; }));
               }),
        TStRow(32, u"Match"_s, volumes, u"Приведение к указанному общему объёму"_s, rkBool, {volume, first, next},
               Match),
        TStRow(33, u"TrQue"_s, u"QXSTPrtn"_s, u"Управление очередью порций"_s, rkNone,
               {{rkFB, u"Portion"_s, u"Модель очереди порций шлама"_s, pmRef, 14, 28, CheckPortion},
                {rkInt, u"Cmd"_s, u"Команда"_s},
                next},
               CommandQueue),
    };
}
