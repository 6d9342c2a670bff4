// Watches the run sensor of a slurry mill or of its pump, counts its running time, and tells the basin complex.
#pragma once

#include "engine/fb.h"

class TBasComplex;

class TMechSt final : public TFBType<TMechSt, TFBObj> {
public:
    enum TKind : quint8 { undefined, mill, pump };

    quint16 Sim = 0;
    TBool XT;
    float VMill = 0;  // m³/h
    qint32 SelfBit = 0;
    TKind Typ = undefined;
    float UseTime = 0;
    TIn<TBool> MechOn;
    TBasComplex* BC = nullptr;

    static TTypeDesc Describe();
    void InitRefs() override;
    void Start() override { given = {}; }
    void Serve() override;
    void ExecCommand(int n) override;
    void ResetTEPField(int n) override;
    QString CommandList(TCommandListKind kind) const override;
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;

private:
    // What a running mechanism adds to a complex. It is remembered, since the tunings may change before it is taken
    // back.
    struct TShare {
        quint16 ComplexId = 0;
        TKind Kind = undefined;
        qint32 Bit = 0;
        float Output = 0;
        bool operator==(const TShare&) const = default;
    };

    bool Simulated() const { return Sim != 0 && SimPrj(); }
    void Book(const TShare& share, bool running) const;

    TShare given;
};
