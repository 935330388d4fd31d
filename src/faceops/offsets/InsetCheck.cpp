#include "faceops/offsets/InsetCheck.h"

#include <algorithm>

#include "basalt/Planar.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/projection/CurveLoopOnSurface.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/Plane.h"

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

  bool isOuter() const { return vecCross2d(m_before, m_after) > 0; }
  // Where it is when the sides have moved inwards. cut: what it has gone along them.
  UV move(double distance, double* cut) const {
    *cut = distance * vecCross2d(m_before, m_after) / std::max(DOUBLE_EPS, 1 + vecDot2d(m_before, m_after));
    return m_pnt + m_after * *cut + UV(-m_after.v, m_after.u) * distance;
  }
  // Whether it is an inner one, and the point lies between it and where it has moved.
  bool passes(UV const& pnt, double distance) const {
    UV const toPnt = pnt - m_pnt;
    return !isOuter() && vecDot2d(m_before, toPnt) >= 0 && vecDot2d(m_after, toPnt) <= 0 &&
           vecCross2d(m_before, toPnt) < distance && vecCross2d(m_after, toPnt) < distance;
  }
};

}

static std::vector<Corner> findCorners(Polygon const& polygon) {
  std::vector<Corner> corners;
  int const count = polygon.size();
  for (int i = 0; i < count; ++i) {
    UV const pnt(polygon[i]);
    UV before = pnt - UV(polygon[(i + count - 1) % count]), after = UV(polygon[(i + 1) % count]) - pnt;
    double const longerSide = std::max(vecLength2d(before), vecLength2d(after));
    if (!vecUnit2d(before) && !vecUnit2d(after)) corners.push_back({pnt, before, after, longerSide});
  }
  return corners;
}

// The outer corners that no side has passed after that distance.
static std::vector<UV> findCornersLeft(Polygon const& outline, double distance) {
  std::vector<Corner> const corners = findCorners(outline);
  std::vector<UV> left;
  for (Corner const& corner : corners) {
    double cut;
    UV const pnt = corner.move(distance, &cut);
    double const passed = distance - TessDefaults::VertexEps;
    // One that has gone beyond both sides may lie outside.
    if (corner.isOuter() && cut <= corner.m_longerSide && !pntOnPolygon(pnt, outline, passed) &&
        std::none_of(corners.begin(), corners.end(), [&](Corner const& other) { return other.passes(pnt, passed); }))
      left.push_back(pnt);
  }
  return left;
}

void removeLoopsAroundNothing(CurveLoop const& outline, Plane const& plane, double distance,
                              OwnerArr<CurveLoop>* loops) {
  Polygon const sides = getPolygon(outline, plane);
  double const least = distance - TOL * outline.numCurves();
  for (int i = loops->size() - 1; i >= 0; --i) {
    Polygon const corners = getPolygon(*(*loops)[i], plane);
    if (std::all_of(corners.begin(), corners.end(), [&](auto const& pnt) { return pntOnPolygon(pnt, sides, least); }))
      loops->remove(i);
  }
}

static bool hasCornerBeside(Polygon const& corners, Polygon const& sides, double distance) {
  return std::any_of(corners.begin(), corners.end(),
                     [&](auto const& pnt) { return pntOnPolygon(pnt, sides, distance); });
}

bool isInset(std::vector<CurveLoop const*> const& loops, CurveLoop const& outline, Plane const& plane, double distance,
             bool mayBridge) {
  // Sides that became too short have gone, and what goes on from their neighbours is off by as much.
  int numGone = outline.numCurves();
  for (CurveLoop const* loop : loops) numGone -= loop->numCurves();
  double const slack = TOL * (1 + std::max(0, numGone));
  bool const hasAllSides = numGone == 0 && loops.size() == 1;
  if (hasAllSides || distance <= slack) return true;

  mayBridge &= std::any_of(outline.getCurves().begin(), outline.getCurves().end(),
                           [](auto const& curve) { return curve->curveType() != GCT_LINE; });
  Polygon const sides = getPolygon(outline, plane);
  std::vector<Polygon> insets;
  for (CurveLoop const* loop : loops) {
    insets.push_back(getPolygon(*loop, plane));
    if (!mayBridge && (hasCornerBeside(insets.back(), sides, distance - slack) ||
                       hasCornerBeside(sides, insets.back(), distance - slack)))
      return false;
  }
  auto const isWithin = [&](double const* pnt) {
    return std::any_of(insets.begin(), insets.end(),
                       [&](Polygon const& inset) { return pntInsidePolygon(pnt, inset); });
  };
  std::vector<UV> const left = findCornersLeft(sides, distance + slack);
  return std::none_of(sides.begin(), sides.end(), isWithin) && std::all_of(left.begin(), left.end(), isWithin);
}

bool reachesBeyond(CurveLoop const& loop, CurveLoop const& outline, Plane const& plane) {
  Polygon const polygon = getPolygon(loop, plane), sides = getPolygon(outline, plane);
  for (int i = 0; i < polygon.size(); ++i) {
    UV const start(polygon[i]), middle = (start + UV(polygon[(i + 1) % polygon.size()])) * 0.5;
    for (UV const& pnt : {start, middle})
      if (!pntInsidePolygon(pnt, sides) && !pntOnPolygon(pnt, sides, TOL)) return true;
  }
  return false;
}
