// Functions of numbers.
#include <QRandomGenerator>

#include "base/arithmetic.h"
#include "blocks/st_library/library.h"

namespace {

template <double (*Fn)(double)>
void Apply(TStCall& call) {
    call.RetFloat(float(Fn(call.Float(1))));
}

float Random() {
    return float(QRandomGenerator::global()->generate() >> 8) * 0x1p-24f;  // as many bits as a float holds: never 1
}

void RandomGauss(TStCall& call) {
    const double radius = std::sqrt(-2 * std::log(1 - double(Random()))), angle = 2 * M_PI * double(Random());
    call.RetFloat(float(call.Float(1) + call.Float(2) * radius * std::cos(angle)));
}

// The distance between two pumps in a row of which some are taken: the free places from one to the other.
void FreeBitsBetween(TStCall& call) {
    const qint64 from = call.Int(2), to = call.Int(3), low = std::min(from, to), high = std::max(from, to);
    qint64 taken = 0;
    for (qint64 p = std::max<qint64>(low, 1); p <= std::min<qint64>(high, 32); ++p)
        taken += quint32(call.Int(1)) >> (p - 1) & 1;
    const qint64 distance = high - low - taken;
    call.Ret(qint32(from <= to ? distance : -distance));
}

}  // namespace

TStRows NumberProcedures() {
    const QString both = u"QXSTFltn"_s, upper = u"QXSTMath//"_s, random = u"QXSTRand//"_s;
    const TStParam value{rkFloat, u"Arg"_s, u"Аргумент"_s, pmValue},
        inRegister{rkFloat, u"Arg"_s, u"Аргумент"_s, pmFloatReg};
    return {
        TStRow(40, u"AbsD"_s, both, u"Abs и сравнение в одном флаконе"_s, rkBool,
               {value, {rkFloat, u"DA"_s, u"Условие"_s, pmValue}},
               [](TStCall& call) { call.Ret(std::fabs(call.Float(1)) > call.Float(2)); }),
        TStRow(42, u"Word_To_Real"_s, both, u"Преобразование слов в вещественное число"_s, rkFloat,
               {{rkWord, u"HWord"_s, u"Старшее слово"_s}, {rkWord, u"LWord"_s, u"Младшее слово"_s}},
               [](TStCall& call) {
                   call.RetFloat(std::bit_cast<float>(quint32(call.Int(1)) << 16 | quint32(call.Int(2))));
               }),
        TStRow(49, u"Round"_s, both, u"Вещественное в целое с округлением"_s, rkInt, {value},
               [](TStCall& call) { call.Ret(Round<qint32>(call.Float(1))); }),
        TStRow(50, u"Abs"_s, both, u"Абсолютное значение (модуль)"_s, rkFloat, {value}, Apply<std::fabs>),
        TStRow(83, u"Sqrt"_s, upper, u"Квадратный корень"_s, rkFloat, {inRegister}, Apply<std::sqrt>),
        TStRow(84, u"Pow"_s, upper, u"Возведение числа X в степень Y"_s, rkFloat,
               {value, {rkFloat, u"Y"_s, u"Степень"_s, pmValue}},
               [](TStCall& call) { call.RetFloat(float(std::pow(call.Float(1), call.Float(2)))); }),
        TStRow(85, u"Exp"_s, upper, u"Экспонента"_s, rkFloat, {inRegister}, Apply<std::exp>),
        TStRow(86, u"Ln"_s, upper, u"Логарифм"_s, rkFloat, {inRegister}, Apply<std::log>),
        TStRow(87, u"Sin"_s, upper, u"Синус"_s, rkFloat, {inRegister}, Apply<std::sin>),
        TStRow(88, u"Tan"_s, upper, u"Тангенс"_s, rkFloat, {inRegister}, Apply<std::tan>),
        TStRow(89, u"ArcSin"_s, upper, u"Арксинус"_s, rkFloat, {value}, Apply<std::asin>),
        TStRow(90, u"ArcTan"_s, upper, u"Арктангенс"_s, rkFloat, {inRegister}, Apply<std::atan>),
        TStRow(46, u"Rand"_s, random, u"Случайное число"_s, rkFloat, {},
               [](TStCall& call) { call.RetFloat(Random()); }),
        TStRow(47, u"RandG"_s, random, u"Случайное число с гаусовским распределением"_s, rkFloat,
               {{rkFloat, u"Mean"_s, u"Медиана"_s, pmValue}, {rkFloat, u"StdDev"_s, u"Девиация"_s, pmValue}},
               RandomGauss),
        TStRow(41, u"DistLV"_s, u"QXSTPump"_s, u"Расстояние между битами битовой маски"_s, rkInt,
               {{rkLong, u"Mask"_s, u"Исследуемая битовая маска"_s},
                {rkInt, u"I1"_s, u"Граница определяемого диапазона"_s, pmValue},
                {rkInt, u"I2"_s, u"Граница определяемого диапазона"_s, pmValue}},
               FreeBitsBetween),
    };
}
