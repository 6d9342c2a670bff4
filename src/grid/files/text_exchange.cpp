#include "grid/files/text_exchange.h"

#include <QHash>

#include "base/ask.h"
#include "base/format.h"

namespace {

QString Quoted(const QStringList& names) {
    return u'"' + names.join(u"\", \""_s) + u'"';
}

// Finds the item that a line speaks of by its fields for the key columns.
class TKeyIndex {
public:
    TKeyIndex(const TItemOrder& order, const TColumnList& fields, const TLocale& locale) : locale(locale) {
        for (size_t i = 0; i < fields.size(); ++i)
            if (fields[i] && (fields[i]->Options & coKeyColumn)) keys.push_back({int(i), fields[i], {}});
        std::sort(keys.begin(), keys.end(),
                  [&](const TKey& a, const TKey& b) { return order.IndexOf(a.Column) < order.IndexOf(b.Column); });
        for (int item = 0; item < order.ItemCount(); ++item) Add(item);
    }

    bool Empty() const { return keys.empty(); }

    void Add(int item) {
        for (TKey& key : keys) key.Items[key.Column->GetDisplayText(item, locale).toCaseFolded()].push_back(item);
    }

    // A key for which the line has no field fits every item, but one key at least must speak.
    int Find(const QStringList& line) const {
        std::vector<const std::vector<int>*> found;
        for (const TKey& key : keys) {
            if (key.Field >= line.size()) continue;
            const auto items = key.Items.constFind(line[key.Field].toCaseFolded());
            if (items == key.Items.constEnd()) return -1;
            found.push_back(&*items);
        }
        if (found.empty()) return -1;
        const auto* fewest = *std::min_element(found.begin(), found.end(),
                                               [](const auto* a, const auto* b) { return a->size() < b->size(); });
        for (int item : *fewest)
            if (std::all_of(found.begin(), found.end(),
                            [&](const auto* items) { return std::binary_search(items->begin(), items->end(), item); }))
                return item;
        return -1;
    }

    QString Describe(int item) const {
        if (keys.empty()) return QString::number(item);
        QStringList texts;
        for (const TKey& key : keys) texts += u'<' + key.Column->GetDisplayText(item, locale) + u'>';
        return texts.join(u' ');
    }

private:
    struct TKey {
        int Field;
        const TColumnData* Column;
        QHash<QString, std::vector<int>> Items;  // by the text, whatever its case
    };
    std::vector<TKey> keys;
    const TLocale& locale;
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
        if (!column) continue;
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

}  // namespace

QStringList ExportLines(const TItemOrder& order, const TColumnList& shown, TCsvKind kind, const TLocale& system) {
    const TLocale locale = CsvLocale(kind, system);
    QStringList lines, fields;
    lines.reserve(order.RowCount() + 1);
    for (const TColumnData* column : shown) fields += column->Caption;
    lines += CsvLine(fields, locale.List);
    for (int row = 0; row < order.RowCount(); ++row) {
        fields.clear();
        for (const TColumnData* column : shown) fields += column->GetDisplayText(order.ItemOfRow(row), locale);
        lines += CsvLine(fields, locale.List);
    }
    return lines;
}

void ImportLines(TItemOrder& order, const TColumnList& shown, TCsvKind kind, const QStringList& lines,
                 const TLocale& system, const TImportRules& rules) try {
    if (!rules.MayEdit) {
        Ask(akWarning, u"Вставка невозможна, потому что редактирование таблицы запрещено"_s, anCancel);
        return;
    }
    if (lines.isEmpty()) return;
    if (const TCsvKind seen = CsvDetectSeparator(kind != ckSystem, lines.join(u'\n'), system); seen != kind) {
        const QString question =
            Format(u"Вы выбрали разделитель %s, а анализ показал, что разделитель %s. Сменить разделитель на %s?",
                   CsvKindName(kind), CsvKindName(seen), CsvKindName(seen));
        if (Ask(akWarning, question, anYes | anNo) == anYes) kind = seen;
    }
    const TLocale locale = CsvLocale(kind, system);
    const TFieldMap map = MapHeader(CsvFields(lines.first(), locale.List), shown);
    TKeyIndex index(order, map.Fields, locale);
    if (index.Empty() && !rules.AddRow) {
        Ask(akWarning,
            u"Вставка невозможна, потому что добавление строк запрещено, а замена невозможна из-за отсутствия ключевых колонок"_s,
            anCancel);
        return;
    }

    int skipped = 0;
    for (qsizetype i = map.HasHeader; i < lines.size(); ++i) {
        const QStringList line = CsvFields(lines[i], locale.List);
        int item = index.Find(line);
        bool added = false;
        if (item < 0 && rules.AddRow) Guarded([&] { added = rules.AddRow(); });
        if (added) item = order.ItemCount() - 1;
        if (item < 0)
            ++skipped;
        else
            ApplyFields(line, map.Fields, item, index, locale);
        if (added) index.Add(item);  // with its key, so that a later line may speak of it
    }
    if (skipped > 0)
        Ask(akWarning, Format(u"Пропушено %d строк из-за невозможности добавления строк в таблицу", skipped));
} catch (const EAbort&) {  // the user said no; what was applied stays
}
