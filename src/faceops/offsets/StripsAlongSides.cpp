#include "faceops/offsets/StripsAlongSides.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "basalt/Planar.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/offsets/OffsetBoundaryHelper.h"
#include "intersection/projection/CurveLoopOnSurface.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/Plane.h"

using Polygon = Arr<double[2]>;

// Which part of a segment lies in a range, by a coordinate that runs from start to end. In shares of its length.
static Interval getPartWithin(Interval const& range, double start, double end) {
  double const length = end - start;
  if (range.isEmpty()) return {};
  if (std::abs(length) <= DOUBLE_EPS) return start < range.m_lo || start > range.m_hi ? Interval() : Interval(0, 1);
  auto const [lo, hi] = std::minmax({(range.m_lo - start) / length, (range.m_hi - start) / length});
  return {std::max(lo, 0.0), std::min(hi, 1.0)};
}

namespace {

struct Strip {
  UV m_start, m_dir;
  double m_length, m_width;
  double m_from, m_to;  // places along the side
  Interval m_sure;      // less what neighbours may take at inner corners

  // Where the inner borders cross.
  bool cross(Strip const& other, UV* pnt) const {
    double const turn = vecCross2d(m_dir, other.m_dir);
    if (std::abs(turn) <= DOUBLE_EPS) return false;
    UV const start = getInnerStart();
    *pnt = start + m_dir * (vecCross2d(other.getInnerStart() - start, other.m_dir) / turn);
    return true;
  }
  UV getEnd() const { return m_start + m_dir * m_length; }
  UV getInnerStart() const { return m_start + UV(-m_dir.v, m_dir.u) * m_width; }
  UV getInnerEnd() const { return getInnerStart() + m_dir * m_length; }
  double getAlong(UV const& pnt) const { return vecDot2d(pnt - m_start, m_dir); }
  double getAcross(UV const& pnt) const { return vecCross2d(m_dir, pnt - m_start); }

  // Whether a point on the line of the inner border belongs to it.
  bool reaches(UV const& pnt) const {
    double const along = getAlong(pnt);
    return along >= m_from - TessDefaults::VertexEps && along <= m_to + TessDefaults::VertexEps;
  }

  // Which part of a segment lies in a box along and across the side.
  Interval getPartWithin(Interval const& along, Interval const& across, UV const& start, UV const& end) const {
    Interval const a = ::getPartWithin(along, getAlong(start), getAlong(end));
    Interval const b = ::getPartWithin(across, getAcross(start), getAcross(end));
    return {std::max(a.m_lo, b.m_lo), std::min(a.m_hi, b.m_hi)};
  }

  // tol: for points on the inner border.
  bool contains(UV const& pnt, double tol) const {
    double const along = getAlong(pnt), across = getAcross(pnt);
    return along > m_from && along < m_to && across > 0 && across < m_width - tol;
  }
};

}

// Lets strips beside neighbouring sides reach on to where their inner borders meet. extent: of the outline.
static void joinStrips(double extent, Strip* strip, Strip* next) {
  double const bend = std::max(std::abs(strip->getAcross(next->getEnd())), std::abs(next->getAcross(strip->m_start)));
  UV pnt;
  if (bend <= TessDefaults::VertexEps || !strip->cross(*next, &pnt)) return;  // in one line

  // Inner borders that would only meet far off have a step between them. It runs through the wedge at the corner that no strip
  // covers or, where sides bend slightly inwards, both do.
  double const end = strip->getAlong(pnt), start = next->getAlong(pnt);
  double const farthest = FARTHEST_MEETING_OVER_GAP * vecLength2d(next->getInnerStart() - strip->getInnerEnd());
  bool const hasStep = std::max(end - strip->m_length, -start) > farthest;
  double const turn = vecCross2d(strip->m_dir, next->m_dir);
  double const wedge = std::abs(turn) * std::min(strip->m_width, next->m_width);
  if (turn < 0 && hasStep) {
    strip->m_to += wedge;
    next->m_from -= wedge;
  } else if (turn > 0 && vecDot2d(strip->m_dir, next->m_dir) > std::cos(TessDefaults::TessAngleTol)) {
    strip->m_sure.m_hi -= wedge;
    next->m_sure.m_lo += wedge;
  }

  // One strip would take all of the other, though an outline that bent like this all along would still be almost straight.
  double const length = (strip->m_length + next->m_length) / 2;
  if ((end < 0 || start > next->m_length) && std::abs(turn) * extent < TessDefaults::TessAngleTol * length) return;
  strip->m_to = std::max(strip->m_to, end);
  next->m_from = std::min(next->m_from, start);
  if (turn > 0) return;
  // At an inner corner the line of a neighbour may cut a strip short, but takes all of it only where there is no step.
  if (end > 0 || !hasStep) strip->m_sure.m_hi = std::min(strip->m_sure.m_hi, end);
  if (start < next->m_length || !hasStep) next->m_sure.m_lo = std::max(next->m_sure.m_lo, start);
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
    strips->push_back({start, dir, length, widths[i], 0, length, {0, length}});
  }
  Outline2d box;
  for (Strip const& strip : *strips) box.addPoint(strip.m_start);
  double const extent = box.m_max[0] - box.m_min[0] + box.m_max[1] - box.m_min[1];
  for (size_t i = 0; i < strips->size(); ++i) joinStrips(extent, &(*strips)[i], &(*strips)[(i + 1) % strips->size()]);
  return true;
}

