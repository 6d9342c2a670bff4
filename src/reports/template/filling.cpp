#include "reports/template/filling.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include <QScopeGuard>

#include "base/format.h"
#include "base/text.h"
#include "reports/progress.h"
#include "reports/template/functions.h"
#include "reports/template/report_template.h"

namespace {

// A value keeps its lines; the other control characters have no place on paper, nor in a saved report.
QString Printable(QString text) {
    const auto isUnfit = [](QChar c) { return c < u' ' && c != u'\n'; };
    if (std::none_of(text.cbegin(), text.cend(), isUnfit)) return text;
    text.replace(u"\r\n"_s, u"\n"_s);
    std::replace_if(text.begin(), text.end(), isUnfit, u' ');
    return text;
}

// Gives what the work throws the line of the template.
template <class F>
auto AtLine(int line, const F& work) {
    try {
        return work();
    } catch (const EAbort&) {
        throw;
    } catch (const EError& e) {
        throw EReportTemplate(line, e.Message);
    }
}

class TReportFiller {
public:
    TReportFiller(const TReportTemplate& source, const TReportHandlers& owner, TReportProgress& progress)
        : source(source), owner(owner), progress(progress) {}

    TFilledReport Fill() {
        report.Title = source.Title;
        report.Font = source.Font;
        report.Page = source.Page;
        // The body comes first, so that the header can show an interval that the body has asked for.
        Fill(source.Body, report.Body);
        report.IsEmpty = hasWalked && !hasData;
        Fill(source.Header, report.Header);
        Fill(source.Footer, report.Footer);
        return std::move(report);
    }

private:
    struct TCursorOnRows {
        const QStringList* Columns;
        const QVariantList* Row;
    };

    void Fill(const TTemplateNodes& nodes, std::vector<TReportRow>& rows) {
        for (const TTemplateNode& node : nodes) switch (node.Kind) {
                case TTemplateNode::Row: AddRow(node, rows); break;
                case TTemplateNode::Table: AddTable(node, rows); break;
                case TTemplateNode::Walk:
                    hasWalked = true;
                    node.Query.isEmpty() ? WalkOwner(node, rows) : WalkQuery(node, rows);
            }
    }

    void AddTable(const TTemplateNode& node, std::vector<TReportRow>& rows) {
        const TScoped inside(table, int(report.Tables.size()));
        report.Tables.push_back(node.FixedTable);
        Fill(node.Children, rows);
    }

    void AddRow(const TTemplateNode& node, std::vector<TReportRow>& rows) {
        TReportRow row = node.FixedRow;
        row.Table = table;
        row.Cells.reserve(node.Cells.size());
        for (const TTemplateCell& cell : node.Cells) row.Cells.push_back(FilledCell(cell));
        rows.push_back(std::move(row));
        progress.Step(rpFilling, qint64(rows.size()));
    }

    TReportCell FilledCell(const TTemplateCell& from) {
        TReportCell cell = from.Fixed;
        for (const TTemplateRun& run : from.Runs) {
            cell.Runs.push_back(run.Fixed);
            if (!run.Field) continue;
            AtLine(run.Line, [&] {
                const TReportValue value = ValueForPattern(Evaluate(run.Field->Expression), run.Field->Pattern);
                cell.Runs.back().Text = Printable(ReportValueText(value, run.Field->Pattern));
                if (from.Runs.size() == 1) KeepNumber(value, cell);
            });
        }
        return cell;
    }

    static void KeepNumber(const TReportValue& value, TReportCell& cell) {
        if (std::holds_alternative<QString>(value) || std::holds_alternative<std::monostate>(value)) return;
        if (const double number = ReportValueNumber(value); std::isfinite(number)) cell.Number = number;
        cell.IsMoment = std::holds_alternative<TReportMoment>(value);
    }

    void FillForRow(const TTemplateNode& walk, std::vector<TReportRow>& rows) {
        hasData = true;
        Fill(walk.Children, rows);
        progress.Step(rpFilling, qint64(rows.size()));  // also when it has added nothing
    }

