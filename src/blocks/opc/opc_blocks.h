// The blocks through which a project reaches OPC servers: one names a server, the others are groups of its tags.
#pragma once

#include "blocks/opc/opc_client.h"
#include "engine/data_container.h"

// Names a server, and shows the state of all its groups together.
struct TFBOPCParam final : TFBType<TFBOPCParam, TFB> {
    QString ServerName, HostName = u"."_s;
    qint32 ConnectTimeout = 1000;
    TOPCGroupQuality State = ogqAllBad;
    TBool Connected, Inited;

    TFBOPCParam();
    static TTypeDesc Describe();
    QString ServerKey() const { return HostName + u'\\' + ServerName; }
    bool NamesServer() const;
    void Start() override;
    void Serve() override;
};

// A group that is only read. Five fields of the container are the group's own; each further one may name a tag.
class TFBOPCRead : public TFBType<TFBOPCRead, TFBData> {
public:
    enum TGroupField { ofRefreshRate = 1, ofWriteTimeout, ofRefreshTimeout, ofState, ofInited, ofLast = ofInited };
    TFBOPCParam* OPCparam = nullptr;

    static TTypeDesc Describe();
    void Constructed() override;
    void Done() override;

    QString TagName(int n) const { return tagNames.value(n - 1); }  // empty: the field is not bound
    void SetTagName(int n, const QString& name);
    int FirstDataField() const override { return ofLast; }
    int DataFieldOffset() const override { return FixedRefs(); }
    void DeleteField(int n) override;
    void InsertField(int n) override;
    void SetNRefs(int n) override;
    void InitRefs() override;

    void Start() override;
    void Serve() override;

    void BeforeLoadFields(TByteReader& file, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return TFBData::Definitions() << u"@tag FIELD \"ITEM\""_s; }
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;

protected:
    template <class T>
    T& GroupValue(TGroupField n) {
        return *static_cast<T*>(FieldAddr(n));
    }
    virtual TOPCGroupKind GroupKind() const { return ogkRead; }
    bool RequestWrite(int n);  // false: the field has no tag on a server now
    QString FieldText(int n) const override;
    void FieldCountChanging(int n) override;
    void SaveFieldExtra(TByteWriter& file, int n) override { file.LongStr(TagName(n)); }
    void LoadFieldExtra(TByteReader& file, int n) override;

private:
    using TOnError = std::function<void(const QString& line)>;

    qint64 Milliseconds(TGroupField n) { return std::max(GroupValue<qint32>(n), 0) * qint64(10); }
    void DefineGroupField(int n);
    void Attempt(const TOnError& onError, const std::function<void()>& step) const;
    void Connect(const TOnError& onError);
    void Disconnect();
    bool RetryIsDue();
    std::vector<TStorage> FieldKinds() const;
    void ShowState(TOPCGroupQuality quality, bool inited);

    QStringList tagNames;

    // While connected.
    std::shared_ptr<TOPCClient> client;
    TOPCGroup* group = nullptr;
    std::map<int, TOPCDAItem*> items;  // by field
    std::vector<TFBAddr> connectedRefs;
    std::vector<TStorage> connectedKinds;
    TTickTimer retryTimer;
};

// A group whose own fields are read and written.
class TFBOPCGroup : public TFBType<TFBOPCGroup, TFBOPCRead> {
public:
    static TTypeDesc Describe() { return {{fkVector, 15}, fbUpperOnly}; }
    void Constructed() override;
    void ExecCommand(int n) override;

protected:
    void FieldWritten(int n) override;
    TOPCGroupKind GroupKind() const override { return ogkCustom; }
};

// The same for fields of other blocks: field n stands for what reference n names.
class TFBOPCRefGroup final : public TFBType<TFBOPCRefGroup, TFBOPCGroup> {
public:
    static TTypeDesc Describe() { return {{fkVector, 19}, fbUpperOnly}; }
    bool LinksFields() const override { return true; }
    int DataFieldOffset() const override { return ofLast; }
    void SetNRefs(int n) override;
    const TRefInfo* RefInfo(int n) const override;

protected:
    void FieldCountChanging(int n) override;
};
