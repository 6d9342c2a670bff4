// Decides when a row of values is due for the technological database: on an event, by a timer or at the end of the
// accounting interval. Then it calls the executor and lets the sums among its parameters begin anew. The executor,
// which makes the command's text of what the writer holds, is the business of the process that runs the plant; here is
// none.
#pragma once

#include <functional>

#include "engine/fb.h"

extern std::function<void(const class TSQLWriter& due)> SqlExecutor;  // called in the cycle; may be empty

// Behind its own references stands one for each parameter.
class TSQLWriter final : public TFBType<TSQLWriter, TFB> {
public:
    enum TOperation : quint8 { Insert, Procedure };
    enum TTrigger : quint8 { OnEvent, OnTimer, OnInterval };

    QString SQLObjName;
    TOperation SQLType = Insert;
    TTrigger ExecCond = OnEvent;
    qint32 TimerSet = 0;
    QString TimeField = u"DATATIME"_s, DataFields;
    TIn<TBool> Event, Enable;

    static TTypeDesc Describe();
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void Serve() override;
    QString CheckConfig() override;

private:
    bool IsDue();
    void RestartSums();

    qint64 firedAt = 0;
    bool lastEvent = false;
};
