#include "grid/files/mark_file.h"

#include <QHash>
#include <QSet>

#include "base/csv.h"
#include "base/format.h"
#include "base/text_stream.h"
#include "grid/model/item_order.h"

namespace {

const QString heading = u"TListGrid mark file v1.3"_s;

bool AsText(const TColumnData& column, const TCellData& cell) {
    return (column.Options & coSaveEnumAsString) && (cell.DataType == cdtEnum || cell.DataType == cdtLongEnum);
}

// The text by which a key value of the file and one of the list are compared. Characters that the file cannot hold are
// lost on both sides alike.
QString Token(const TColumnData& column, const TCellData& cell) {
    return From1251(To1251(ControlCharsToSpaces(column.CellDataToKeyText(cell)))) + u'\n';
}

// The stream is a copy: the lines are only counted.
qint64 LinesLeft(TTextStream in) {
    qint64 count = 0;
    for (QString line; in.ReadLn(line);) ++count;
    return count;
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

    const QString lineEnd = u"\r\n"_s;
    QString records, record;
    QSet<QString> known;
    known.reserve(order.Marks.Count());
    TItemOrder::TKeyCells cells;
    for (const TMark& mark : order.Marks) {
        cells.clear();
        if (order.OnGetMarkCellDatas)
            order.OnGetMarkCellDatas(mark, keys, cells);
        else
            for (const TColumnData* column : keys) cells.push_back(column->GetCellData(mark.Item));
        cells.resize(keys.size());
        record.resize(0);
        for (int number : {mark.SubRow, mark.Column}) record.append(QString::number(number)).append(lineEnd);
        for (size_t i = 0; i < keys.size(); ++i) {
            QString key =
                AsText(*keys[i], cells[i]) ? keys[i]->GetCellText(cells[i], {}) : keys[i]->CellDataToKeyText(cells[i]);
            record.append(ControlCharsToSpaces(std::move(key))).append(lineEnd);
        }
        const qsizetype before = known.size();
        known.insert(record.toCaseFolded());
        if (known.size() > before) records += record;
    }

    QStringList head{heading, QString::number(keys.size())};
    for (const TColumnData* column : keys) head += column->Ident;
    head += QString::number(known.size());
    return To1251(head.join(lineEnd) + lineEnd) + To1251(records);
}

TLoadMarks LoadMarks(TItemOrder& order, const QByteArray& file) {
    TTextStream in(file);
    QString line;
    if (!in.ReadLn(line)) return lmNothing;
    if (line != heading) throw EGridError(u"Неверный формат списка маркированных"_s);

    int keyCount = 0, recordCount = 0;
    if (!in.ReadInt(keyCount) || keyCount < 0 || LinesLeft(in) <= keyCount)
        throw EGridError(u"Список маркированных оборван"_s);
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
    if (const qint64 whole = LinesLeft(in) / (keyCount + 2); whole < recordCount)
        throw EGridError(Format(u"Список маркированных оборван: в файле %d записей из %d", whole, recordCount));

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
