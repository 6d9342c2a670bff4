// What stands between the brackets of a template: a name, a literal, or a call, and a pattern behind "|".
#pragma once

#include "reports/report_value.h"

constexpr int MaxReportArguments = 3;

struct TReportExpression {
    enum TKind : quint8 { Literal, Named, Call };

    TKind Kind = Literal;
    QString Name = {};
    TReportValue Value = {};
    std::vector<TReportExpression> Arguments = {};
};

struct TReportField {
    TReportExpression Expression;
    QString Pattern;
};

// Takes a field and its closing bracket off the front of the text, which begins behind the opening one. Throws EError.
TReportField TakeReportField(QStringView& text);

QStringView TakeReportName(QStringView& text);  // letters, digits and "_"; empty when the text begins otherwise
