// A report with a small database, a folder for its files and a record of the boxes that it opens.
#pragma once

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "base/ask.h"
#include "base/folders.h"
#include "reports/pages/prepared_report.h"
#include "reports/report.h"
#include "support/sqlite_reports.h"

inline TDateTime InJanuary(int day, int hour = 0, int minute = 0) {
    return JoinDateTime({2005, 1, day, hour, minute});
}

// "a|b/c|d": cells and rows.
inline QString RowsText(const std::vector<TReportRow>& rows) {
    QStringList lines;
    for (const TReportRow& row : rows) {
        QStringList cells;
        for (const TReportCell& cell : row.Cells) cells << cell.Text();
        lines << cells.join(u'|');
    }
    return lines.join(u'/');
}

inline QString FailureOf(const std::function<void()>& work) {
    try {
        work();
    } catch (const EError& e) {
        return e.Message;
    }
    return u"no failure"_s;
}

struct TReportDesk : testing::Test {
    TReportDesk() {
        SetSettingsFolder(folder.path());
        report.OnGetValue = [this](const QString& name) { return params.Find(name); };
    }

    // Line 1 of the template begins with the text given.
    void Load(const QString& inside) { report.LoadTemplate((u"<report>"_s + inside + u"</report>"_s).toUtf8()); }
    QString BodyText(const QString& inside) {
        Load(inside);
        const TReport::TPrepared prepared = report.Prepare();
        return prepared ? RowsText(prepared->Filled->Body) : u"nothing"_s;
    }

    // A table of the numbers from 1, below a head.
    void LoadNumbers(int count) {
        params.Set(u"Count"_s, qint64(count));
        Load(
            uR"(<query name="q">WITH RECURSIVE N(I) AS (SELECT 1 UNION ALL SELECT I + 1 FROM N WHERE :Count > I)
                                 SELECT I FROM N</query>
                 <body><table widths="1 1"><thead><tr><td>Номер</td></tr></thead>
                   <rows data="q"><tr><td>[I]</td><td>строка [I].</td></tr></rows></table></body>
                 <footer>Лист [Page] из [TotalPages]</footer>)"_s);
    }

    const QTemporaryDir folder;
    const TReportQueryScope queries{SqliteReportService(u":memory:"_s)};
    QStringList boxes;
    TAnswer answer = anOk;
    const TAskScope asking{[this](TAskKind, const QString& text, int) {
        boxes << text;
        return answer;
    }};
    TParams params;
    TReport report;
};
