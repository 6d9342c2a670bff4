// What the five kinds of basins of the basin manager have in common: a level, a volume, an analysis, a dose, and a part
// in the next blend. Cells that hold the same slurry are joined in a ring, in which a write to one reaches all.
#pragma once

#include <QVarLengthArray>

#include "blocks/cement/slurry_block.h"
#include "mixing/entries.h"

class TFBInpFP;
class TSiloComplex;

constexpr TFBKey kyHorSilo{fkCement, 15}, kyVertSilo{fkCement, 16}, kyAgitatorSilo{fkCement, 17},
    kyVirtualSilo{fkCement, 18}, kyWorkSilo{fkCement, 19};
constexpr auto grBasins = TTypeGroup(6);  // these five

// Meters and programs may deliver anything; the field then keeps what it has.
inline void StoreIfFinite(float& field, double value) {
    if (std::isfinite(float(value))) field = float(value);
}

class TSilo : public TFBType<TSilo, TSlurryFB> {
public:
    QString StatStr = QString(10, u' ');
    float LCur = 0;  // the emptiness, m
    float Vnet = 0, Vmax = 0, VMinSink = 0, VDose = 0, VDead = 0;
    float HBas = 15, DCell = 5, LLB = 0;
    quint8 LayOutOrder = 0;
    QString LabXName;  // what the laboratory calls its samples
    float MinX = 0, MaxX = 1;
    TBool Repair;
    float LabXClbr = 0, CurFR = 0, CurFAB = 0;
    quint16 Ident = 0;
    TBool IsMember;  // of the variant that is being executed

    TUseMode UseMode = umNotUsed;
    // Each kind declares those that it has.
    TSiloComplex* Complex = nullptr;
    TSilo* Shadow = nullptr;  // the next of the ring
    TFBInpFP* InpVDose = nullptr;

    static TTypeDesc Describe();
    void Start() override { FindVmax(LLB); }
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CommandList(TCommandListKind kind) const override;
    void ExecCommand(int n) override;
    QString CheckConfig() override;
    std::span<const TTableColumn> GetTableRef() const override;

    // Level and volume follow each other, in the whole ring. Unless both are finite, both keep their values.
    virtual void SetVolume(float volume);
    virtual void SetLevel(float emptiness);
    virtual double VolumeAt(double) const { return 0; }
    virtual double LevelByVolume(double) const { return 0; }
    virtual void UpdateMenu() {}
    virtual void UpdateStatus();

    void SetUseMode(TUseMode mode);           // and shows it
    void WriteSlurry(const TSlurry& slurry);  // into the whole ring
    void ShowInDoseInput(float dose);
    QVarLengthArray<TSilo*, 8> Ring();  // this one first; each once, however the references lead
    bool ShadowRingClosed() const;

protected:
    bool Accepts(int n, TFieldValue& value) override;
    void FieldWritten(int n) override;
    static TRefRow ComplexRef();
    static TRefRow ShadowRef();
    static TRefRow DoseInputRef();

    virtual QString TableCommands() const { return {}; }
    virtual void TableCommand(int) {}    // an item of that list, from 1
    virtual bool IsShared(int n) const;  // with the ring

    void FindVmax(float leastEmptiness);
    void TakeTypedDose();
    void OfferTableCommands(std::initializer_list<bool> offered);  // from the first on
    void SetStatusChar(int place, QChar c);                        // from 0

private:
    void WriteLevelAndVolume(double emptiness, double volume);

    bool fromRing = false;  // the value comes from another cell, which hands it round
};
