#include "grid/files/text_exchange.h"

#include <bit>

#include <QHashFunctions>

#include "base/ask.h"
#include "base/format.h"

namespace {

QString Quoted(const QStringList& names) {
    return u'"' + names.join(u"\", \""_s) + u'"';
}

// Names numbered in the order of their coming, and for each name its first number. The hash table is one flat array:
// for a million rows QHash took longer than all the rest of an import, waiting for memory.
class TNameTable {
public:
    // -1 for none. A file mostly lists the rows in their own order, so the one after the last is tried first.
    int Find(const QString& name) {
        const bool next = last + 1 < Count() && isFirst[last + 1] && names[last + 1] == name;
        return last = next ? last + 1 : table[Place(name, quint32(qHash(name)))].Number;
    }

    // Many names are entered in a loop of their own, in which the processor waits for several places at once.
    template <class TNameOf>
    void AddUpTo(int count, TNameOf nameOf) {
        while (Count() < count) names.push_back(nameOf(Count()));
        if (names.size() * 2 > table.size()) {
            table.assign(std::bit_ceil(names.size() * 3), {});
            isFirst.clear();
        }
        while (isFirst.size() < names.size()) {
            const QString& name = names[isFirst.size()];
            const auto hash = quint32(qHash(name));
            TEntry& entry = table[Place(name, hash)];
            const bool isNew = entry.Number < 0;
            if (isNew) entry = {hash, int(isFirst.size())};
            isFirst.push_back(isNew);
        }
    }

private:
    struct TEntry {
        quint32 Hash = 0;
        int Number = -1;
    };

    int Count() const { return int(names.size()); }

    // Where the name stands, or the free place where it would.
    size_t Place(const QString& name, quint32 hash) const {
        const size_t mask = table.size() - 1;
        size_t at = hash & mask;
        while (table[at].Number >= 0 && (table[at].Hash != hash || names[table[at].Number] != name))
            at = (at + 1) & mask;
        return at;
    }

    std::vector<QString> names;
    std::vector<bool> isFirst;  // no earlier name equals this one
    int last = -1;
    std::vector<TEntry> table = std::vector<TEntry>(128);  // a power of two, at most half full
};

// Finds the item that a line names by its fields for the key columns.
class TKeyIndex {
public:
    TKeyIndex(const TItemOrder& order, const TColumnList& fields, const TLocale& locale)
        : order(order), locale(locale) {
        for (size_t i = 0; i < fields.size(); ++i)
            if (fields[i] && (fields[i]->Options & coKeyColumn)) keys.push_back({int(i), fields[i]});
        tables.resize(keys.size());
    }

    bool Empty() const { return keys.empty(); }

    // A key for which the line has no field fits every item, but the line must hold at least one key.
    int Find(const QStringList& line) {
        const size_t held = std::ranges::count_if(keys, [&](const TKey& key) { return key.Field < line.size(); });
        if (held == 0) return -1;
        TNameTable& table = tables[held - 1];
        // Rows that earlier lines have added are entered too.
        table.AddUpTo(order.ItemCount(), [&](int item) {
            return Name(held, [&](const TKey& key) { return key.Column->GetDisplayText(item, locale); });
        });
        return table.Find(Name(held, [&](const TKey& key) { return line[key.Field]; }));
    }

    QString Describe(int item) const {
        QStringList texts;
        for (int i = 0; i < order.ColumnCount(); ++i)
            if (std::ranges::count(keys, &order.Column(i), &TKey::Column) > 0)
                texts += u'<' + order.Column(i).GetDisplayText(item, locale) + u'>';
        return keys.empty() ? QString::number(item) : texts.join(u' ');
    }

private:
    struct TKey {
        int Field;
        const TColumnData* Column;
    };

    // The texts of the first keys as one, without case.
    template <class TTextOf>
    QString Name(size_t count, TTextOf textOf) const {
        QString name = textOf(keys[0]);
        for (size_t i = 1; i < count; ++i) name += u'\n' + textOf(keys[i]);
        return std::move(name).toCaseFolded();
    }

