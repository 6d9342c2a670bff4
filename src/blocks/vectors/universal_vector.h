// Vectors of numbers or texts whose elements the project names.
#pragma once

#include <QStringList>

#include "engine/param_vector.h"

class TFBUniVector : public TFBType<TFBUniVector, TFBVectorBase> {
public:
    static TTypeDesc Describe() { return {{fkParamVector, 1}}; }
    void SetChildCount(int n) override { SetElementCount(n); }
    void SetNamesText(const QString& text);  // the count follows the names
    void SetElemDataType(TDataType type) { elemDataType = type; }
    void BeforeLoadFields(TByteReader& file, quint32 flags) override;
    void BeforeSaveFields(TByteWriter& file, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return {u"@elements KIND COUNT"_s, u"@elements KIND \"NAME,NAME\""_s}; }

protected:
    const TFieldInfo* OwnFieldInfo(int n) const override;
    virtual TStorage AllowedType(int stored) const { return TStorage(stored); }
    QString ElementName(int n) const;

private:
    TDataType elemDataType = dtSavedStatus;
    QString namesText;
    QStringList names;
    mutable std::vector<TFieldInfo> infos;
};

// Sets of up to 32 members each, which take their names from another block.
class TFBVSet final : public TFBType<TFBVSet, TFBUniVector> {
public:
    static TTypeDesc Describe();
    void Constructed() override { SetElemType(fdtLong); }
    QString ValueName(int n, const TFieldValue& value) const override;

protected:
    TStorage AllowedType(int) const override { return fdtLong; }
};
