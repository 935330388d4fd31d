/*
 * Measures squared distances between closed polygons, or between a segment and points, and places
 * chords and integer points relative to a polygon. The public distance functions view their arrays
 * as spans and hand them to two shared workers. The polygon worker runs the segment worker for the
 * sides of each polygon against the corners of the other, and also looks for crossing sides.
 */
#include "gnodeutil/PolygonDistances.h"

#include <cstdint>
#include <span>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "MockUtils";

namespace {

using Pnts = std::span<UV const>;

Pnts makeSpan(Arr<double[2]> const& pnts) {
  return {reinterpret_cast<UV const*>(pnts.data()), static_cast<size_t>(pnts.size())};
}
Pnts makeSpan(Arr<UV> const& pnts) { return {pnts.data(), static_cast<size_t>(pnts.size())}; }

double getLimit(double const* threshold) { return threshold ? *threshold : DOUBLE_EPS * DOUBLE_EPS; }

Err findSegmentDistSqr(UV const& a, UV const& b, Pnts pnts, double& distSqr, double const* threshold) {
  distSqr = 0;
  if (pnts.empty() || (threshold && *threshold < 0)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  double const limit = getLimit(threshold);
  UV dir;
  vecSub2d(b, a, dir);
  // Normalising makes the dot products below lengths along the segment and the cross product a
  // height over it.
  if (vecUnit2d(dir)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments - too short segment");

  distSqr = UNSET_DOUBLE;
  for (size_t i = pnts.size(); i-- > 0;) {
    UV fromA, fromB;
    vecSub2d(pnts[i], a, fromA);
    vecSub2d(pnts[i], b, fromB);
    double found;
    // Before a the nearest place is a, past b it is b, and between them it is the foot of the
    // height. For (0,0) to (4,0), the point (-3,4) has the dot product -3 and gives 25, while
    // (2,3) has the height -3 and gives 9.
    if (vecDot2d(fromA, dir) < DOUBLE_EPS) {
      found = vecLength2dSqr(fromA);
    } else if (vecDot2d(fromB, dir) > -DOUBLE_EPS) {
      found = vecLength2dSqr(fromB);
    } else {
      double const height = vecCross2d(fromB, dir);
      found = height * height;
    }
    if (!(found < distSqr)) continue;
    distSqr = found;
    // After this exit the result is some distance below the limit, not surely the smallest. A
    // threshold of 0 never triggers it.
    if (distSqr < limit) break;
  }
  return ERR_SUCCESS;
}

// Segment k of a closed polygon ends at its corner k.
UV const& getStart(Pnts polygon, size_t k) { return k == 0 ? polygon.back() : polygon[k - 1]; }

// When the boundaries don't meet, the smallest distance is reached at a corner of one of them, so
// sides against corners, both ways, suffice.
Err findPolygonDistSqr(Pnts a, Pnts b, double& distSqr, double const* threshold) {
  distSqr = 0;
  if (a.size() < 3 || b.size() < 3 || (threshold && *threshold < 0))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  double const limit = getLimit(threshold);
  distSqr = UNSET_DOUBLE;
  // True when the search is over.
  auto const lookAt = [&](Pnts segments, size_t k, Pnts corners, Err& err) {
    double found;
    // A side too short to have a direction fails the whole search, so the last corner must not
    // repeat the first.
    if (findSegmentDistSqr(getStart(segments, k), segments[k], corners, found, threshold)) {
      A_WARN(8, "Unexpected failure");
      err = ERR_FAILURE;
      return true;
    }
    if (found < distSqr) distSqr = found;
    return distSqr < limit;
  };

  Err err = ERR_SUCCESS;
  for (size_t k = 0; k < b.size(); ++k)
    if (lookAt(b, k, a, err)) return err;
  for (size_t k = 0; k < a.size(); ++k) {
    if (lookAt(a, k, b, err)) return err;
    // Corners alone miss a crossing: a 10 by 2 bar and a 2 by 10 bar with the same centre would
    // give 16, as their corners stay 4 away from the other's sides.
    for (size_t m = 0; m < b.size(); ++m) {
      CurveIntersectionType const crossing =
          boundLinesIntersect2d(getStart(a, k), a[k], getStart(b, m), b[m], DOUBLE_EPS);
      if (crossing == CIT_NONE) continue;
      if (crossing == CIT_FAILURE)
        return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Utility failure - probably abused by bad arguments");
      distSqr = 0;
      return ERR_SUCCESS;
    }
  }
  return ERR_SUCCESS;
}

}

Err mock_closedPolylineMinDistSqr(Arr<double[2]> const& a, Arr<double[2]> const& b, double& distSqr,
                                  double const* threshold) {
  return findPolygonDistSqr(makeSpan(a), makeSpan(b), distSqr, threshold);
}

Err mock_closedPolylineMinDistSqr(Arr<UV> const& a, Arr<UV> const& b, double& distSqr, double const* threshold) {
  return findPolygonDistSqr(makeSpan(a), makeSpan(b), distSqr, threshold);
}

Err mock_findMinBoundedSegmentVertexArrayDistSqr2d(double const* a, double const* b, Arr<double[2]> const& pnts,
                                                   double& distSqr, double const* threshold) {
  distSqr = 0;
  if (!a || !b) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  return findSegmentDistSqr(a, b, makeSpan(pnts), distSqr, threshold);
}

// A side at one end of the chord runs along it.
static bool runsAlongSide(Arr<double[2]> const& polygon, int i, int j, double const chord[2]) {
  int const n = polygon.size();
  auto const compare = [&](int from, int to) {
    double side[2];
    vecSub2d(polygon[(to + n) % n], polygon[from], side);
    return vecsAreParallel2d(side, chord);
  };
  // The chord points from i to j, so a side leaving j lies on it when it points the opposite way
  // (-1), and a side leaving i when it points the same way (1).
  return compare(j, j + 1) == -1 || compare(j, j - 1) == -1 || compare(i, i + 1) == 1 || compare(i, i - 1) == 1;
}

Err findChordPositionFor2dRegion(Arr<double[2]> const& polygon, int i, int j, int* position) {
  if (position) *position = 0;
  int const n = polygon.size();
  if (!position || n < 3 || i < 0 || i >= n || j < 0 || j >= n)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if ((i + 1) % n == j || (j + 1) % n == i) return ERR_SUCCESS;
  double chord[2];
  vecSub2d(polygon[j], polygon[i], chord);
  if (runsAlongSide(polygon, i, j, chord)) return ERR_SUCCESS;

  for (int k = 0; k < n; ++k) {
    int const next = (k + 1) % n;
    if (k == i || k == j || next == i || next == j) continue;
    CurveIntersectionType const crossing =
        boundLinesIntersect2d(polygon[i], polygon[j], polygon[k], polygon[next], DOUBLE_EPS);
    if (crossing == CIT_FAILURE) return A_FAIL(ERR_FAILURE, 8, "Unexpected");
    if (crossing != CIT_NONE) return ERR_SUCCESS;
  }

  // With no side crossed, the chord lies wholly inside or wholly outside, so its middle decides
  // for all of it.
  double middle[2];
  vecLinCom2d(0.5, polygon[i], 0.5, polygon[j], middle);
  *position = pntInsidePolygon(middle, polygon) ? -1 : 1;
  return ERR_SUCCESS;
}

// Where the side from a to b has the given height. The product of two differences of integers fits 64 bits only without
// its sign.
static double getCrossing(int const* a, int const* b, int height) {
  std::int64_t const rise = std::int64_t(height) - a[1], run = std::int64_t(a[0]) - b[0];
  double const size = static_cast<double>(std::uint64_t(std::abs(rise)) * std::uint64_t(std::abs(run)));
  double const product = (rise < 0) != (run < 0) ? -size : size;
  // The caller passes sides whose ends differ in height, so the divisor isn't 0. From (0,0) to
  // (4,8) at height 2, rise 2 and run -4 give -8, and -8 / -8 puts the crossing at x = 1.
  return a[0] + product / static_cast<double>(std::int64_t(a[1]) - b[1]);
}

bool pntInsideIntPolygon(int n, int const (*vertices)[2], int const* pnt) {
  bool isInside = false;
  for (int i = 0; i < n; ++i) {
    int const *const a = vertices[i], *const b = vertices[i + 1 < n ? i + 1 : 0];
    // Counts the sides met towards smaller x; an odd number means inside. An end at the point's
    // own height counts as not below it, so a level side is skipped and a boundary that passes
    // through that height at a corner is counted once.
    if ((a[1] < pnt[1]) != (b[1] < pnt[1]) && pnt[0] > getCrossing(a, b, pnt[1])) isInside = !isInside;
  }
  return isInside;
}
