#include "faceops/offsets/InsetCheck.h"

#include <algorithm>
#include <vector>

#include "basalt/Planar.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/projection/CurveLoopOnSurface.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/Plane.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

bool isSoundOffsetLoop(CurveLoop const& offsetLoop, EdgeLoop const& loop) {
  if (offsetLoop.isOpen() || offsetLoop.checkNotNbrsIntersect(/*allPairs=*/true)) return false;
  Face const* const face = loop.getFace();
  Arr<double[2]> polygon;
  bool isClosed = false;
  if (projectCurveLoopOntoSurface(face->getSurface(), &offsetLoop, /*dir=*/nullptr, TessEpsCntrl(),
                                  /*projectedLoop=*/nullptr, PTT_KEEP_PROJECTED, &polygon, &isClosed) ||
      !isClosed)
    return true;  // it runs around the surface
  return isPolygonClockwise(polygon) == (loop.isCCW() == isFaceAgainstParameters(face));
}

static constexpr double TOL = TessDefaults::ShortCurveTol;

using Polygon = Arr<double[2]>;

static Polygon getPolygon(CurveLoop const& loop, Plane const& plane) {
  Polygon polygon;
  (void)projectCurveLoopOntoSurface(&plane, &loop, /*dir=*/nullptr, TessEpsCntrl(), /*projectedLoop=*/nullptr,
                                    PTT_KEEP_PROJECTED, &polygon, /*closed=*/nullptr);
  return polygon;
}

namespace {

struct Corner {
  UV m_pnt, m_before, m_after;  // with the directions of the sides
  double m_longerSide;

  double getTurn() const {  // the tangent of half the angle, positive to the left
    return vecCross2d(m_before, m_after) / std::max(DOUBLE_EPS, 1 + vecDot2d(m_before, m_after));
  }
  // Whether it is an inner one, and the point lies between it and where it comes when the sides move.
  bool passes(UV const& pnt, double distance) const {
    UV const toPnt = pnt - m_pnt;
    return vecDot2d(m_before, toPnt) >= 0 && vecDot2d(m_after, toPnt) <= 0 && getTurn() < 0 &&
           vecCross2d(m_before, toPnt) < distance && vecCross2d(m_after, toPnt) < distance;
  }
};

}

// Whether an outer corner comes to lie outside them when the sides move inwards, though no other side passes it.
static bool lackCorner(std::vector<Polygon> const& insets, Polygon const& outline, double distance) {
  std::vector<Corner> corners;
  int const count = outline.size();
  for (int i = 0; i < count; ++i) {
    UV const pnt(outline[i]);
    UV before = pnt - UV(outline[(i + count - 1) % count]), after = UV(outline[(i + 1) % count]) - pnt;
    double const longerSide = std::max(vecLength2d(before), vecLength2d(after));
    if (!vecUnit2d(before) && !vecUnit2d(after)) corners.push_back({pnt, before, after, longerSide});
  }
  auto const isWithin = [&](UV const& pnt) {
    return std::any_of(insets.begin(), insets.end(),
                       [&](Polygon const& inset) { return pntInsidePolygon(pnt, inset); });
  };
  double const passed = distance - TessDefaults::VertexEps;
  return std::any_of(corners.begin(), corners.end(), [&](Corner const& corner) {
    double const along = distance * corner.getTurn();
    UV const inwards(-corner.m_after.v, corner.m_after.u);
    UV const pnt = corner.m_pnt + corner.m_after * along + inwards * distance;
    // One that has gone beyond both sides may lie outside the outline.
    return along > 0 && along <= corner.m_longerSide && !isWithin(pnt) && !pntOnPolygon(pnt, outline, passed) &&
           std::none_of(corners.begin(), corners.end(), [&](Corner const& other) { return other.passes(pnt, passed); });
  });
}

bool reduceToInset(OwnerArr<CurveLoop>* loops, CurveLoop const& outline, Plane const& plane, double distance,
                   bool mayBridge) {
  Polygon const sides = getPolygon(outline, plane);
  std::vector<Polygon> insets;
  int numGone = outline.numCurves();
  for (int i = loops->size() - 1; i >= 0; --i) {
    Polygon inset = getPolygon(*(*loops)[i], plane);
    double const least = distance - TOL * outline.numCurves();
    if (std::all_of(inset.begin(), inset.end(), [&](auto const& pnt) { return pntOnPolygon(pnt, sides, least); })) {
      loops->remove(i);
      continue;
    }
    numGone -= (*loops)[i]->numCurves();
    insets.push_back(std::move(inset));
  }
  // Sides that became too short have gone, and what goes on from their neighbours is off by as much.
  double const slack = TOL * (1 + std::max(0, numGone));
  bool const hasAllSides = numGone == 0 && loops->size() == 1;
  if (hasAllSides || distance <= slack) return true;

  mayBridge &= std::any_of(outline.getCurves().begin(), outline.getCurves().end(),
                           [](auto const& curve) { return curve->curveType() != GCT_LINE; });
  auto const areApart = [&](Polygon const& a, Polygon const& b) {
    return std::none_of(a.begin(), a.end(), [&](auto const& pnt) { return pntOnPolygon(pnt, b, distance - slack); });
  };
  for (Polygon const& inset : insets)
    if (!mayBridge && !(areApart(inset, sides) && areApart(sides, inset))) return false;
  return !lackCorner(insets, sides, distance + slack);
}
