#include "grid/files/mark_file.h"

#include <QHash>
#include <QSet>

#include "base/text_stream.h"
#include "grid/model/item_order.h"

namespace {

const QString heading = u"TListGrid mark file v1.3"_s;

bool AsText(const TColumnData& column, const TCellData& cell) {
    return (column.Options & coSaveEnumAsString) && (cell.DataType == cdtEnum || cell.DataType == cdtLongEnum);
}

// A value takes one line of the file, so it must not hold a line end.
QString OneLine(QString text) {
    for (QChar& c : text)
        if (c < u' ') c = u' ';
    return text;
}

// What two values of a key column have in common when they name the same item. The file holds one byte a character, so
// what it cannot hold is not compared.
QString Token(const TColumnData& column, const TCellData& cell) {
    return From1251(To1251(OneLine(column.CellDataToKeyText(cell)))) + u'\n';
}

TCellData ReadKey(const TColumnData& column, const QString& line) {
    if (!AsText(column, TCellData::Empty(column.DataType)) || column.OnStringToData || line.isEmpty())
        return column.KeyTextToCellData(line);
    return {column.FindEnumValue(line, true), column.DataType};
}

std::vector<TColumnData*> KeyColumns(const TItemOrder& order) {
    std::vector<TColumnData*> keys;
    for (int i = 0; i < order.ColumnCount(); ++i)
        if (order.Column(i).Options & coKeyColumn) keys.push_back(&order.Column(i));
    return keys;
}

}  // namespace

QByteArray SaveMarks(TItemOrder& order) {
    if (order.Marks.Count() == 0) return {};
    std::vector<TColumnData*> keys = KeyColumns(order);
    if (order.OnMarkKeyColumns) order.OnMarkKeyColumns(keys);
    if (keys.empty()) throw EGridError(u"Не определено ни одной ключевой колонки"_s);

    QStringList records;
    QSet<QString> known;
    for (const TMark& mark : order.Marks) {
        TItemOrder::TKeyCells cells;
        if (order.OnGetMarkCellDatas)
            order.OnGetMarkCellDatas(mark, keys, cells);
        else
            for (const TColumnData* column : keys) cells.push_back(column->GetCellData(mark.Item));
        cells.resize(keys.size());
        QStringList record{QString::number(mark.SubRow), QString::number(mark.Column)};
        for (size_t i = 0; i < keys.size(); ++i)
            record += OneLine(AsText(*keys[i], cells[i]) ? keys[i]->GetCellText(cells[i], {})
                                                         : keys[i]->CellDataToKeyText(cells[i]));
        const qsizetype before = known.size();
        known.insert(record.join(u'\n').toCaseFolded());
        if (known.size() > before) records += record;
    }

    QStringList lines{heading, QString::number(keys.size())};
    for (const TColumnData* column : keys) lines += column->Ident;
    lines += QString::number(known.size());
    lines += records;
    return To1251(lines.join(u"\r\n"_s) + u"\r\n"_s);
}

TLoadMarks LoadMarks(TItemOrder& order, const QByteArray& file) {
    TTextStream in(file);
    QString line;
    if (!in.ReadLn(line)) return lmNothing;
    if (line != heading) throw EGridError(u"Неверный формат списка маркированных"_s);

    int keyCount = 0, recordCount = 0;
    in.ReadInt(keyCount);
    std::vector<TColumnData*> keys;  // as the file has them; nullptr for a column that this list lacks
    for (int i = 0; i < keyCount && in.ReadLn(line); ++i) {
        TColumnData* found = nullptr;
        for (int c = order.ColumnCount() - 1; c >= 0; --c)
            if (SameText(order.Column(c).Ident, line)) found = &order.Column(c);
        keys.push_back(found);
    }
    if (order.OnMarkKeyColumns) order.OnMarkKeyColumns(keys);
    std::vector<TColumnData*> used = keys;
    std::erase(used, nullptr);
    if (used.empty()) return lmNoColumns;
    in.ReadInt(recordCount);

    struct TCell {
        int SubRow, Column;
    };
    QHash<QString, TCell> wanted;
    const int before = order.Marks.Count();
    for (int i = 0; i < recordCount && !in.Eof(); ++i) {
        QStringList record;
        for (size_t n = 0; n < keys.size() + 2 && in.ReadLn(line); ++n) record += line;
        if (record.size() != qsizetype(keys.size()) + 2) break;
        bool rowOk = false, columnOk = false;
        const TCell cell{record[0].toInt(&rowOk), record[1].toInt(&columnOk)};
        if (!rowOk || !columnOk || cell.Column < 0 || cell.Column >= order.ColumnCount()) continue;
        try {
            TItemOrder::TKeyCells cells;
            QString name;
            for (size_t n = 0; n < keys.size(); ++n) {
                if (!keys[n]) continue;
                cells.push_back(ReadKey(*keys[n], record[qsizetype(n) + 2]));
                name += Token(*keys[n], cells.back());
            }
            if (order.OnSetMarkCellDatas)
                order.OnSetMarkCellDatas(cell.SubRow, cell.Column, cells);
            else if (!wanted.contains(name))
                wanted.insert(name, cell);
        } catch (const EError&) {  // one unreadable record does not spoil the others
        }
    }

    bool matched = bool(order.OnSetMarkCellDatas);
    for (int item = 0; item < order.ItemCount() && !wanted.isEmpty(); ++item) {
        QString name;
        for (const TColumnData* column : used) name += Token(*column, column->GetCellData(item));
        const auto cell = wanted.constFind(name);
        if (cell == wanted.constEnd()) continue;
        matched = true;
        if (cell->SubRow >= 0 && cell->SubRow < order.RowsOfItem(item)) order.AddMark(item, cell->Column, cell->SubRow);
    }
    return !matched ? lmNoItems : order.Marks.Count() == before ? lmAllMarked : lmMarked;
}
