#include "booleans/solid/FlushFaces.h"

#include <algorithm>
#include <cmath>

#include "basalt/Codes.h"
#include "basalt/Vectors.h"
#include "basalt/geometry/Interval.h"
#include "booleans/solid/VertexInfo.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"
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

namespace {

// Where faces cross, or one goes on from the other, they have no more than that in common.
bool lieOnOneRuling(Arr<VertexInfo> const& vertices, Arr<int> const& places, RuledSurf const& surface, double tol) {
  double ways[2][3];
  surface.evaluate(UV(0.5, 0.5), nullptr, ways);
  XYZ ruling = ways[1];
  return ruling.unit() || std::all_of(places.begin(), places.end(), [&](int i) {
           return vecCross(vertices[i].m_xyz - vertices[places[0]].m_xyz, ruling).length() <= tol;
         });
}

bool areExtrudedAlongOneLine(RuledSurf const& first, RuledSurf const& second) {
  bool areExtruded[2];
  XYZ dirs[2];
  return !first.isExtrudedRuledSurf(&areExtruded[0], dirs[0]) && areExtruded[0] &&
         !second.isExtrudedRuledSurf(&areExtruded[1], dirs[1]) && areExtruded[1] && vecsAreParallel(dirs[0], dirs[1]);
}

// Whether a place on the one lies on the surface of the other, unless it is beyond the other's reach along the profile. sense: 1 or
// -1, by whether the faces look the same way, as at earlier places; 0: there were none.
bool meetAt(UV const& place, Face const* face, Face const* other, double tol, int* sense) {
  XYZ pnt, normal, otherNormal;
  UV foot;
  double dist;
  Envelope reach;
  face->evaluate(place, pnt, nullptr, nullptr, normal);
  if (other->getEnvelope(&reach) || other->projectPntToSurf(pnt, foot, &dist)) return false;
  if (foot.u < reach[0][0] || foot.u > reach[1][0]) return true;
  other->evaluate(foot, nullptr, nullptr, nullptr, otherNormal);
  int const senseHere = vecsAreParallelApprox(normal, otherNormal);
  if (dist > tol || senseHere == 0 || senseHere == -*sense) return false;
  *sense = senseHere;
  return true;
}

// The boundary tells for an extruded face, as each ruling meets it.
bool meetAlongBoundary(Face const* face, Face const* other, double tol, int* sense) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    int const side = it.data()->getSide(face);
    for (int i = 0; i + 1 < it.data()->numPnts(); ++i) {
      UV const start = it.data()->getPnt(i)[side], end = it.data()->getPnt(i + 1)[side];
      // Between stored points the surfaces may bulge apart.
      if (!meetAt(start, face, other, tol, sense) || !meetAt((start + end) * 0.5, face, other, tol, sense))
        return false;
    }
  }
  return true;
}

}

bool areExtrudedFacesFlush(Face const* first, Face const* second, Arr<VertexInfo> const& vertices,
                           Arr<int> const& commonVertices, double tol, bool* lookTheSameWay) {
  auto const* const surface1 = surfaceCast<RuledSurf>(first->getSurface());
  auto const* const surface2 = surfaceCast<RuledSurf>(second->getSurface());
  int sense = 0;
  if (!surface1 || !surface2 || lieOnOneRuling(vertices, commonVertices, *surface1, tol) ||
      !areExtrudedAlongOneLine(*surface1, *surface2) || !meetAlongBoundary(first, second, tol, &sense) ||
      !meetAlongBoundary(second, first, tol, &sense))
    return false;
  *lookTheSameWay = sense == 1;
  return sense != 0;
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
