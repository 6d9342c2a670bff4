#include "reports/template/expression.h"

#include "base/errors.h"
#include "base/format.h"
#include "base/pattern.h"

namespace {

constexpr int deepestCall = 16;

void SkipBlanks(QStringView& text) {
    while (!text.isEmpty() && text.front().isSpace()) text = text.mid(1);
}

bool TakeSign(QStringView& text, QChar sign) {
    SkipBlanks(text);
    if (!text.startsWith(sign)) return false;
    text = text.mid(1);
    return true;
}

QStringView TakeFront(QStringView& text, qsizetype count) {
    return std::exchange(text, text.mid(count)).left(count);
}

// From behind the opening quote; two quotes stand for one.
QString TakeQuoted(QStringView& text) {
    QString literal;
    while (true) {
        const qsizetype quote = text.indexOf(u'\'');
        if (quote < 0) throw EError(u"текст в поле не закрыт кавычкой"_s);
        literal += TakeFront(text, quote);
        text = text.mid(1);
        if (!text.startsWith(u'\'')) return literal;
        literal += TakeFront(text, 1);
    }
}

TReportValue TakeNumber(QStringView& text) {
    qsizetype length = text.startsWith(u'-');
    while (length < text.size() && (text[length].isDigit() || text[length] == u'.')) ++length;
    const QStringView digits = TakeFront(text, length);
    bool isWhole = false;
    if (const qint64 whole = digits.toLongLong(&isWhole); isWhole) return whole;
    if (const auto number = ParseFloat(digits)) return *number;
    throw EError(u"в поле ожидается имя, число или текст в кавычках"_s);
}

TReportExpression TakeExpression(QStringView& text, int depth) {
    if (depth > deepestCall) throw EError(u"слишком много вложенных вызовов"_s);
    if (TakeSign(text, u'\'')) return {.Value = TakeQuoted(text)};
    const QString name = TakeReportName(text).toString();
    if (name.isEmpty()) return {.Value = TakeNumber(text)};
    if (!TakeSign(text, u'(')) return {TReportExpression::Named, name};

    TReportExpression call{TReportExpression::Call, name};
    if (TakeSign(text, u')')) return call;
    do call.Arguments.push_back(TakeExpression(text, depth + 1));
    while (TakeSign(text, u','));
    if (!TakeSign(text, u')')) throw EError(Format(u"в вызове %s нет закрывающей скобки", name));
    if (call.Arguments.size() > MaxReportArguments) throw EError(Format(u"в вызове %s больше трех аргументов", name));
    return call;
}

}  // namespace

QStringView TakeReportName(QStringView& text) {
    if (text.isEmpty() || text.front().isDigit()) return {};
    qsizetype length = 0;
    while (length < text.size() && (text[length].isLetterOrNumber() || text[length] == u'_')) ++length;
    return TakeFront(text, length);
}

TReportField TakeReportField(QStringView& text) {
    TReportField field{TakeExpression(text, 0), {}};
    if (TakeSign(text, u'|') && text.contains(u']'))
        field.Pattern = TakeFront(text, text.indexOf(u']')).trimmed().toString();
    if (!TakeSign(text, u']')) throw EError(u"поле не закрыто скобкой \"]\""_s);
    return field;
}
