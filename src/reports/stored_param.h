// A parameter of a report as a frame file holds it, and as the engineer edits it in the designer.
#pragma once

#include "frames/kernel/types.h"
#include "reports/report_value.h"

enum class TParamDataType : quint8 {
    ftUnknown,
    ftString,
    ftSmallint,
    ftInteger,
    ftWord,
    ftBoolean,
    ftFloat,
    ftCurrency,
    ftBCD,
    ftDate,
    ftTime,
    ftDateTime
};
FRAME_ENUM_NAMES(TParamDataType, ftUnknown, ftString, ftSmallint, ftInteger, ftWord, ftBoolean, ftFloat, ftCurrency,
                 ftBCD, ftDate, ftTime, ftDateTime)

enum class TParamDirection : quint8 { ptUnknown, ptInput, ptOutput, ptInputOutput, ptResult };
FRAME_ENUM_NAMES(TParamDirection, ptUnknown, ptInput, ptOutput, ptInputOutput, ptResult)

struct TStoredParam : TObj {
    static const TClassInfo Info;

    TParamDataType DataType = TParamDataType::ftUnknown;
    QString Name;
    TParamDirection ParamType = TParamDirection::ptUnknown;  // only kept: a report reads its parameters
    QString Value;

    TReportValue ReportValue() const;  // the text itself where it is no value of the type

private:
    void ReadValue(const TValue& value);
};
