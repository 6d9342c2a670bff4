// Brings a message onto the operator's screen each time a counter of the plant changes. The message waits for its OK
// on top of all windows, and leaves the keyboard where it is. Of a counter that runs on through the night only the last
// messages wait.
#pragma once

#include <optional>
#include <vector>

#include <QPointer>
#include <QWidget>

#include "frames/kernel/element.h"

class TMessageInformer : public TBound<TInvisibleElem> {
public:
    static const TClassInfo Info;
    static constexpr size_t MaxUnanswered = 10;

    TFieldIdentity IndexLink{"IndexLink", 1 << fdtStr};  // the text
    TFieldIdentity UpdatedLink{"UpdatedLink", 1 << fdtByte | 1 << fdtWord | 1 << fdtInt | 1 << fdtLong};
    QString DefaultText;  // when the plant has no such text

protected:
    std::vector<TLink> Links() override;
    void ValuesTaken() override;

private:
    quint32 count = 0;
    std::optional<quint32> lastCount;           // none until the bind has taken one: only later changes are news
    std::vector<QPointer<QWidget>> unanswered;  // the oldest first
};
