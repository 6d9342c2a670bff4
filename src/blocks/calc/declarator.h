#pragma once

#include "blocks/calc/calc_template.h"

// Describes a reusable piece of a library inside an aggregate: which of its references stay in that aggregate and
// which lead out of it. Its program has a branch for attaching the library and one that checks the project.
class TDeclare final : public TFBType<TDeclare, TFBParamCalc> {
public:
    static TTypeDesc Describe() { return {kyDeclarator, fbLink | fbInitRefsOnData}; }
    void Constructed() override;
    const TRefInfo* RefInfo(int n) const override;
    void SetInstanceField(int n, bool outside) override;
    QString CheckConfig() override;
    // Why parameter n may not have this address, which may lead nowhere; empty when it may.
    QString RefusalOf(int n, TFBAddr candidate) const;

protected:
    QString FieldKindName(bool outside) const override { return outside ? u"Внешняя ссылка"_s : u"Внутреннее поле"_s; }
};
