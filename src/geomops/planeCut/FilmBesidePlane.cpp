#include "geomops/planeCut/FilmBesidePlane.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/nodes/GOutliner.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

// In vertex tolerances: a third of a millimetre beside the face, and what that may grow to where the body ends.
constexpr double MAX_GAP = 20, MAX_DRIFT = 100;

// Nearly all faces are out of question at their first point.
static bool isAllButIn(Face const* face, XYZ const& origin, XYZ const& normal, double maxGap) {
  if (!face->isPlanar()) return false;
  double gap = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment())
    for (int i = 0; i < it.data()->numPnts(); ++i) {
      XYZ pnt;
      if (it.data()->getEdgePntXyz(i, it.data()->getSide(face), pnt)) return false;
      gap = std::max(gap, std::abs(vecDot(pnt - origin, normal)));
      if (gap > maxGap) return false;
    }
  return gap > DOUBLE_EPS;
}

// Slivers may look anywhere: their planes would cut another part of the body.
static bool stayTogether(XYZ const& normal, XYZ const& otherNormal, Geometry const& body) {
  XYZ across;
  vecCross(normal, otherNormal, across);
  Outline box;
  return !GOutliner::computeOutline(&body, &box) &&
         across.length() * box.getDiagonalLength() < MAX_DRIFT * body.getVertexTol();
}

Owner<Plane> findPlaneOfFilm(Geometry const& body, Plane const& plane) {
  XYZ const origin = plane.getOrigin(), normal = plane.getNorm();
  Face const* largest = nullptr;
  double largestArea = 0;
  for (ConstActiveFaceIter it(&body); !it.isDone(); it.increment()) {
    if (!isAllButIn(it.data(), origin, normal, MAX_GAP * body.getVertexTol())) continue;
    double const area = it.data()->computeArea(/*allowNegative=*/true);
    if (area <= largestArea) continue;
    largest = it.data();
    largestArea = area;
  }
  if (!largest) return nullptr;
  XYZ pnt, ownNormal;
  largest->evaluate(UV(), pnt, /*d1=*/nullptr, /*d2=*/nullptr, ownNormal);
  if (!stayTogether(ownNormal, normal, body)) return nullptr;
  if (vecDot(ownNormal, normal) < 0) ownNormal = -ownNormal;
  return Owner<Plane>(new Plane(ownNormal, origin + ownNormal * vecDot(pnt - origin, ownNormal)));
}
