// Whether a bus is in step: the next answer is that of who was asked last. Data answers name no module, so one that is
// missing may still be on its way and pass as the next module's, whose own would then pass as another's, without end.
// So out of step no data counts until a module has told its name, as it does when its status is reset. Answers keep
// their order: by then all earlier ones have come. Only where that module had been asked before may this be its older
// answer.
#pragma once

#include <QByteArray>

#include "base/ticks.h"

class TLineStep {
public:
    bool IsKept() const { return kept; }
    void Lose() { kept = false; }
    void Find() {
        kept = true;
        asked.clear();
    }
    void AskName(quint8 address) {
        if (asked.count(char(address)) < 2) asked += char(address);
    }
    bool WasAskedOnce(quint8 address) const { return asked.count(char(address)) == 1; }

    // An answer has come that nobody here had asked for. So for a moment one counts only when it stays alone, which
    // takes the whole time for an answer. Noise does the same, so a long moment would slow the bus for nothing.
    void HearOthers() { others.Start(); }
    bool OthersTalk() const {
        constexpr quint32 forget = 50;
        return others.Running() && others.Elapsed() < forget;
    }

private:
    bool kept = true;
    QByteArray asked;  // the addresses, since the line was last known to be in step
    TTickTimer others;
};
