// The readers and writers of DataLink as blocks. Each is a data container whose fields are the tags; in the kinds "by
// reference" each field stands for a field of another block. Their configurator does the exchanging.
#pragma once

#include "blocks/datalink/configurator.h"
#include "engine/data_container.h"

class TFBDataLink : public TFBType<TFBDataLink, TFBData> {
public:
    QString LinkName;  // a new one holds from the next InitRefs on
    TFBDataConf* DataConf = nullptr;
    TIn<TBool> Cond;

    static TTypeDesc Describe();
    void Constructed() override;
    void InitRefs() override;
    void Done() override;
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    QString GetExtraText() const override { return JoinLines(u"@link "_s + LinkName, TFBData::GetExtraText()); }
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return TFBData::Definitions() << u"@link NAME"_s; }
    void Detach();

protected:
    virtual TDLink& OwnLink() = 0;
    virtual void Join(TFBDataConf& conf) = 0;
    virtual void Leave(TFBDataConf& conf) = 0;
    virtual QString TagName(int n) const { return FieldName(n); }

private:
    void Attach();
    std::vector<TDTag> FieldsAsTags();

    TFBDataConf* joined = nullptr;
};

class TFBDataLinkRead : public TFBType<TFBDataLinkRead, TFBDataLink> {
public:
    TDLinkRead Link;

    static TTypeDesc Describe() { return {{fkVector, 17}, fbLink | fbUpperOnly}; }

protected:
    TDLink& OwnLink() override { return Link; }
    void Join(TFBDataConf& conf) override { conf.AddLink(*this); }
    void Leave(TFBDataConf& conf) override { conf.RemoveLink(*this); }
};

class TFBDataLinkWrite : public TFBType<TFBDataLinkWrite, TFBDataLink> {
public:
    TDLinkWrite Link;

    static TTypeDesc Describe() { return {{fkVector, 16}, fbUpperOnly}; }
    void Start() override;
    void Serve() override {}

protected:
    TDLink& OwnLink() override { return Link; }
    void Join(TFBDataConf& conf) override { conf.AddLink(*this); }
    void Leave(TFBDataConf& conf) override { conf.RemoveLink(*this); }
    QString TagName(int n) const override;
};

// What the fields of a link by reference, and the references behind them, are for.
struct TLinkedTagRole {
    QStringView Caption;
    TRefAccess Access;
    TDataType DataType;
};

// Behind its own references stands one for each field.
template <class Link>
class TLinkByReference : public Link {
public:
    bool LinksFields() const override { return true; }
    int DataFieldOffset() const override { return Link::FixedRefs(); }
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;

protected:
    void FieldCountChanging(int n) override;
    virtual TLinkedTagRole Role() const = 0;
};

struct TFBDataLinkRefRead final : TFBType<TFBDataLinkRefRead, TLinkByReference<TFBDataLinkRead>> {
    static TTypeDesc Describe() { return {{fkVector, 22}, fbLink | fbUpperOnly}; }
    TLinkedTagRole Role() const override { return {u"Принимаемое поле", acOptional, dtComputed}; }
};

struct TFBDataLinkRefWrite final : TFBType<TFBDataLinkRefWrite, TLinkByReference<TFBDataLinkWrite>> {
    static TTypeDesc Describe() { return {{fkVector, 18}, fbUpperOnly}; }
    TLinkedTagRole Role() const override { return {u"Передаваемое поле", acRequired, dtWorkData}; }
};