// Whether inner borders cross where no strip lies, but not on that side of the loops on which something is left.
static bool leaveCornerBehind(std::vector<Strip> const& strips, std::vector<Polygon> const& loops, double tol) {
  Polygon outline;
  for (Strip const& strip : strips) std::copy_n(static_cast<double const*>(strip.m_start), 2, outline.extend());
  bool const isHole = isPolygonClockwise(outline);
  for (size_t i = 0; i < strips.size(); ++i) {
    for (size_t j = i + 1; j < strips.size(); ++j) {
      UV pnt;
      auto const isWithin = [&](Polygon const& polygon) { return pntInsidePolygon(pnt, polygon); };
      if (strips[i].cross(strips[j], &pnt) && strips[i].reaches(pnt) && strips[j].reaches(pnt) &&
          std::none_of(strips.begin(), strips.end(), [&](Strip const& s) { return s.contains(pnt, tol); }) &&
          std::any_of(loops.begin(), loops.end(), isWithin) == isHole && isWithin(outline) != isHole)
        return true;
    }
  }
  return false;
}

// Behind another side a strip may end.
static bool isSeenFrom(Strip const& strip, UV const& pnt, std::vector<Strip> const& strips) {
  UV const foot = strip.m_start + strip.m_dir * strip.getAlong(pnt);
  return std::none_of(strips.begin(), strips.end(), [&](Strip const& other) {
    return &other != &strip && boundLinesIntersect2dOLD(foot, pnt, other.m_start, other.getEnd(), 0, nullptr, nullptr);
  });
}

// Whether a side of a loop runs through no strip, as if that side hadn't moved, and has others beside it all the way unless
// it may leave less.
static bool runsAlongStrips(UV const& start, UV const& end, std::vector<Strip> const& strips, bool mayLeaveLess,
                            double slack) {
  double const tol = slack / std::max(slack, vecLength2d(end - start));
  auto const getPnt = [&](double t) { return start + (end - start) * t; };
  Arr<Interval> beside;
  for (double t : {0, 1}) beside.append({t, t});
  for (Strip const& strip : strips) {
    if (std::min(strip.getAcross(start), strip.getAcross(end)) > strip.m_width) continue;
    Interval const through = strip.getPartWithin({strip.m_sure.m_lo + slack, strip.m_sure.m_hi - slack},
                                                 {-TessDefaults::VertexEps, strip.m_width - 2 * slack}, start, end);
    if (through.m_hi - through.m_lo > tol && (isSeenFrom(strip, getPnt(through.m_lo + tol / 2), strips) ||
                                              isSeenFrom(strip, getPnt(through.m_hi - tol / 2), strips)))
      return false;
    beside.append(strip.getPartWithin({strip.m_from - slack, strip.m_to + slack}, {-slack, strip.m_width}, start, end));
  }
  mergeIvls(&beside, tol);
  return mayLeaveLess || beside.size() == 1;
}

bool areLeftByStrips(OwnerArr<CurveLoop> const& loops, bool mayLeaveLess, Arr<double> const& widths,
                     CurveLoop const& outline, Plane const& plane) {
  double const slack = TessDefaults::ShortCurveTol * 2;  // where sides have become too short at both ends
  Arr<double> wider(widths);
  for (double& width : wider) width += slack;
  std::vector<Strip> strips;
  if (!makeStrips(wider, outline, plane, &strips)) return true;
  std::vector<Polygon> polygons(loops.size());
  for (int i = 0; i < loops.size(); ++i) {
    Polygon& polygon = polygons[i];
    if (projectCurveLoopOntoSurface(&plane, loops[i], /*dir=*/nullptr, TessEpsCntrl(), /*projectedLoop=*/nullptr,
                                    PTT_KEEP_PROJECTED, &polygon, /*closed=*/nullptr))
      return true;
    for (int k = 0; k < polygon.size(); ++k)
      if (!runsAlongStrips(UV(polygon[k]), UV(polygon[(k + 1) % polygon.size()]), strips, mayLeaveLess, slack))
        return false;
  }
  return mayLeaveLess || !leaveCornerBehind(strips, polygons, slack / 2);
}
