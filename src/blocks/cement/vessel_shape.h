// The shape of a basin or a silo: a cylinder, perhaps around a tower, on a truncated cone. A level is an emptiness: the
// depth of the surface below the top edge, in metres. Finite floats give finite answers, but not always such as a float
// holds: store them through Narrow<float>.
#pragma once

struct TVesselShape {
    double Height = 0;          // from the top edge to the bottom of the cone
    double CylinderHeight = 0;  // the emptiness at which the cone begins
    double Diameter = 0;
    double OutletDiameter = 0;  // the small base of the cone
    double TowerDiameter = 0;
    double LeastDiameter = 0.0001;  // anything thinner is no cylinder

    double ConeHeight() const { return Height - CylinderHeight; }
    double ConeVolume() const;
    double VolumeAt(double emptiness) const;    // negative below the bottom
    double LevelByVolume(double volume) const;  // between -1 and Height + 1
};