    void WalkOwner(const TTemplateNode& node, std::vector<TReportRow>& rows) {
        if (!owner.OnCheckEOF || !owner.OnNext)
            throw EReportTemplate(node.Line, u"у элемента <rows> не назван запрос (атрибут data)"_s);
        const auto atEnd = [&] {
            progress.Check();
            return owner.OnCheckEOF();
        };
        for (progress.Call(owner.OnFirst); !atEnd(); progress.Call(owner.OnNext)) FillForRow(node, rows);
    }

    void WalkQuery(const TTemplateNode& node, std::vector<TReportRow>& rows) {
        const TTemplateQuery& query = *source.FindQuery(node.Query);
        TReportRows answer = AtLine(query.Line, [&] { return Answer(query); });
        for (QVariantList& row : answer.Rows) {
            // Queries within queries multiply.
            if (++rowsWalked > MostSqlRows)
                throw EReportTemplate(node.Line,
                                      Format(u"в отчете больше %d строк: уточните условия запросов", MostSqlRows));
            cursors.push_back({&answer.Columns, &row});
            FillForRow(node, rows);
            cursors.pop_back();
            row = {};  // a long answer and its report need not both be held whole
        }
    }

    TReportRows Answer(const TTemplateQuery& from) {
        using namespace std::chrono_literals;
        TReportQuery query{from.Database, from.Text.Sql, {}};
        for (const QString& name : from.Text.Names) query.Values << ValueForSql(ValueNamed(name));
        const auto letGo = qScopeGuard([&] { *query.Cancelled = true; });
        std::future<TReportRows> answer = StartReportQuery(query);
        while (answer.wait_for(10ms) == std::future_status::timeout) progress.Wait(rpQuery);
        try {
            return answer.get();
        } catch (const std::future_error&) {
            throw EError(u"запрос остался без ответа"_s);
        }
    }

    TReportValue Evaluate(const TReportExpression& expression) {
        if (expression.Kind == TReportExpression::Literal) return expression.Value;
        if (expression.Kind == TReportExpression::Named) return ValueNamed(expression.Name);
        TReportArguments arguments;
        for (size_t i = 0; i < expression.Arguments.size(); ++i) arguments[i] = Evaluate(expression.Arguments[i]);
        if (const TReportFunction* function = FindReportFunction(expression.Name)) return function->Call(arguments);
        if (!owner.OnUserFunction) throw EError(Format(u"неизвестная функция %s", expression.Name));
        TReportValue value;
        progress.Call(owner.OnUserFunction, expression.Name, arguments[0], arguments[1], arguments[2], value);
        return value;
    }

    TReportValue ValueNamed(const QString& name) {
        for (auto cursor = cursors.rbegin(); cursor != cursors.rend(); ++cursor)
            for (qsizetype column = 0; column < cursor->Columns->size(); ++column)
                if (SameText(cursor->Columns->at(column), name)) return ValueFromSql(cursor->Row->value(column));
        progress.Check();
        if (owner.OnGetValue)
            if (const auto value = owner.OnGetValue(name)) return *value;
        if (const auto value = ReportVariables().Find(name)) return *value;
        if (const TReportFunction* function = FindReportFunction(name)) return function->Call({});
        throw EError(Format(u"неизвестное имя %s", name));
    }

    const TReportTemplate& source;
    const TReportHandlers& owner;
    TReportProgress& progress;
    TFilledReport report;
    std::vector<TCursorOnRows> cursors;  // the innermost last
    int table = NoReportTable;
    bool hasWalked = false, hasData = false;
    size_t rowsWalked = 0;  // of all queries
};

}  // namespace

TFilledReport FillReport(const TReportTemplate& source, const TReportHandlers& owner, TReportProgress& progress) {
    return TReportFiller(source, owner, progress).Fill();
}
