// The monitors that have windows: lines of text, a table of present values, and a history of changes. A monitor only
// posts news to its windows, so it loads and runs in a program that has none.
#pragma once

#include <deque>
#include <functional>

#include "blocks/monitors/monitor.h"

struct TMonitorNews {
    enum TKind : quint8 {
        mnList,     // the references were bound anew, or the history began anew
        mnText,     // Text is to be appended
        mnAll,      // any value may have changed
        mnValue,    // that of Row has, counted from 0
        mnAlarm,    // the same, and perhaps its level
        mnRecords,  // the history has grown
    };
    TKind Kind;
    int Row = 0;
    QString Text = {};
};

class TMonitorWindow {
public:
    virtual void Post(const TMonitorNews& news) = 0;  // from any thread, under the project's lock
    virtual void MonitorGone() = 0;

protected:
    ~TMonitorWindow() = default;
};

class TFBFormMon : public TFBType<TFBFormMon, TFBMon> {
public:
    std::vector<TMonitorWindow*> Windows;  // they enter and leave by themselves

    static TTypeDesc Describe() { return {{fkMonitor, 0}}; }
    void Done() override;
    void InitRefs() override;
    void DoServe() override;

    // Whoever edits the list says beforehand what becomes of reference n.
    virtual void ClearColumn(int) {}
    virtual void InsertColumn(int) {}
    virtual void DeleteColumn(int) {}

protected:
    void Post(const TMonitorNews& news) const;
    void ShowValue(int i) override;  // texts are made only for the log
};

// Set by a program that runs the plant and has windows: it makes the monitor's window, hidden.
extern std::function<void(TFBFormMon&)> CreateMonitorFormHook;

// Where no windows can come, its lines are messages of the engine.
class TFBListMon final : public TFBType<TFBListMon, TFBFormMon> {
public:
    static TTypeDesc Describe();
    void DoServe() override;

private:
    void ShowValue(int i) override { TFBMon::ShowValue(i); }
    void OutputLine(int i, const QString& name, const QString& value) override;

    QString pending;  // the newest lines that no window has got
};

class TFBGUIMon final : public TFBType<TFBGUIMon, TFBFormMon> {
public:
    static TTypeDesc Describe() { return {{fkMonitor, 2}}; }
    void Start() override;
    void DoServe() override;

private:
    void OutputLine(int i, const QString&, const QString&) override;

    bool controllerRuns = false;
};

class TFBArchMon final : public TFBType<TFBArchMon, TFBFormMon> {
public:
    // One cycle in which something changed.
    struct TRecord {
        struct TChange {
            int Column;
            TFieldValue Value;
        };
        quint32 Time;  // ticks since the first cycle
        std::vector<TChange> Changes = {};

        const TFieldValue* Find(int column) const;  // nil: it did not change
    };

    static TTypeDesc Describe() { return {{fkMonitor, 5}, fbUpperOnly}; }
    const std::deque<TRecord>& History() const { return history; }
    void InitRefs() override;
    void Start() override;
    void DoServe() override;
    void ClearColumn(int n) override;
    void InsertColumn(int n) override { MoveColumns(n, +1); }
    void DeleteColumn(int n) override;

private:
    void OutputLine(int i, const QString&, const QString&) override;
    void MoveColumns(int first, int by);

    std::deque<TRecord> history;
    int columnCount = 0;
    bool recording = false;  // the last record is this cycle's
};
