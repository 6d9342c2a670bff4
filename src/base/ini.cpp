#include "base/ini.h"

#include <algorithm>

#include <QStringBuilder>

#include "base/errors.h"
#include "base/text.h"

namespace {

struct TEntry {
    QStringView Name, Value;
};

// No entry: headings, comments and lines without "=".
std::optional<TEntry> Entry(const QString& text) {
    const QStringView line = QStringView(text).trimmed();
    const qsizetype sign = line.indexOf(u'=');
    if (sign <= 0 || line[0] == u'[' || line[0] == u';' || line[0] == u'#') return {};
    return TEntry{line.left(sign).trimmed(), line.mid(sign + 1).trimmed()};
}

qsizetype FindName(const QStringList& lines, QStringView name) {
    for (qsizetype i = 0; i < lines.size(); ++i)
        if (const auto e = Entry(lines[i]); e && SameText(e->Name, name)) return i;
    return -1;
}

bool IsBelow(QStringView section, QStringView above) {
    return section.size() > above.size() && section[above.size()] == u'\\' &&
           SameText(section.left(above.size()), above);
}

bool Quoted(QStringView s) {
    return s.size() >= 2 && (s.front() == u'"' || s.front() == u'\'') && s.front() == s.back();
}

}  // namespace

TIniText::TIniText(const QStringList& lines) {
    for (const QString& line : lines) {
        const QStringView s = QStringView(line).trimmed();
        if (const qsizetype end = s.lastIndexOf(u']'); s.startsWith(u'[') && end > 0)
            sections.push_back({s.mid(1, end - 1).trimmed().toString(), {}});
        (sections.empty() ? head : sections.back().Lines) += line;
    }
}

QStringList TIniText::Lines() const {
    QStringList all = head;
    for (const TSection& s : sections) all += s.Lines;
    return all;
}

TIniText::TSection* TIniText::Find(QStringView section) {
    const auto it = std::ranges::find_if(sections, [&](const TSection& s) { return SameText(s.Name, section); });
    return it == sections.end() ? nullptr : &*it;
}

QStringList TIniText::Sections() const {
    QStringList names;
    for (const TSection& s : sections) names += s.Name;
    return names;
}

QStringList TIniText::Names(QStringView section) const {
    QStringList names;
    if (const TSection* s = Find(section))
        for (const QString& line : s->Lines)
            if (const auto e = Entry(line)) names += e->Name.toString();
    return names;
}

// Quotes around a value belong to the file: they keep blanks at its ends, and quotes that belong to the value.
std::optional<QString> TIniText::Value(QStringView section, QStringView name) const {
    const TSection* s = Find(section);
    const qsizetype at = s ? FindName(s->Lines, name) : -1;
    if (at < 0) return {};
    const QStringView value = Entry(s->Lines[at])->Value;
    return (Quoted(value) ? value.sliced(1, value.size() - 2) : value).toString();
}

void TIniText::SetValue(QStringView section, QStringView name, const QString& value) {
    const QString stored = value != value.trimmed() || Quoted(value) ? QString(u'"' % value % u'"') : value;
    const QString line = name % u'=' % stored;
    const auto e = Entry(line);
    Assert(e && e->Name == name && !line.contains(u'\n') && !line.contains(u'\r'), u"Недопустимое имя: "_s % name);

    TSection* s = Find(section);
    if (!s) {
        QStringList& above = sections.empty() ? head : sections.back().Lines;
        if (!above.isEmpty() && !above.back().trimmed().isEmpty()) above += QString();
        s = &sections.emplace_back(TSection{section.toString(), {u'[' % section % u']'}});
    }
    qsizetype at = FindName(s->Lines, name);
    if (at >= 0) {
        s->Lines[at] = line;
        return;
    }
    at = s->Lines.size();
    while (at > 1 && s->Lines[at - 1].trimmed().isEmpty()) --at;
    s->Lines.insert(at, line);
}

void TIniText::Remove(QStringView section, QStringView name) {
    TSection* s = Find(section);
    if (const qsizetype at = s ? FindName(s->Lines, name) : -1; at >= 0) s->Lines.removeAt(at);
}

void TIniText::Erase(QStringView section) {
    std::erase_if(sections, [&](const TSection& s) { return SameText(s.Name, section) || IsBelow(s.Name, section); });
}
