// The functions that every template may call, and the variables that all templates of a program share.
#pragma once

#include <array>
#include <span>

#include "reports/template/expression.h"

using TReportArguments = std::array<TReportValue, MaxReportArguments>;

struct TReportFunction {
    QStringView Name;
    TReportValue (*Call)(const TReportArguments&);  // null: the report's owner has to answer it
    QStringView Description;                        // how it is written, "/", and what it does
};

constexpr QStringView ReportFunctionGroup = u"QvFuncs";
std::span<const TReportFunction> ReportFunctions();
const TReportFunction* FindReportFunction(QStringView name);  // among those that have a Call

TParams& ReportVariables();
