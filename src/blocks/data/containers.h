// Data containers with a special use: the row of a table and the commutator.
#pragma once

#include "engine/data_container.h"

// A row of a table: its fields are columns, each with a heading, a unit and a colour.
class TFBTabStr final : public TFBType<TFBTabStr, TFBData> {
public:
    static TTypeDesc Describe() { return {{fkVector, 2}, fbLink}; }
    std::span<const TTableColumn> GetTableRef() const override { return columns; }
    QString GetExtraText() const override;
    void DeleteField(int n) override;
    void InsertField(int n) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override {
        return TFBData::Definitions() << u"@column NUMBER \"HEADING\" [\"UNIT\"] [COLOUR]"_s;
    }

protected:
    void FieldCountChanging(int n) override;
    void SaveFieldExtra(TByteWriter& file, int n) override;
    void LoadFieldExtra(TByteReader& file, int n) override;

private:
    void Renumber();

    std::vector<TTableColumn> columns;
};

// A commutator: each field is another name for a field of some other block.
class TFBDataRef final : public TFBType<TFBDataRef, TFBData> {
public:
    static TTypeDesc Describe() { return {{fkVector, 20}, fbLink}; }
    void Constructed() override { SetInVectorList(true); }
    bool LinksFields() const override { return true; }
    void SetNRefs(int n) override { SetNFields(n); }
    const TRefInfo* RefInfo(int n) const override;

protected:
    void FieldCountChanging(int n) override { Refs.resize(size_t(n)); }
};
