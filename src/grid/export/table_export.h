// A table of texts as a file for another program: a sheet, a document, plain text, separated values or a web page.
// Lists and reports share these writers. A text is always a text in the file, never markup or a formula.
//
//   TExportTable table{.Widths = {120, 300}, .RowCount = n};
//   table.Row = [&](int i) { return TExportRow{{{.Text = names[i]}, {.Text = texts[i]}}}; };
//   ExportTable(table, efSheet, fileName);
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QString>

#include "base/datetime.h"

struct TExportCell {
    QString Text = {};
    Qt::AlignmentFlag Alignment = Qt::AlignLeft;  // or AlignRight, AlignHCenter
    int Span = 1;                                 // columns that it takes

    // What a sheet gets in place of the text, so that it can be summed and sorted there.
    std::optional<double> Number = {};
    std::optional<TDateTime> Moment = {};
};

enum TExportRowKind : quint8 {
    erBody,
    erHead,       // captions of the columns
    erParagraph,  // its only cell is a line of text outside the ruled table
};

struct TExportRow {
    std::vector<TExportCell> Cells;
    TExportRowKind Kind = erBody;
};

// Rows are asked for one by one, some formats twice, so that a long list is never copied whole.
struct TExportTable {
    QString Title = {};       // of the document; it is no row
    std::vector<int> Widths;  // of the columns, in pixels
    int RowCount = 0;
    std::function<TExportRow(int row)> Row = {};
};

enum TExportFormat : quint8 { efSheet, efRtf, efText, efCsv, efHtml, ExportFormatCount };

QString ExportCaption(TExportFormat format);    // for menus
QString ExportExtension(TExportFormat format);  // "xlsx"
QString ExportFileKind(TExportFormat format);   // for file dialogs: "Текст (*.txt)"

// Writes the file whole or leaves the old one. Throws EInOutError, and whatever Row throws.
void ExportTable(const TExportTable& table, TExportFormat format, const QString& fileName);

// Windows-1251 where it holds every character; else UTF-8 with the mark by which spreadsheets know it.
class TTextFileBytes {
public:
    QByteArray Bytes;
    void Append(QStringView text);

private:
    bool isUtf8 = false;
};
QByteArray TextFileBytes(const QString& text);
