// The text file of one blend calculation, for the technologist who doubts its answer: what the library was given and
// what it gave back. The files lie in "CalcLogs" under the settings' folder and are named by their second.
#pragma once

#include <QStringList>

#include "blocks/cement/manager/blend_calc.h"

class TBlendLog {
public:
    explicit TBlendLog(const TCalcParam& given);
    void AddException(const QString& message);
    // Saves the file. When that fails it is told in the program's log, and the calculation stands.
    void Finish(const TCalcParam& answered, int code);

private:
    void AddCard(const TTechCardRecord& card);
    void AddComponents(const QString& title, QStringView heading, const TCalcParam& param);
    void AddRecord(const TBlendRecord& record);
    void Save() const;

    QStringList lines;
};
