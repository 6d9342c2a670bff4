#include "reports/template/query_text.h"

#include <algorithm>

#include <QRegularExpression>

#include "base/errors.h"
#include "base/format.h"
#include "base/text.h"
#include "reports/template/expression.h"

namespace {

// A statement may begin with WITH and go on with one of these; SELECT ... INTO makes a table.
constexpr QStringView writingWords[] = {u"INSERT", u"UPDATE", u"DELETE", u"MERGE", u"INTO"};

// Takes what lies between two marks off the front of the text, with the marks.
QStringView TakeEnclosed(QStringView& text, QStringView opening, QStringView closing) {
    if (!text.startsWith(opening)) return {};
    const qsizetype end = text.indexOf(closing, opening.size());
    if (end < 0) throw EError(Format(u"в запросе не закрыто %s", opening));
    return std::exchange(text, text.mid(end + closing.size())).left(end + closing.size());
}

// Comments are dropped: Qt looks for the places of values in them too.
bool SkipComment(QStringView& text) {
    return !TakeEnclosed(text, u"--", u"\n").isEmpty() || !TakeEnclosed(text, u"/*", u"*/").isEmpty();
}

void TakeSqlToken(QStringView& text, TQueryText& query) {
    const qsizetype before = text.size();
    query.Sql += TakeEnclosed(text, u"'", u"'");
    query.Sql += TakeEnclosed(text, u"\"", u"\"");
    if (text.size() < before) return;

    if (const QStringView word = TakeReportName(text); !word.isEmpty()) {
        if (std::ranges::any_of(writingWords, [&](QStringView w) { return SameText(w, word); }))
            throw EError(Format(u"запрос может только читать, а в нем стоит %s", word));
        query.Sql += word;
        return;
    }
    const QStringView sign = text.left(text.startsWith(u"::") ? 2 : 1);
    text = text.mid(sign.size());
    if (sign == u"?") throw EError(u"значение в запросе называют по имени: \":Имя\""_s);
    const QStringView name = sign == u":" ? TakeReportName(text) : QStringView();
    if (!name.isEmpty()) query.Names << name.toString();
    query.Sql += name.isEmpty() ? sign : QStringView(u"?");
}

// Firebird's counters stand outside every transaction, so no rollback takes their step back. Like ";", these words are
// looked for between quotes too.
void RefuseCounters(const QString& sql) {
    static const QRegularExpression counter(uR"((?<![A-Z_])(GEN_ID\b|NEXT\b\s*(VALUE\b|/\*|--)))"_s,
                                            QRegularExpression::CaseInsensitiveOption);
    if (const QRegularExpressionMatch found = counter.match(sql); found.hasMatch())
        throw EError(Format(u"запрос может только читать, а в нем стоит %s", found.captured()));
}

}  // namespace

TQueryText ReadQueryText(QStringView text) {
    TQueryText query;
    const QString lines = text.toString() + u'\n';
    for (QStringView rest = lines; !rest.isEmpty();)
        if (SkipComment(rest))
            query.Sql += u' ';
        else
            TakeSqlToken(rest, query);

    query.Sql = query.Sql.trimmed();
    if (query.Sql.endsWith(u';')) query.Sql.chop(1);
    // Not even between quotes: each database has its own idea of where a quoted text ends.
    if (query.Sql.contains(u';'))
        throw EError(u"запрос состоит из одного оператора, знака \";\" в нем быть не должно"_s);
    RefuseCounters(query.Sql);
    QStringView start = query.Sql;
    const QStringView verb = TakeReportName(start);
    if (!SameText(verb, u"SELECT") && !SameText(verb, u"WITH")) throw EError(u"запрос начинается с SELECT или WITH"_s);
    return query;
}
