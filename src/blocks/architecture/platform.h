// Blocks that tell a program where it runs. Only a controller of the lower level can find that out and fills the
// fields.
#pragma once

#include "blocks/datalink/link_blocks.h"

// Two paired controllers run one project; the parity of its IP address gives each its own name in DataLink.
class TIPodd final : public TFBType<TIPodd, TFB> {
public:
    TBool Odd = true, Even;
    QString OddName = u"Odd"_s, EvenName = u"Even"_s;
    TFBDataLink *MyDataLink = nullptr, *PartnerDataLink = nullptr;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override { Ok = true; }
    void BeforeSaveFields(TByteWriter&, quint32) override;
};

class TFBIs7188 final : public TFBType<TFBIs7188, TFB> {
public:
    TBool Is7188, Is8000;

    static TTypeDesc Describe();
    void Serve() override { Ok = true; }
};
