#include "faceops/offsets/StripsAlongSides.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "basalt/Planar.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/projection/CurveLoopOnSurface.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/Plane.h"

namespace {

struct Strip {
  UV m_start, m_dir;
  double m_length, m_width;
  double m_from, m_to;  // places along the side

  // Where the inner borders cross.
  bool cross(Strip const& other, UV* pnt) const {
    double const turn = vecCross2d(m_dir, other.m_dir);
    if (std::abs(turn) <= DOUBLE_EPS) return false;
    UV const start = getInnerStart();
    *pnt = start + m_dir * (vecCross2d(other.getInnerStart() - start, other.m_dir) / turn);
    return true;
  }
  UV getInnerStart() const { return m_start + UV(-m_dir.v, m_dir.u) * m_width; }
  double getAlong(UV const& pnt) const { return vecDot2d(pnt - m_start, m_dir); }

  // Whether a point on the line of the inner border belongs to it.
  bool reaches(UV const& pnt) const {
    double const along = getAlong(pnt);
    return along >= m_from - TessDefaults::VertexEps && along <= m_to + TessDefaults::VertexEps;
  }

  // tol: for points on the inner border.
  bool contains(UV const& pnt, double tol) const {
    double const along = getAlong(pnt), across = vecCross2d(m_dir, pnt - m_start);
    return along > m_from && along < m_to && across > 0 && across < m_width - tol;
  }
};

}

static bool makeStrips(Arr<double> const& widths, CurveLoop const& outline, Plane const& plane,
                       std::vector<Strip>* strips) {
  for (int i = 0; i < widths.size(); ++i) {
    GCurve const& side = *outline.getCurves()[i];
    XYZ ends[2];
    UV start, end;
    side.getEnds(ends[0], ends[1]);
    if (side.curveType() != GCT_LINE || plane.projectPntToSurf(ends[0], start) || plane.projectPntToSurf(ends[1], end))
      return false;
    UV dir = end - start;
    double const length = vecLength2d(dir);
    if (vecUnit2d(dir)) return false;
    strips->push_back({start, dir, length, widths[i], 0, length});
  }
  for (size_t i = 0; i < strips->size(); ++i) {
    Strip &strip = (*strips)[i], &next = (*strips)[(i + 1) % strips->size()];
    UV pnt;
    if (!strip.cross(next, &pnt)) return false;
    strip.m_to = std::max(strip.m_to, strip.getAlong(pnt));
    next.m_from = std::min(next.m_from, next.getAlong(pnt));
  }
  return true;
}

// As much may go with sides that have become too short.
static double getSlack(Arr<double> const& widths) { return TessDefaults::ShortCurveTol * (1 + widths.size()); }

bool surelyLeaveSome(Arr<double> const& widths, CurveLoop const& outline, Plane const& plane) {
  double const slack = getSlack(widths);
  Arr<double> wider(widths);
  for (double& width : wider) width += slack;
  std::vector<Strip> strips;
  if (!makeStrips(wider, outline, plane, &strips)) return false;
  Arr<double[2]> polygon;
  for (Strip const& strip : strips) std::copy_n(static_cast<double const*>(strip.m_start), 2, polygon.extend());

  // What is left has corners where inner borders cross.
  for (size_t i = 0; i < strips.size(); ++i) {
    for (size_t j = i + 1; j < strips.size(); ++j) {
      UV pnt;
      if (strips[i].cross(strips[j], &pnt) && strips[i].reaches(pnt) && strips[j].reaches(pnt) &&
          std::none_of(strips.begin(), strips.end(), [&](Strip const& s) { return s.contains(pnt, slack / 2); }) &&
          pntInsidePolygon(pnt, polygon))
        return true;
    }
  }
  return false;
}

static bool areOnOneSide(UV const& a, UV const& b, UV const& start, UV const& dir) {
  return vecCross2d(dir, a - start) * vecCross2d(dir, b - start) > 0;
}

bool reachesIntoStrip(CurveLoop const& loop, Arr<double> const& widths, CurveLoop const& outline, Plane const& plane) {
  std::vector<Strip> strips;
  Arr<double[2]> polygon;
  if (!makeStrips(widths, outline, plane, &strips) ||
      projectCurveLoopOntoSurface(&plane, &loop, /*dir=*/nullptr, TessEpsCntrl(), /*projectedLoop=*/nullptr,
                                  PTT_KEEP_PROJECTED, &polygon, /*closed=*/nullptr))
    return false;
  // Behind another side a strip may end.
  auto const isSeenFrom = [&](Strip const& strip, UV const& place, UV const& across) {
    return std::all_of(strips.begin(), strips.end(), [&](Strip const& other) {
      UV const end = other.m_start + other.m_dir * other.m_length;
      return &other == &strip || areOnOneSide(place, place + across, other.m_start, other.m_dir) ||
             areOnOneSide(other.m_start, end, place, across);
    });
  };
  constexpr double SHARES[] = {0.25, 0.5, 0.75};
  double const slack = getSlack(widths);
  return std::any_of(strips.begin(), strips.end(), [&](Strip const& strip) {
    if (strip.m_width < 2 * slack) return false;
    UV const across = UV(-strip.m_dir.v, strip.m_dir.u) * (strip.m_width - slack);
    return std::any_of(std::begin(SHARES), std::end(SHARES), [&](double share) {
      UV const place = strip.m_start + strip.m_dir * (strip.m_length * share);
      return pntInsidePolygon(place + across, polygon) && isSeenFrom(strip, place, across);
    });
  });
}
