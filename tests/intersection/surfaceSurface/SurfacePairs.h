// Planes, cylinders, cones and surfaces of revolution about upright axes, for tests of pairs.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "basalt/Vectors.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"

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

// Two surfaces that meet, with points of their curve found near given places.
struct Crossing {
  Owner<Surface> surfaces[2];

  EdgePnt getPnt(XYZ const& near) const {
    EdgePnt pnt;
    for (int i = 0; i < 2; ++i) (void)surfaces[i]->projectPntToSurf(near, pnt[i]);
    EXPECT_EQ(refineSurfIntPoint(surfaces[0].get(), surfaces[1].get(), pnt[0], pnt[1], pnt[0], pnt[1]), ERR_SUCCESS);
    return pnt;
  }
  // With the direction in which the curve leaves the point towards another.
  EdgePntVec getStart(XYZ const& near, XYZ const& towards) const {
    EdgePnt const pnt = getPnt(near);
    Arr<EdgePntVec> starts;
    Arr<double[3]> dirs;
    EXPECT_EQ(findSurfIntDirs(surfaces[0].get(), pnt[0], surfaces[1].get(), pnt[1], &starts, &dirs), ERR_SUCCESS);
    XYZ const way = towards - getPlace(pnt);
    int best = 0;
    for (int i = 1; i < dirs.size(); ++i)
      if (vecDot(dirs[i], way) > vecDot(dirs[best], way)) best = i;
    return starts[best];
  }
  XYZ getPlace(EdgePnt const& pnt) const {
    XYZ P[2];
    for (int i = 0; i < 2; ++i) surfaces[i]->evaluate(pnt[i], P[i]);
    EXPECT_LT(vecDist(P[0], P[1]), TessEpsCntrl().getVertexEps());
    return P[0];
  }
};
