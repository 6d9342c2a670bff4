// Texts: comparing, taking apart, formatting. A character is one byte of the plant's code page; strings also carry the
// raw frames of instruments.
#include <QCollator>

#include "base/arithmetic.h"
#include "base/format.h"
#include "base/text.h"
#include "blocks/st_library/library.h"

namespace {

// In the order in which people sort texts.
int CompareTexts(const QString& a, const QString& b, bool useCase) {
    // Not the locale of the process: the same program gives the same result on every node.
    thread_local const QCollator russian = [] { return QCollator(QLocale(QLocale::Russian)); }();
    thread_local const QCollator ignoringCase = [] {
        QCollator c(QLocale(QLocale::Russian));
        c.setCaseSensitivity(Qt::CaseInsensitive);
        return c;
    }();
    if (const int order = (useCase ? russian : ignoringCase).compare(a, b)) return order;
    // The collator overlooks control characters, which are all that tells many frames apart.
    return useCase ? To1251(a).compare(To1251(b)) : a.compare(b, Qt::CaseInsensitive);
}

void IntVectToStr(TStCall& call) {
    QByteArray bytes;
    for (const qint16 code : VectorArg<qint16>(call, 1)) {
        if (code < 0 || code > 255) break;
        bytes += char(code);
    }
    call.SetStr(2, From1251(bytes));
}

void SetLength(TStCall& call) {
    QString text = call.Str(1);
    text.resize(Narrow<quint16>(std::max(call.Int(2), 0)), u'\0');
    call.SetStr(1, text);
}

void Swap(TStCall& call) {
    const quint32 v = quint32(call.Int(1));
    call.Ret(qint32((v & 0xFFFF0000) | (v & 0xFF) << 8 | (v >> 8 & 0xFF)));
}

void FormatBlock(TStCall& call) {
    TFB& fb = BlockArg(call, 1);
    std::vector<TFormatArg> values;
    for (int n = 1; n <= fb.FieldCount(); ++n) {
        const TTarget field = fb.Field(n);
        Assert(field.Value && field.Storage != fdtUnknown && field.Storage != fdtFB);
        if (field.Storage == fdtBool)
            values.emplace_back();  // keeps its place, but no directive takes it
        else if (field.Storage == fdtStr)
            values.emplace_back(*static_cast<const QString*>(field.Value));
        else if (field.Storage == fdtFloat)
            values.emplace_back(NumberValue(field.Value, fdtFloat));
        else
            values.emplace_back(IntegerValue(field.Value, field.Storage));
    }
    call.RetStr(FormatArgs(call.Str(2), values));
}

}  // namespace

TStRows TextProcedures() {
    const QString both = u"QXSTStr"_s, upper = u"QXSTStr/"_s, format = u"QXSTFmt/"_s;
    const TStParam character{rkByte, u"RefByte"_s, u"Элемент строки"_s},
        value{rkInt, u"Value"_s, u"Значение"_s, pmValue}, pattern{rkStr, u"Arg"_s, u"Формат"_s, pmValue};
    return {
        TStRow(81, u"StrCompare"_s, upper, u"Сравнение строк"_s, rkInt,
               {{rkStr, u"Str1"_s, u"Строка 1"_s, pmValue},
                {rkStr, u"Str2"_s, u"Строка 2"_s, pmValue},
                {rkBool, u"UseCase"_s, u"Сравнение чувствительно к регистру"_s, pmValue}},
               [](TStCall& call) { call.Ret(CompareTexts(call.Str(1), call.Str(2), call.Bool(3))); }),
        TStRow(82, u"IntVectToStr"_s, upper, u"Преобразование целого вектора в строку"_s, rkNone,
               {{rkFB, u"IntVect"_s, u"Вектор целых"_s, pmRef, fkParamVector, 0, CheckIntVector},
                {rkStr, u"StrRes"_s, u"Строка-результат"_s}},
               IntVectToStr),
        TStRow(56, u"Length"_s, both, u"Длина строки"_s, rkInt, {{rkStr, u"Str"_s, u"Строка"_s, pmValue}},
               [](TStCall& call) { call.Ret(qint32(call.Str(1).size())); }),
        TStRow(57, u"SetLength"_s, both, u"Задать длину строки"_s, rkNone,
               {{rkStr, u"Str"_s, u"Строка"_s}, {rkInt, u"Len"_s, u"Новая длина"_s, pmValue}}, SetLength),
        TStRow(58, u"GetWord"_s, both, u"Взять слово по адресу байта"_s, rkInt, {character},
               [](TStCall& call) { call.Ret(qint32(call.Bytes(1, 2))); }),
        TStRow(59, u"PutWord"_s, both, u"Положить слово по адресу байта"_s, rkNone, {character, value},
               [](TStCall& call) { call.SetBytes(1, 2, Narrow<quint16>(call.Int(2))); }),
        TStRow(60, u"Swap"_s, both, u"Обмен местами Lо и Hi байта"_s, rkInt, {value}, Swap),
        TStRow(77, u"FormatInt"_s, format, u"Форматирование целого значения"_s, rkStr,
               {{rkInt, u"IVal"_s, u"Целое"_s, pmValue}, pattern},
               [](TStCall& call) { call.RetStr(Format(call.Str(2), call.Int(1))); }),
        TStRow(78, u"FormatFlt"_s, format, u"Форматирование вещественного значения"_s, rkStr,
               {{rkFloat, u"FVal"_s, u"Вещественное"_s, pmValue}, pattern},
               [](TStCall& call) { call.RetStr(Format(call.Str(2), call.Float(1))); }),
        TStRow(79, u"FormatFB"_s, format, u"Форматирование ФБ"_s, rkStr, {{rkFB, u"FB"_s, u"Любой ФБ"_s}, pattern},
               FormatBlock),
    };
}
