#include "base/csv.h"

#include <algorithm>

QString CsvKindName(TCsvKind kind) {
    static const QString names[] = {u"<System>"_s, u"<Tab>"_s, u"<;>"_s, u"<,>"_s};
    return names[kind];
}

TLocale CsvLocale(TCsvKind kind, const TLocale& system) {
    TLocale locale = system;
    if (kind == ckTab) locale.List = u'\t';
    if (kind == ckSemicolon) locale.List = u';', locale.Decimal = u',';
    if (kind == ckComma) locale.List = u',', locale.Decimal = u'.';
    return locale;
}

TCsvKind CsvDetectSeparator(bool exact, QStringView text, const TLocale& system) {
    qsizetype tabs = 0, commas = 0, semicolons = 0, own = 0;
    for (const QChar c : text)
        tabs += c == u'\t', commas += c == u',', semicolons += c == u';', own += c == system.List;
    const bool known = system.List == u'\t' || system.List == u',' || system.List == u';';
    if (own >= std::max({tabs, commas, semicolons}) && !(exact && known)) return ckSystem;
    if (tabs >= commas && tabs >= semicolons) return ckTab;
    return commas > semicolons ? ckComma : ckSemicolon;
}

namespace {

// more: a separator ended the field, so another field follows, be it an empty one.
QString NextField(QStringView line, qsizetype& pos, QChar separator, bool& more) {
    constexpr QChar quote = u'"';
    const bool quoted = pos < line.size() && line[pos] == quote;
    const qsizetype start = pos;
    bool inside = false;
    for (; pos < line.size() && (inside || line[pos] != separator); ++pos)
        if (quoted && line[pos] == quote) inside = !inside;
    QStringView field = line.sliced(start, pos - start);
    more = pos < line.size();
    if (more) ++pos;
    if (!quoted) return field.trimmed().toString();
    field = field.mid(1);
    if (!inside && field.endsWith(quote)) field.chop(1);
    return field.toString().replace(QString(2, quote), QString(quote));
}

}  // namespace

QStringList CsvFields(QStringView line, QChar separator) {
    QStringList fields;
    fields.reserve(16);
    qsizetype pos = 0;
    for (bool more = true; more;) fields += NextField(line, pos, separator, more);
    return fields;
}

QString ControlCharsToSpaces(QString text) {
    const auto isControl = [](QChar c) { return c < u' '; };
    if (std::any_of(text.cbegin(), text.cend(), isControl)) std::replace_if(text.begin(), text.end(), isControl, u' ');
    return text;
}

QString CsvLine(const QStringList& fields, QChar separator) {
    qsizetype size = 0;
    for (const QString& field : fields) size += field.size() + 1;
    QString line;
    line.reserve(size);
    for (const QString& given : fields) {
        if (&given != &fields.first()) line += separator;
        QString field = ControlCharsToSpaces(given);
        if (field.contains(separator) || field.contains(u'"') || field.startsWith(u' ') || field.endsWith(u' '))
            field = u'"' + field.replace(u"\""_s, u"\"\""_s) + u'"';
        line += field;
    }
    return line;
}
