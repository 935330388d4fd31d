// Benders of a guide line from the origin along x.
#pragma once

#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "solids/bending/GeometryBender.h"

// The quarter turn about (0, 10, 0) from the origin to (10, 10, 0).
inline GArc makeBendingArc() {
  double const range[2] = {0, HALF_PI};
  return GArc(XYZ(0, 10, 0), 10, XYZ(0, -1, 0), XYZ(1, 0, 0), range);
}

// Keeps lengths along the guide line, which is 5 pi long.
inline GeometryBender makeArcBender() {
  return GeometryBender(GLine(XYZ(0, 0, 0), XYZ(5 * PI, 0, 0)), makeBendingArc(), Trf(), TessEpsCntrl());
}

// Onto half a turn of a helix of radius 10 that rises by 4 per radian. The y direction starts towards the axis.
inline GeometryBender makeHelixBender() {
  Owner<GCylindricalHelix> const helix =
      GCylindricalHelix::create(XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 0, 1), /*radius=*/10, /*rise=*/4, 0, PI);
  XYZ start, dir;
  helix->evaluate(/*normalized=*/true, 0, start, nullptr, nullptr, dir);
  Trf atStart;
  Trf::findRigidBodyTrf(XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 1, 0), start, dir, XYZ(-1, 0, 0), &atStart);
  return GeometryBender(GLine(XYZ(0, 0, 0), XYZ(30, 0, 0)), *helix, atStart, TessEpsCntrl());
}
