#include "VHLR/quadtree/lines/LinePoints.h"

#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "VHLR/quadtree/run/NearPlaneSections.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Lines2d.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

static void findSegment(double t, int numSegments, int& segment, double& fraction) {
  segment = int(numSegments * t);
  fraction = numSegments * t - segment;
  if (segment < numSegments) return;
  segment = numSegments - 1;
  fraction = 1;
}

LineRange getPointsInRange(LineVHLR const& line, Arr<double[3]>& pnts, double t0, double t1) {
  pnts.clear();
  Arr<double> cache;
  line.fillParameterCache(cache);
  // Counting the points of a curve costs as much as placing them.
  int const numSegments = (cache.empty() ? line.getPointCount() : cache.size()) - 1;
  A_REQUIRE(numSegments >= 1, {});
  LineRange range;
  findSegment(t0, numSegments, range.i0, range.f0);
  findSegment(t1, numSegments, range.i1, range.f1);

  auto const getPoint = [&](int i) {
    XYZ pnt;
    line.getPoint(i, pnt, cache);
    return pnt;
  };
  auto const appendAt = [&](int segment, double fraction) {
    XYZ const start = getPoint(segment);
    pnts.append(start + (getPoint(segment + 1) - start) * fraction);
  };
  appendAt(range.i0, range.f0);
  for (int i = range.i0 + 1; i <= range.i1; ++i) pnts.append(getPoint(i));
  appendAt(range.i1, range.f1);
  return range;
}

// How far the line goes from its chords between its ends, at most.
static double getRise(LineVHLR const& line, bool perspective) {
  int const numSegments = line.getPointCount() - 1, first = std::min(int(line.m_start * numSegments), numSegments - 1);
  if (numSegments < 2) return 0;
  Arr<double[3]> pnts, places;
  line.getViewPoints(pnts, perspective);
  for (int i = first; i < first + pnts.size() - 1; ++i) {
    // Farthest in the middle of the chord, which the line may not reach.
    double const start = std::max(double(i) / numSegments, line.m_exactStart);
    double const end = std::min(double(i + 1) / numSegments, line.m_exactEnd);
    line.evaluate(std::clamp((start + end) / 2, line.m_start, line.m_end), places.extend());
  }
  line.transformPointsToView(places);
  if (perspective) perspectiveDividePoints(places);
  double highest = 0;
  for (int i = 0; i < places.size(); ++i) {
    double rise;
    projectPointToLine2d(places[i], pnts[i], XYZ(pnts[i + 1]) - XYZ(pnts[i]), /*t=*/nullptr, &rise);
    highest = std::max(highest, rise);
  }
  return highest;
}

// Round sections at the near plane have no points but those of their chords.
static double getRiseOfSection(LineVHLR const& chord) {
  if (chord.m_ownerFace->isPlanar()) return 0;
  Arr<double[3]> pnts;
  chord.getViewPoints(pnts, /*perspective=*/false);
  XYZ rise(getDefaultTessTol(), 0, pnts[0][2]);
  perspectiveDivide(rise);
  return rise.x;
}

double getChordGap(OwnerArr<LineVHLR> const& lines, bool perspective) {
  double highest = 0;
  for (int i = 0; i < lines.size(); ++i) {
    if (lines[i]->getTypeCode() == LineVHLR::TYPE_EDGE) highest = std::max(highest, getRise(*lines[i], perspective));
    if (isNearPlaneSection(*lines[i])) highest = std::max(highest, getRiseOfSection(*lines[i]));
  }
  // A piece of a line whose test point lies that near to a chord is hidden as a whole, up to its farther end.
  return highest / (1 - getTestParam(0, 1));
}

double getPolylineLength(LineVHLR const& line) {
  Arr<double[3]> pnts;
  line.getPoints(pnts, /*perspective=*/false, /*toView=*/false);
  double length = 0;
  for (int i = 1; i < pnts.size(); ++i) length += vecDist(pnts[i - 1], pnts[i]);
  return length;
}