    const TItemOrder& order;
    const TLocale& locale;
    std::vector<TKey> keys;          // in the order of their fields
    std::vector<TNameTable> tables;  // for lines that hold one key, two keys ...; each is filled when first needed
};

// Which column each field goes to. Without a line of captions the fields follow the columns as they are shown.
struct TFieldMap {
    TColumnList Fields;  // nullptr for a field without column
    bool HasHeader = false;
};

TFieldMap MapHeader(const QStringList& line, const TColumnList& shown) {
    const auto find = [&](const TColumnList& columns, const QString& caption) {
        return std::find_if(columns.begin(), columns.end(),
                            [&](const TColumnData* c) { return c && SameText(c->Caption, caption); });
    };
    TFieldMap map{shown, false};
    map.HasHeader =
        std::any_of(line.begin(), line.end(), [&](const QString& field) { return find(shown, field) != shown.end(); });
    if (!map.HasHeader) return map;

    TColumnList left = shown;
    QStringList missing, matched;
    map.Fields.clear();
    for (const QString& field : line) {
        const auto it = find(left, field);
        const bool found = it != left.end();
        (found ? matched : missing) += field;
        map.Fields.push_back(found ? std::exchange(left[it - left.begin()], nullptr) : nullptr);
    }
    if (!missing.isEmpty()) {
        const QString question = Format(u"Колонки %s в таблице отсутствуют. Выполнить вставку по колонкам %s?",
                                        Quoted(missing), Quoted(matched));
        if (Ask(akWarning, question, anYes | anNo) != anYes) throw EAbort();
    }
    return map;
}

void ApplyFields(const QStringList& line, const TColumnList& fields, int item, const TKeyIndex& index,
                 const TLocale& locale) {
    for (qsizetype i = 0; i < std::min<qsizetype>(line.size(), qsizetype(fields.size())); ++i) {
        TColumnData* column = fields[i];
        if (!column || column->Options & coOrder) continue;
        try {
            if (column->CanEdit(item) && column->GetDisplayText(item, locale) != line[i])
                column->SetEditText(item, line[i], locale);
        } catch (const EAbort&) {
        } catch (const EError& e) {
            const QString question =
                Format(u"Неверное значение (%s) в колонке \"%s\" строки %s: %s Продолжать?", line[i], column->Caption,
                       index.Describe(item), e.Message.endsWith(u'.') ? e.Message : e.Message + u'.');
            if (Ask(akError, question, anYes | anNo) != anYes) throw EAbort();
        }
    }
}

// Blank lines at the end are left out: each would add a row.
std::vector<QStringView> TextLines(QStringView text) {
    std::vector<QStringView> lines;
    for (QStringView line : text.tokenize(u'\n')) lines.push_back(line.endsWith(u'\r') ? line.chopped(1) : line);
    while (!lines.empty() && lines.back().trimmed().isEmpty()) lines.pop_back();
    return lines;
}

}  // namespace

void ExportLines(const TItemOrder& order, const TColumnList& shown, TCsvKind kind, const TLocale& system,
                 const std::function<void(const QString&)>& take) {
    const TLocale locale = CsvLocale(kind, system);
    QStringList fields;
    for (const TColumnData* column : shown) fields += column->Caption;
    take(CsvLine(fields, locale.List));
    for (int row = 0; row < order.RowCount(); ++row) {
        fields.clear();
        for (const TColumnData* column : shown) fields += column->GetDisplayText(order.ItemOfRow(row), locale);
        take(CsvLine(fields, locale.List));
    }
}

QStringList ExportLines(const TItemOrder& order, const TColumnList& shown, TCsvKind kind, const TLocale& system) {
    QStringList lines;
    ExportLines(order, shown, kind, system, [&lines](const QString& line) { lines += line; });
    return lines;
}

void ImportLines(TItemOrder& order, const TColumnList& shown, TCsvKind kind, QStringView text, const TLocale& system,
                 const TImportRules& rules) try {
    if (!rules.MayEdit) {
        Ask(akWarning, u"Вставка невозможна, потому что редактирование таблицы запрещено"_s, anCancel);
        return;
    }
    const std::vector<QStringView> lines = TextLines(text);
    if (lines.empty()) return;
    if (const TCsvKind seen = CsvDetectSeparator(kind != ckSystem, text, system); seen != kind) {
        const QString question =
            Format(u"Вы выбрали разделитель %s, а анализ показал, что разделитель %s. Сменить разделитель на %s?",
                   CsvKindName(kind), CsvKindName(seen), CsvKindName(seen));
        if (Ask(akWarning, question, anYes | anNo) == anYes) kind = seen;
    }
    const TLocale locale = CsvLocale(kind, system);
    const TFieldMap map = MapHeader(CsvFields(lines.front(), locale.List), shown);
    TKeyIndex index(order, map.Fields, locale);
    if (index.Empty() && !rules.AddRow) {
        Ask(akWarning,
            u"Вставка невозможна, потому что добавление строк запрещено, а замена невозможна из-за отсутствия ключевых колонок"_s,
            anCancel);
        return;
    }

    int skipped = 0;
    for (size_t i = map.HasHeader; i < lines.size(); ++i) {
        const QStringList line = CsvFields(lines[i], locale.List);
        int item = index.Find(line);
        bool added = false;
        if (item < 0 && rules.AddRow) Guarded([&] { added = rules.AddRow(); });
        if (added) item = order.ItemCount() - 1;
        if (item < 0)
            ++skipped;
        else
            ApplyFields(line, map.Fields, item, index, locale);
    }
    if (skipped > 0)
        Ask(akWarning, Format(u"Пропушено %d строк из-за невозможности добавления строк в таблицу", skipped));
} catch (const EAbort&) {  // the user said no; what was applied stays
}
