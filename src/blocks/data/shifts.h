#pragma once

#include "base/shift_list.h"
#include "engine/fb.h"

// The work shifts of the plant. A project has one such block, and everybody reads its list through the project.
class TFBShift final : public TFBType<TFBShift, TFB> {
public:
    static TTypeDesc Describe() { return {{fkService, 13}, fbUpperOnly}; }
    void Constructed() override;
    void Done() override;
    void LoadExtra(TByteReader& block, quint32 flags) override;
    void SaveExtra(TByteWriter& block, quint32 flags) override;
    void Define(const QString& what, const QString& text) override;
    QStringList Definitions() const override { return {u"@shift HH:MM HH:MM"_s}; }

private:
    TShiftList shifts;
};
