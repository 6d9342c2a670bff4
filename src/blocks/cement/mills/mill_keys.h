// The types of the grinding department that name each other, and the indicators by which its cement is judged.
#pragma once

#include <array>

#include "engine/type_keys.h"

constexpr TFBKey kyCemSilo{fkCement, 6}, kyCemMill{fkCement, 7}, kyCemComplex{fkAggregate, 10};
constexpr TFBKey kyButtonInput{fkOperator, 1}, kyRealInput{fkOperator, 4};

enum TAnalysisKind : quint8 { akFineness, akGypsum, akAdditives };
constexpr std::array AnalysisKinds{akFineness, akGypsum, akAdditives};

template <class T>
using TByAnalysisKind = std::array<T, AnalysisKinds.size()>;

constexpr float LeastPortion = 0.01f;  // t; this much or less is no portion
