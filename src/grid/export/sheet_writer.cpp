// A table as a workbook. The library writes only into a file, so it gets one in a temporary folder.
#include <algorithm>
#include <clocale>
#include <cmath>
#include <map>
#include <xlsxwriter.h>

#include <QScopeGuard>
#include <QTemporaryDir>

#include "base/disk_file.h"
#include "base/format.h"
#include "base/text.h"
#include "grid/export/writers.h"

namespace {

constexpr int sheetRows = 1'048'576, lettersInCell = 32'767;  // limits of the format
constexpr int momentColumnWidth = 150;                        // pixels; in a narrower column a spreadsheet shows "###"

void CheckSheet(lxw_error error) {
    if (error != LXW_NO_ERROR)
        throw EInOutError(
            Format(u"Не удалось создать электронную таблицу: %s", QString::fromUtf8(lxw_strerror(error))));
}

class TWorkbook {
public:
    TWorkbook(const QString& fileName, QByteArray temporaryFolder) {
        lxw_workbook_options options{};
        options.constant_memory = true;
        options.tmpdir = temporaryFolder.data();
        book = workbook_new_opt(QFile::encodeName(fileName).constData(), &options);
        if (!book) CheckSheet(LXW_ERROR_CREATING_XLSX_FILE);
    }
    ~TWorkbook() {
        if (book) workbook_close(book);  // the only way to free it
    }
    TWorkbook(const TWorkbook&) = delete;

    void AddSheet(const std::vector<int>& widths) {
        EndSheet();
        columnWidths = widths;
        sheet = workbook_add_worksheet(book, nullptr);
        if (!sheet) CheckSheet(LXW_ERROR_CREATING_TMPFILE);
    }

    void WriteRow(lxw_row_t at, const TExportRow& row) {
        if (at == 0 && row.Kind == erHead) worksheet_freeze_panes(sheet, 1, 0);
        lxw_col_t column = 0;
        for (const TExportCell& cell : row.Cells) {
            WriteCell(at, column, cell, row.Kind == erHead);
            if (cell.Moment && column < columnWidths.size())
                columnWidths[column] = std::max(columnWidths[column], momentColumnWidth);
            column += cell.Span;
        }
    }

    void Close() {
        EndSheet();
        CheckSheet(workbook_close(std::exchange(book, nullptr)));
    }

private:
    void EndSheet() {
        for (lxw_col_t i = 0; i < columnWidths.size(); ++i)
            CheckSheet(worksheet_set_column_pixels(sheet, i, i, columnWidths[i], nullptr));
    }

    void WriteCell(lxw_row_t row, lxw_col_t column, const TExportCell& cell, bool bold) {
        lxw_format* look = Look(bold, cell.Moment.has_value());
        // A sheet counts its days from the same day as we do.
        if (const auto number = cell.Moment ? cell.Moment : cell.Number; number && std::isfinite(*number))
            CheckSheet(worksheet_write_number(sheet, row, column, *number, look));
        else if (!cell.Text.isEmpty())
            CheckSheet(worksheet_write_string(sheet, row, column, cell.Text.left(lettersInCell).toUtf8().data(), look));
    }

    lxw_format* Look(bool bold, bool moment) {
        lxw_format*& look = looks[{bold, moment}];
        if (look) return look;
        look = workbook_add_format(book);
        if (bold) format_set_bold(look);
        if (moment) format_set_num_format(look, "dd.mm.yyyy hh:mm:ss");
        return look;
    }

    lxw_workbook* book = nullptr;
    lxw_worksheet* sheet = nullptr;
    std::vector<int> columnWidths;  // of this sheet
    std::map<std::pair<bool, bool>, lxw_format*> looks;
};

}  // namespace

QByteArray TableAsSheet(const TExportTable& table) {
    // The library prints numbers by the thread's locale, and a decimal comma would spoil the file.
    static const locale_t plain = newlocale(LC_ALL_MASK, "C.UTF-8", nullptr);
    const auto restore = qScopeGuard([before = uselocale(plain)] { uselocale(before); });

    const QTemporaryDir folder;
    if (!folder.isValid()) throw EInOutError(folder.errorString());
    const QString fileName = folder.filePath(u"table.xlsx"_s);
    TWorkbook book(fileName, QFile::encodeName(folder.path()));
    book.AddSheet(table.Widths);
    for (int i = 0; i < table.RowCount; ++i) {
        if (i > 0 && i % sheetRows == 0) book.AddSheet(table.Widths);
        book.WriteRow(i % sheetRows, table.Row(i));
    }
    book.Close();
    return ReadWholeFile(fileName);
}
