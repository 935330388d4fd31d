#include "booleans/solid/FlushFaces.h"

#include <algorithm>
#include <cmath>

#include "basalt/Codes.h"
#include "basalt/Vectors.h"
#include "basalt/geometry/Interval.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Of the heights of the face along a direction.
Interval findReach(Face const* face, XYZ const& origin, XYZ const& dir) {
  Interval reach;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    int const side = it.data()->getSide(face);
    for (int i = 0; i < it.data()->numPnts(); ++i) {
      XYZ pnt;
      if (!it.data()->getEdgePntXyz(i, side, pnt)) reach.add(vecDot(pnt - origin, dir));
    }
  }
  return reach;
}

}

bool areFacesNearlyFlush(Face const* first, Face const* second, double tol, bool* lookTheSameWay) {
  Plane const* const plane1 = surfaceCast<Plane>(first->getSurface());
  Plane const* const plane2 = surfaceCast<Plane>(second->getSurface());
  if (!plane1 || !plane2) return false;
  XYZ const normal1 = plane1->getNorm(), normal2 = plane2->getNorm(), origin = plane1->getOrigin();
  double const cosine = vecDot(normal1, normal2);
  // The gap changes along this line of the first plane alone, so its ends decide. How far the planes part elsewhere, at their
  // origins say, means nothing.
  XYZ steepest = normal2 - normal1 * cosine;
  double const slope = steepest.length();
  if (slope > TENTH_DEGREE) return false;
  if (steepest.unit()) steepest = XYZ();
  Interval const reach1 = findReach(first, origin, steepest), reach2 = findReach(second, origin, steepest);
  double const min = std::max(reach1.m_lo, reach2.m_lo), max = std::min(reach1.m_hi, reach2.m_hi);
  if (min > max + tol) return false;
  double const gapAtOrigin = vecDot(origin - plane2->getOrigin(), normal2);
  for (double height : {min, max})
    if (std::abs(gapAtOrigin + height * slope) > tol) return false;
  *lookTheSameWay = (cosine > 0) == (first->isNormalFlipped() == second->isNormalFlipped());
  return true;
}

bool fitsIntoPlaneOf(Face const* face, Face const* other, double tol) {
  Plane const* const plane = surfaceCast<Plane>(other->getSurface());
  return plane && fitsIntoPlane(face, *plane, tol);
}

bool fitsIntoPlane(Face const* face, Plane const& plane, double tol) {
  Interval const reach = findReach(face, plane.getOrigin(), plane.getNorm());
  return -tol <= reach.m_lo && reach.m_hi <= tol;
}

bool isPntNearFace(XYZ const& pnt, Face const& face, double maxDist) {
  UV uv;
  double dist;
  PntWithinState state;
  return !face.projectPntToSurf(pnt, uv, &dist) && dist <= maxDist && !face.isPntWithinFace(uv, maxDist, &state) &&
         state != PNT_OUTSIDE;
}
