// The form of the basin complex: its card and waiting time, its latest events, and the basins of the running dosing.
#pragma once

#include <array>

#include "blocks/cement/basins/basin_complex.h"
#include "forms/cement/slurry_form.h"

class TBasComplexProps final : public TSlurryProps {
public:
    TBasComplexProps() : TSlurryProps(u"Ошибка сохранения настроек"_s) {}
    ~TBasComplexProps() override;

private:
    void Build() override;
    std::vector<TNamedValue> CardNames() const;
    void AddEvents(TRows& rows);
    void AddBasins(TRows& rows, const QString& title, size_t columns, TBasType kind, const quint16& mask);

    TBasComplex* complex = nullptr;
    std::array<TTickTimer, ComplexEventCount> sinceEvent;  // only what came while the form was open
};
