#include "blocks/cement/vessel_shape.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

double FrustumVolume(double top, double bottom, double height) {
    return ((top + bottom) * (top + bottom) - top * bottom) * height * std::numbers::pi / 12;
}

}  // namespace

double TVesselShape::ConeVolume() const {
    return FrustumVolume(Diameter, OutletDiameter, ConeHeight());
}

double TVesselShape::VolumeAt(double emptiness) const {
    const double aboveCone = CylinderHeight - emptiness;
    const auto cylinder = [&](double d) { return d < LeastDiameter ? 0 : d * d * std::numbers::pi * aboveCone / 4; };
    if (aboveCone >= 0) return cylinder(Diameter) + ConeVolume() - cylinder(TowerDiameter);
    if (ConeHeight() <= 0) return cylinder(Diameter);
    // The surface is taken as if the cone ran to a point. Dead remainders and limits are tuned to these volumes.
    const double inCone = aboveCone + ConeHeight();
    return FrustumVolume(Diameter * inCone / ConeHeight(), OutletDiameter, inCone);
}

double TVesselShape::LevelByVolume(double volume) const {
    constexpr int mostSteps = 30;
    constexpr double closeEnough = 0.0001;  // m³
    volume = std::max(volume, 0.0);
    double fuller = -1, emptier = Height + 1, level = 0;
    for (int step = 0; step < mostSteps; ++step) {
        level = (fuller + emptier) / 2;
        const double found = VolumeAt(level);
        if (std::abs(volume - found) < closeEnough) break;
        (found > volume ? fuller : emptier) = level;
    }
    return level;
}
