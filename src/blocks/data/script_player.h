// Plays a script (script.h) into the running project, one row a cycle at most, from the project's start on.
#pragma once

#include "base/csv.h"
#include "blocks/data/script.h"

class TFBSimulator final : public TFBType<TFBSimulator, TFB> {
public:
    QString FileName;
    TCsvKind Delimeter = ckSystem;

    static TTypeDesc Describe();
    void Start() override { Ok = false; }
    void Serve() override;
    QString CheckConfig() override;  // reads the whole script, writes nothing and leaves the clock alone

private:
    void Begin();
    void NextRow();
    void StopProject();
    QString Signed(const QString& message) const;
    void Tell(const QString& message) const;

    std::optional<TCsvScript> script;
    TTickTimer replayTimer;  // runs while there is a row to play
};
