// The configurator: DataLink on one port, as a block. Readers and writers come to it by their references, and it does
// all their exchanging. Behind its own fields it shows the state of each reader.
#pragma once

#include "blocks/datalink/exchange.h"
#include "engine/fb.h"

class TFBDataLinkRead;
class TFBDataLinkWrite;

constexpr TFBKey kyDataLinkConfigurator{fkService, 19};

class TFBDataConf final : public TFBType<TFBDataConf, TFB> {
public:
    TBool UseReal48;
    quint16 PktTimeOut = 100, DownTimeCnt = 5, PktSize = 1467;
    TFBPort* Port = nullptr;
    TIn<TBool> SendImmediate;

    static TTypeDesc Describe();
    void SetChildCount(int) override {}
    void Start() override;
    void Serve() override;
    void Done() override;
    QString CheckConfig() override;
    void BeforeLoadFields(TByteReader& file, quint32 flags) override;
    void BeforeSaveFields(TByteWriter& file, quint32 flags) override;
    void LoadExtra(TByteReader&, quint32) override {}  // older files have something here

    void AddLink(TFBDataLinkRead& reader);
    void AddLink(TFBDataLinkWrite& writer);
    void RemoveLink(TFBDataLinkRead& reader);
    void RemoveLink(TFBDataLinkWrite& writer);

protected:
    const TFieldInfo* OwnFieldInfo(int n) const override;
    void* OwnFieldAddr(int n) override;

private:
    struct TStateField {
        TFieldInfo Info;
        TDLinkState Value = dlNoLink;
    };

    size_t StateFieldCount() const { return size_t(OwnFieldCount - FixedFields()); }
    void SetStateFieldCount(size_t count);
    void ApplySettings();
    void ShowStates();

    TDConf exchange;
    std::vector<TFBDataLinkRead*> readers;  // in project order, so that a workstation finds the same fields
    std::vector<TFBDataLinkWrite*> writers;
    std::deque<TStateField> stateFields;  // never shrinks: references hold addresses in it
};
