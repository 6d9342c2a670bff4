// Blocks that give the alarms of other blocks the plant's own texts and levels.
#pragma once

#include "blocks/calc/calculator.h"
#include "engine/param_vector.h"

// Changes what people see of the fields that it watches: texts and levels by the value of the alarm, from two vectors,
// and then whatever its program makes of them. Every node asks it by itself, a workstation and the archive's project
// among them. Where the program would read what that node does not know, the alarm stays as it is.
class TFBAlm final : public TFBType<TFBAlm, TFBCalc> {
public:
    enum TPurpose : quint8 { puText, puLevel, puIdent };

    QString DefaultText = u"<Нет>"_s, DefValName = u"None"_s;  // of an alarm that is off
    qint16 Index = 0;                                          // which of the watched fields is asked for
    quint8 ForLevel = puText, AlmValue = 0;
    QString OldText, NewText;
    quint8 OldLevel = 0, NewLevel = 0;
    TFBVectorBase *StrVect = nullptr, *LevVect = nullptr;

    static TTypeDesc Describe();
    void Constructed() override { SetNRefs(FixedRefs()); }
    void Done() override;

    // The two vectors and the watched fields, in the order of the references; those of the program follow.
    int ChildCount() const override { return FixedRefs() + watched; }
    void SetChildCount(int n) override;
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void Start() override;
    void Serve() override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return TFBCalc::Definitions() << u"@watch FIELD"_s; }
    QString CheckConfig() override;

    QString TextFor(int index, quint8 value, const QString& text, TPurpose purpose);
    quint8 LevelFor(int index, quint8 value, quint8 level);

private:
    void Ask(int index, quint8 value, TPurpose purpose, const QString& text, quint8 level);
    bool RunModifier();                             // False: it needs what this node does not know
    bool Needs(int param, const TTarget& t) const;  // a value of the running plant
    void Watch(bool on);

    int watched = 0;
};

// Called once at start; from then on the blocks' texts and levels pass through the modifiers.
void InstallAlarmModifiers();

// An alarm of its own that mirrors a field of another block.
class TEnumAlm final : public TFBType<TEnumAlm, TFB> {
public:
    quint8 Alm = 0;
    TFBVectorBase *Levels = nullptr, *Names = nullptr;

    static TTypeDesc Describe();
    void InitRefs() override;
    void Serve() override;
    quint8 FieldAlarmState(int n) const override;
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;

private:
    static int SourceRef() { return StaticInfo().RefNamed(u"AlmSrc"); }

    TTarget source;               // empty unless it is a Boolean or a byte
    int sourceField = 0;          // as it was bound: a program may change the reference without binding it
    mutable bool asking = false;  // the source for its text or level: mirrors may lead in a circle
};
