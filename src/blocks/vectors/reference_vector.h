#pragma once

#include <bitset>

#include "blocks/vectors/universal_vector.h"

// Each element stands for a field of another block: it follows the field, and what an operator sets goes there. A
// vector of blocks is a list of blocks alike.
class TFBRefVector final : public TFBType<TFBRefVector, TFBUniVector> {
public:
    static TTypeDesc Describe() { return {{fkParamVector, 3}}; }
    void Constructed() override { SetElemDataType(dtStatus); }
    void WriteAllToRefs();

    void SetChildCount(int n) override;
    void SetNRefs(int n) override { SetChildCount(n); }
    const TRefInfo* RefInfo(int n) const override;
    void InitRefs() override;
    void Serve() override;
    QString ValueName(int n, const TFieldValue& value) const override;
    QString CheckConfig() override;

protected:
    void FieldWritten(int n) override;
    TStorage AllowedType(int stored) const override { return stored ? TStorage(stored) : fdtFB; }

private:
    TTarget FieldBehind(int n) const;
    void WriteToRef(int n);

    std::vector<void*> fields;  // the value that each element follows; nil without a field of its kind
    mutable bool naming = false;
    std::bitset<256> writing;  // elements being written to their fields: references may lead in a circle
};
