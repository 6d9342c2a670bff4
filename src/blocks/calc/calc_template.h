// A calculator written once and used many times. The template holds the fields and the program; an instance has the
// same fields and runs the template's code on its own parameters. Each field is either the template's, one for all, or
// the instance's own.
#pragma once

#include "blocks/calc/data_calculator.h"

// A data calculator that marks which of its fields every instance has for itself.
class TFBParamCalc : public TFBDataCalc {
public:
    void Constructed() override;

    bool IsInstanceField(int n) const { return instanceFields[size_t(n)]; }
    virtual void SetInstanceField(int n, bool on) { instanceFields[size_t(n)] = on; }

    void Serve() override { TFBData::Serve(); }
    void DeleteField(int n) override;
    void InsertField(int n) override;
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return TFBDataCalc::Definitions() << u"@instance FIELD"_s; }

protected:
    QString FieldText(int n) const override;
    virtual QString FieldKindName(bool marked) const { return marked ? u"Экземпляр"_s : u"Шаблон"_s; }

    std::bitset<256> instanceFields;
};

class TDataExample;

class TDataClass : public TFBType<TDataClass, TFBParamCalc> {
public:
    static TTypeDesc Describe() { return {kyCalcTemplate, fbLink | fbInitRefsOnData}; }
    void Constructed() override;
    void Done() override;

    // The field and the reference of this number lead an instance to its template; the project defines the rest.
    static constexpr int ClassSlot = 1;
    int FirstDataField() const override { return 1; }
    int DataFieldOffset() const override { return 1; }
    const TRefInfo* RefInfo(int n) const override;
    void SetInstanceField(int n, bool on) override;
    void SetNRefs(int n) override;
    void InitRefs() override;
    void Recompiled() override;
    void LoadExtra(TByteReader& block, quint32 flags) override;

    bool FieldValueValid(const TFieldInfo* info) const override;
    bool FieldArchiveFlag(int n) const override { return IsMine(n) && TFBParamCalc::FieldArchiveFlag(n); }
    bool FieldTransferFlag(int n) const override { return IsMine(n) && TFBParamCalc::FieldTransferFlag(n); }
    void FieldExtraInfo(int n, int flag) override;

protected:
    void FieldCountChanging(int n) override;
    bool IsTrackedField(int n) const override { return IsMine(n) && TFBParamCalc::IsTrackedField(n); }
    // Whether the value of the field lives here and not on the other side.
    virtual bool IsMine(int n) const { return n >= 1 && n <= OwnFieldCount && !IsInstanceField(n); }

private:
    template <class Fn>
    void ForEachInstance(Fn&& fn);
};

class TDataExample final : public TFBType<TDataExample, TDataClass> {
public:
    static TTypeDesc Describe() { return {kyCalcInstance, fbLink | fbInitRefsOnData}; }
    void Constructed() override;
    void Done() override;

    TDataClass* Template() const { return tmpl; }
    void ForgetTemplate() { tmpl = synced = nullptr; }
    // Takes over the template's fields: what has a new number there moves with its value. A fresh instance may also
    // copy the template's values.
    void SyncWithClass(bool copyValues);
    void RebuildFromTemplate();
    void ResyncOnInit() { synced = nullptr; }

    TCalc* GetCalc() override { return tmpl ? &tmpl->Calc : &Calc; }
    std::vector<TStProgram> Programs() override;
    const TRefInfo* RefInfo(int n) const override;
    void SetInstanceField(int n, bool on) override;
    void PreInitRefs() override;
    void InitRefs() override;
    void Start() override;
    void Serve() override;
    void LoadExtra(TByteReader& block, quint32) override { block.Rest(); }  // never any code
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return {u"@class TEMPLATE"_s}; }
    bool FieldValueValid(const TFieldInfo* info) const override { return TFBParamCalc::FieldValueValid(info); }
    bool FieldEnabled(int n) const override { return IsMine(n); }
    void FieldExtraInfo(int, int) override {}

    QString ValueName(int n, const TFieldValue& value) const override;
    QString ValueIdent(int n, const TFieldValue& value) const override;
    quint8 FieldAlarmState(int n) const override;

protected:
    bool KnowsLinkedKinds() const override { return true; }  // from the template, also on a workstation
    const TFieldInfo* OwnFieldInfo(int n) const override;
    QString CheckPrograms() override { return UnfitReference(); }
    bool IsMine(int n) const override { return n >= 1 && n <= OwnFieldCount && IsInstanceField(n); }

private:
    void ResolveTemplate();
    void CopyTemplateRef(int n);
    TFBAddr FromTemplate(TFBAddr a) const;
    bool CarriesCode() const;
    QString UnfitReference() const;

    bool isUnfit = false;
    TDataClass* tmpl = nullptr;
    TDataClass* synced = nullptr;  // whose fields these are
};
