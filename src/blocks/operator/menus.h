// Menus from which operators pick a line on a frame.
#pragma once

#include "blocks/aggregates/table_aggregate.h"
#include "blocks/operator/operator_interface.h"

// A menu whose lines are written in the frame; the block holds only the choice.
class TFBMenuSt final : public TFBType<TFBMenuSt, TInterf> {
public:
    quint16 Chs = 0;
    static TTypeDesc Describe();
    void Start() override;
};

// The lines are the rows of a table aggregate, or a list written by the designer.
class TFBMenuDin final : public TFBType<TFBMenuDin, TInterf> {
public:
    quint16 Chs = 0;
    QString Items, ItemsPrj, SelectedItem;  // items parted by "/"
    TTableAgr* Table = nullptr;

    static TTypeDesc Describe();
    void Serve() override;
    QString CheckConfig() override;
    std::optional<QStringList> ChoiceRows(int n) const override;
};

// The lines, and which of them are offered, come from other blocks.
class TFBStrMenu final : public TFBType<TFBStrMenu, TInterf> {
public:
    quint16 Chs = 0;
    QString Items;
    qint32 Permit = 0x7FFFFFFF;
    TIn<QString> ItemsIn;
    TIn<qint32> PermitIn;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;
    std::optional<QStringList> ChoiceRows(int n) const override;
};

// One menu for a whole frame; the project keeps its lines, and they are its command list.
class TCommonMenu final : public TFBType<TCommonMenu, TFBObj> {
public:
    TBool DropIndex = true;
    quint8 ItemID = 0;
    TBool Edited;
    QString Items;

    static TTypeDesc Describe();
    void Start() override;
    void Serve() override;
    QString CommandList(TCommandListKind kind) const override {
        return kind == cmdCaptions ? lines.join(u';') : QString();
    }
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return {u"@item TEXT"_s}; }
    const QStringList& Lines() const { return lines; }
    void SetLines(const QStringList& list);

private:
    QStringList lines;
    quint8 previousItem = 0;
};
