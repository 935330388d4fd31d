// Planes, cylinders, cones and surfaces of revolution about upright axes, for tests of pairs.
#pragma once

#include <functional>
#include <memory>

#include "basalt/Vectors.h"
#include "pictor/curves/GArc.h"
#include "surfaces/ConeSurf.h"
#include "surfaces/CylSurf.h"
#include "surfaces/Plane.h"
#include "surfaces/SurfRev.h"

inline XYZ const O(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// Each call makes a new one.
using MakeSurface = std::function<Owner<Surface>()>;

inline MakeSurface plane(XYZ const& normal, XYZ const& origin) {
  return [=] { return Owner<Surface>(new Plane(normal, origin)); };
}
inline MakeSurface cylinder(XYZ const& axis, XYZ const& centre, double radius) {
  return [=] {
    XYZ const x = getOrientedOrthoVecFrom(axis);
    XYZ y;
    vecCross(axis, x, y);
    return Owner<Surface>(new CylSurf(x, y, axis, centre, radius));
  };
}
inline MakeSurface cone(XYZ const& apex, double halfAngle) {
  return [=] { return Owner<Surface>(new ConeSurf(X, Y, Z, apex, halfAngle)); };
}

// An arc about a centre at a distance from the axis, between two angles above the x direction.
inline MakeSurface revolvedArc(XYZ const& centre, double x, double radius, double start, double end) {
  return [=] {
    double const range[2] = {start, end};
    GArc const profile(centre + X * x, radius, X, Z, range);
    return Owner<Surface>(new SurfRev(X, Y, Z, centre, &profile));
  };
}
inline MakeSurface sphere(XYZ const& centre, double radius) {
  return revolvedArc(centre, 0, radius, -HALF_PI, HALF_PI);
}
inline MakeSurface torus(XYZ const& centre, double major, double minor) {
  return revolvedArc(centre, major, minor, -PI, PI);
}
