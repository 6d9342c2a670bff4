// The two formats without markup: columns lined up with blanks, and separated values.
#include <algorithm>

#include "base/csv.h"
#include "base/pattern.h"
#include "base/text.h"
#include "grid/export/writers.h"

namespace {

constexpr int columnGap = 2;  // blanks

// Of each column, with its gap. A cell that spans several columns widens none of them.
std::vector<qsizetype> LettersOfColumns(const TExportTable& table) {
    std::vector<qsizetype> letters;
    for (int i = 0; i < table.RowCount; ++i) {
        const TExportRow row = table.Row(i);
        if (row.Kind == erParagraph) continue;
        size_t column = 0;
        for (const TExportCell& cell : row.Cells) {
            column += cell.Span;
            if (column > letters.size()) letters.resize(column, columnGap);
            if (cell.Span == 1) letters[column - 1] = std::max(letters[column - 1], cell.Text.size() + columnGap);
        }
    }
    return letters;
}

QString LinedUp(const TExportRow& row, const std::vector<qsizetype>& letters) {
    QString line;
    size_t column = 0;
    for (const TExportCell& cell : row.Cells) {
        qsizetype room = -columnGap;
        for (const size_t end = column + cell.Span; column < std::min(end, letters.size());) room += letters[column++];
        const QString text = ControlCharsToSpaces(cell.Text);
        const bool right = cell.Alignment == Qt::AlignRight && row.Kind != erParagraph;
        line += (right ? text.rightJustified(room) : text.leftJustified(room)) + QString(columnGap, u' ');
    }
    while (line.endsWith(u' ')) line.chop(1);
    return line;
}

// A spreadsheet would run a field that begins like a formula. A signed number is harmless.
QString NeverFormula(const QString& text) {
    const QStringView start = QStringView(text).trimmed();
    if (start.isEmpty() || !QStringView(u"=+-@").contains(start.front())) return text;
    const bool isNumber = ParseFloat(text) || ParseFloat(text, {.Decimal = u','});
    return isNumber ? text : u'\'' + text;
}

}  // namespace

QByteArray TableAsText(const TExportTable& table) {
    const std::vector<qsizetype> letters = LettersOfColumns(table);
    QString text;
    for (int i = 0; i < table.RowCount; ++i) text += LinedUp(table.Row(i), letters) + u"\r\n"_s;
    return TextFileBytes(text);
}

QByteArray TableAsCsv(const TExportTable& table) {
    QString text;
    for (int i = 0; i < table.RowCount; ++i) {
        QStringList fields;
        for (const TExportRow row = table.Row(i); const TExportCell& cell : row.Cells) {
            fields += NeverFormula(cell.Text);
            fields.resize(fields.size() + cell.Span - 1);
        }
        text += CsvLine(fields, u';') + u"\r\n"_s;
    }
    return TextFileBytes(text);
}
