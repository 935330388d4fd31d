/*
 * Turns a stretch between two parameters into points and measures whole lines along their chords.
 * The ends of a stretch are interpolated on their segments, and the points between them are taken
 * as they are. A parameter cache, if the line fills one, serves both the count and the points.
 */
#include "VHLR/quadtree/lines/LinePoints.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

// With 4 segments, 0.6 gives segment 2 and fraction 0.4. The end, 1, gives segment 3 and fraction
// 1, because there is no segment 4.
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
  // If t1 falls on an inner vertex, f1 is 0 and the vertex comes twice, here and as the end. That
  // keeps the count at i1 - i0 + 2.
  for (int i = range.i0 + 1; i <= range.i1; ++i) pnts.append(getPoint(i));
  appendAt(range.i1, range.f1);
  return range;
}

double getPolylineLength(LineVHLR const& line) {
  Arr<double[3]> pnts;
  line.getPoints(pnts, /*perspective=*/false, /*toView=*/false);
  double length = 0;
  for (int i = 1; i < pnts.size(); ++i) length += vecDist(pnts[i - 1], pnts[i]);
  return length;
}
