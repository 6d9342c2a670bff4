// The text of an ini file: "[section]" lines, each followed by its "name=value" lines. Sections and names compare
// without case. A line stays exactly as it was read until its own value changes, so order, comments, spelling and
// values with commas, semicolons or backslashes survive a save.
#pragma once

#include <optional>
#include <vector>

#include <QStringList>

class TIniText {
public:
    TIniText() = default;
    explicit TIniText(const QStringList& lines);
    QStringList Lines() const;

    QStringList Sections() const;
    QStringList Names(QStringView section) const;  // in file order, comments left out
    std::optional<QString> Value(QStringView section, QStringView name) const;
    void SetValue(QStringView section, QStringView name, const QString& value);
    void Remove(QStringView section, QStringView name);
    void Erase(QStringView section);  // with the sections "section\..." below it

private:
    struct TSection {
        QString Name;
        QStringList Lines;  // the heading first
    };
    TSection* Find(QStringView section);
    const TSection* Find(QStringView section) const { return const_cast<TIniText*>(this)->Find(section); }

    QStringList head;  // what stands before the first heading
    std::vector<TSection> sections;
};
