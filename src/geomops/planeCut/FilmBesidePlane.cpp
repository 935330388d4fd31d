#include "geomops/planeCut/FilmBesidePlane.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

constexpr double MAX_GAP = 20;  // in vertex tolerances: a third of a millimetre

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
  if (vecDot(ownNormal, normal) < 0) ownNormal = -ownNormal;
  return Owner<Plane>(new Plane(ownNormal, origin + ownNormal * vecDot(pnt - origin, ownNormal)));
}
