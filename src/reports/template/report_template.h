// A template as it was read from its XML text (docs/reports.md). Only the listed elements and attributes pass, so
// nothing in a template can name a file.
#pragma once

#include <QPageLayout>

#include "base/errors.h"
#include "reports/pages/filled_report.h"
#include "reports/report_query.h"
#include "reports/template/expression.h"
#include "reports/template/query_text.h"

class EReportTemplate : public EError {
public:
    EReportTemplate(int line, const QString& reason);
    const int Line;
};

struct TTemplateRun {
    TReportRun Fixed;  // of a field, only the style
    std::optional<TReportField> Field = {};
    int Line = 0;
};

struct TTemplateCell {
    TReportCell Fixed;  // without runs
    std::vector<TTemplateRun> Runs = {};
};

struct TTemplateNode {
    enum TKind : quint8 { Row, Table, Walk };  // a paragraph and a page break are rows too

    TKind Kind = Row;
    int Line = 0;
    TReportRow FixedRow = {};  // without cells
    std::vector<TTemplateCell> Cells = {};
    TReportTable FixedTable = {};
    QString Query = {};  // that is walked; empty for the owner's data set
    std::vector<TTemplateNode> Children = {};
};
using TTemplateNodes = std::vector<TTemplateNode>;

struct TTemplateQuery {
    QString Name;
    TReportDatabase Database;
    TQueryText Text;
    int Line;
};

struct TReportTemplate {
    QString Title, Font;
    QPageLayout Page;
    std::vector<TTemplateQuery> Queries;
    TTemplateNodes Header, Body, Footer;

    const TTemplateQuery* FindQuery(QStringView name) const;
};

TReportTemplate ReadReportTemplate(const QByteArray& bytes);  // throws EError, mostly EReportTemplate
void RefuseBinaryTemplate(const QByteArray& bytes);  // that reading's first check, for a template of the old engine
