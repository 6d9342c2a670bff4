// A monitor watches a list of fields of other blocks, which are its references, and reports each change of a value: to
// its log file, and as a message of the engine or in a window (form_monitors.h).
#pragma once

#include <cstdio>

#include "engine/fb.h"

// What is known of one reference. It keeps no address: grafted values move in memory.
struct TMonWatch {
    TFB* FB = nullptr;  // nil: nothing is watched here
    int Field = 0;
    TDataType DataType = dtNone;
    QString Name;
    TFieldValue Last;

    TFieldValue Read() const;  // throws when the field is gone
};

class TFBMon : public TFBType<TFBMon, TFB> {
public:
    static constexpr int MaxWatches = 255;

    qint32 Period = 0;
    TBool ShowTime = true;
    QString LogFileName;
    TBool ExecBetweenScans;
    TBool ShowAllAtStart = true, ShowAllNow;  // fields of the string monitor alone

    static TTypeDesc Describe();
    void Done() override;
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void Start() override;
    void PresServe() override;
    void Serve() override;
    virtual void DoServe();  // one comparison of all values

    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    QString CheckConfig() override;

protected:
    // Watches are counted from 1, as their references; 0 stands for the line of the time.
    const TMonWatch& Watch(int i) const { return watches.at(size_t(i - 1)); }
    virtual void ShowValue(int i);
    virtual void OutputLine(int i, const QString& name, const QString& value);
    bool LogIsOpen() const { return log; }

    bool FirstRunDone = false;
    TTickTimer TimeBase;  // since the first run

private:
    void FirstRun();
    void Compare(int i);
    QString WatchText(const TMonWatch& watch) const;
    void WriteLine(int i, const QString& name, const QString& value);
    void CheckIO(QStringView operation, bool succeeded);
    QString LowerLevelLogName() const;
    QString CheckLogClashes(const QString& lowerName);

    std::vector<TMonWatch> watches;
    std::FILE* log = nullptr;
    bool timeLineDue = false;
    TTickTimer periodTimer;
};
