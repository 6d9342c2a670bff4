// A script in a CSV file that plays values into a project. The header names the fields; each row begins with its time
// since the start, "STOP" or "TIMESCALE=factor". "REL" in a column lets its later values be added, "ABS" set again.
//
//     Time;Mill.Level.XT;Mill.Pump.Runs
//     0:00:10;5;True
//     0:01:00;REL;
//     0:02:00;0,5;
//
// Whatever is wrong is told, and the script goes on with the next field or row.
#pragma once

#include <functional>

#include "engine/value_names.h"

class TCsvScript {
public:
    using TTell = std::function<void(const QString&)>;

    struct TRow {
        quint32 Time = 0;  // ticks since the start
        bool Stop = false;
        std::optional<float> TimeScale;
    };

    // Names are resolved as the owner sees them. A trial writes no field.
    TCsvScript(const TFB& owner, TTell tell, bool trial) : owner(owner), tell(std::move(tell)), trial(trial) {}

    bool Load(const QString& name, QChar fieldSeparator);  // up to the header; false: there is none
    const QString& Header() const { return header; }
    bool NextRow();  // false: the script has ended
    const TRow& Row() const { return row; }
    int LineNo() const { return lineNo; }  // of the row, from 1
    void ApplyRow();

private:
    struct TColumn {
        QString Reference;
        void* Value = nullptr;  // nil: the column is of no use
        TStorage Storage = fdtUnknown;
        std::vector<TNamedValue> Names = {};
        bool Relative = false;
        quint32 TrialValue = 0;
    };

    bool NextLine();
    void ReadTime(const QString& text);
    QString Bind(TColumn& column, int number) const;
    void FollowLayout();
    void Store(TColumn& column, const QString& text) const;

    const TFB& owner;
    const TTell tell;
    const bool trial;
    QString fileName, header;
    QChar separator;
    QStringList lines, fields;
    int lineNo = 0;
    TRow row;
    std::vector<TColumn> columns;
    quint32 boundLayout = 0;
};
