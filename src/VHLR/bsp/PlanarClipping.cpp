/*
 * Cuts points, segments and convex polygons in x and y, while depths and optional surface
 * parameters are interpolated along. The public functions are thin: they wrap their arrays in
 * Corners and CornerSink, so that one routine serves polygons with and without parameters. Cuts
 * along an axis take a single pass over the edges. Cuts along a segment first measure the signed
 * distance of each corner, return early when the polygon lies on one side, and only then fill both
 * outputs. Segments are left to CellClipper, whose result is turned back into the direction of the
 * line.
 */
#include "VHLR/bsp/PlanarClipping.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VHLR/bsp/CellClipper.h"
#include "VHLR/bsp/GLineVhlr.h"
#include "VHLR/bsp/TreeSwitches.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/SignOf.h"

namespace {

// This bounds an area and not a distance, so the band narrows as the edge grows: 0.025 to each
// side of an edge of length 10, but 0.25 for length 1.
constexpr double AREA_BAND = 0.25;    // doubled areas up to here have no sign
constexpr double MIN_CLIPPED = 1e-6;  // squared length on the page
constexpr double MIN_CHORD_OVERLAP = 0.001;

// The sign tells on which side of the line from a to b the point p lies. Depths play no part.
int getAreaSign(double const p[3], double const a[3], double const b[3]) {
  return signOf((a[0] - p[0]) * (b[1] - p[1]) - (a[1] - p[1]) * (b[0] - p[0]), AREA_BAND);
}

// A polygon that is read, with surface parameters or null.
struct Corners {
  Arr<double[3]> const& m_points;
  Arr<double[2]> const* m_uvs;
};

// A polygon that is written.
struct CornerSink {
  Arr<double[3]>* m_points;
  // When this is set, the polygon that is read must have parameters too, since they are
  // dereferenced without a test.
  Arr<double[2]>* m_uvs;

  // For what a straight cut leaves of a convex polygon.
  void reserve(Corners const& from) const {
    // A straight cut can take off one corner and put two in its place, so a square may leave five
    // corners.
    int const numPoints = from.m_points.size() + 1;
    m_points->reserve(numPoints);
    if (m_uvs) m_uvs->reserve(numPoints);
  }
  void append(Corners const& from, int i) const {
    m_points->append(from.m_points[i]);
    if (m_uvs) m_uvs->append((*from.m_uvs)[i]);
  }
  // The point at fraction t of the way from corner i to corner j.
  void appendBetween(Corners const& from, int i, int j, double t) const {
    XYZ const p = from.m_points[i], q = from.m_points[j];
    m_points->append(p + t * (q - p));
    if (!m_uvs) return;
    UV const uvP = (*from.m_uvs)[i], uvQ = (*from.m_uvs)[j];
    m_uvs->append(uvP + (uvQ - uvP) * t);
  }
};

// Walks the edges from the last corner round, so the output begins with the last corner of the
// input, even if nothing is cut. The output is filled as the walk goes on and the result is known
// only at its end. A polygon without corners gives CLIP_NOTHING.
int clipAtAxis(Corners const& polygon, int axis, bool keepGreater, double value, CornerSink const& out) {
  int const n = polygon.m_points.size();
  // Positive on the side that is kept, whichever that is, so the loop needs no second case.
  auto const getDistance = [&](int i) {
    double const x = polygon.m_points[i][axis];
    return keepGreater ? x - value : value - x;
  };
  out.reserve(polygon);
  bool isCut = false, isEmpty = true;
  int previous = n - 1;
  double distance = n > 0 ? getDistance(previous) : 0;
  for (int i = 0; i < n; previous = i++) {
    double const next = getDistance(i);
    int const side = signOf(distance, AXIS_EPS);
    if (side >= 0) out.append(polygon, previous);
    // Both ends must be clearly off the line. A corner on it is appended as itself, and a crossing
    // point there would double it.
    bool const crosses = side != 0 && signOf(next, AXIS_EPS) == -side;
    // With value 4 and the greater side kept, an edge from 0 to 10 has distances -4 and 6, so t =
    // |-4 / -10| = 0.4 and the new corner lies at 4.
    if (crosses) out.appendBetween(polygon, previous, i, std::abs(distance / (distance - next)));
    isCut |= crosses;
    isEmpty &= side < 0 && !crosses;
    distance = next;
  }
  return isEmpty ? CLIP_NOTHING : isCut ? CLIP_CUT : CLIP_ALL;
}

void splitByDistances(Corners const& polygon, Arr<double> const& distances, CornerSink const& positive,
                      CornerSink const& negative) {
  positive.reserve(polygon);
  negative.reserve(polygon);
  int const n = polygon.m_points.size();
  for (int i = 0; i < n; ++i) {
    double const distance = distances[i];
    // A corner within PAGE_EPS of the line passes both tests and goes to both parts, which
    // therefore share it.
    if (!(distance < -PAGE_EPS)) positive.append(polygon, i);
    if (!(distance > PAGE_EPS)) negative.append(polygon, i);
    // The corner is in both parts already, so the edge that starts there needs no crossing point.
    if (std::abs(distance) <= PAGE_EPS) continue;
    int const j = i + 1 == n ? 0 : i + 1;
    double const next = distances[j];
    if (!((distance > 0 && next < 0) || (distance < 0 && next > 0))) continue;
    // The signs differ, so the divisor can't be zero. Distances 3 and -1 give t = 0.75.
    double const t = std::abs(distance / (distance - next));
    positive.appendBetween(polygon, i, j, t);
    negative.appendBetween(polygon, i, j, t);
  }
}

// The return value speaks of the right side. Only CLIP_CUT and CLIP_BESIDE come with filled
// outputs; the other results leave before anything is written.
int splitAtLine(Corners const& polygon, double const a[3], double const b[3], CornerSink const& right,
                CornerSink const& left) {
  double const way[2] = {b[0] - a[0], b[1] - a[1]};
  double const length = guardedSqrt(way[0] * way[0] + way[1] * way[1]);
  if (length == 0) return CLIP_ALL;  // no line, and nothing to split at
  // Points to the right of the way: from (0, 0) to (0, 10) the normal is (1, 0), so a greater x
  // has a positive distance.
  double const normal[2] = {way[1] / length, -way[0] / length};
  double const offset = -(normal[0] * a[0] + normal[1] * a[1]);
  auto const getDistance = [&](double const p[3]) { return normal[0] * p[0] + normal[1] * p[1] + offset; };

  static thread_local Arr<double> distances;  // keeps its memory from edge to edge
  distances.clear();
  double lowest = UNSET_DOUBLE, highest = -UNSET_DOUBLE;
  for (double const(&p)[3] : polygon.m_points) {
    double const distance = distances.append(getDistance(p));
    lowest = std::min(lowest, distance);
    highest = std::max(highest, distance);
  }
  // Tested first, so a polygon that lies wholly within PAGE_EPS of the line counts as nothing and
  // not as all.
  if (highest <= PAGE_EPS) return CLIP_NOTHING;
  if (lowest >= -PAGE_EPS) return CLIP_ALL;

  splitByDistances(polygon, distances, right, left);
  // Where the cut lies along the segment is looked at only while this mode is set. Otherwise a cut
  // beyond the ends of the segment is also reported as CLIP_CUT.
  if (!DebugModes::GfxDontUseVhlrAccuracyCorrection.isSet()) return CLIP_CUT;

  // The longer direction of the segment, so that its extent there isn't zero and the two ranges
  // can be compared as plain numbers.
  int const axis = std::abs(way[0]) > std::abs(way[1]) ? 0 : 1;
  double cut[2] = {UNSET_DOUBLE, -UNSET_DOUBLE};  // where it runs along the axis
  for (double const(&p)[3] : *right.m_points) {
    // The right part has no corner below -PAGE_EPS, so what passes here lies on the line.
    if (getDistance(p) > PAGE_EPS) continue;
    cut[0] = std::min(cut[0], p[axis]);
    cut[1] = std::max(cut[1], p[axis]);
  }
  // For a segment from 0 to 10, a cut from 9.9995 to 20 is beside it, as 9.9995 > 9.999. Touching
  // at an end isn't enough.
  bool const isBeside = cut[0] > std::max(a[axis], b[axis]) - MIN_CHORD_OVERLAP ||
                        std::min(a[axis], b[axis]) + MIN_CHORD_OVERLAP > cut[1];
  return isBeside ? CLIP_BESIDE : CLIP_CUT;
}

}

bool isPointInTriangle2d(double const p[3], double const a[3], double const b[3], double const c[3]) {
  int const signs[3] = {getAreaSign(p, a, b), getAreaSign(p, b, c), getAreaSign(p, c, a)};
  auto const [lowest, highest] = std::minmax({signs[0], signs[1], signs[2]});
  // Mixed signs give a negative product and mean outside, so either orientation of the triangle
  // works. Signs 1, 1, 0 are on an edge and count as inside; three zeros tell nothing and give
  // false.
  return lowest * highest >= 0 && (lowest != 0 || highest != 0);
}

int segmentReachesCell(GBspTreeCell const& cell, double const e0[3], double const e1[3]) {
  return CellClipper(cell, e0, e1).clip() ? CELL_REACHED : CELL_MISSED;
}

int clipLineToCell(GLineVhlr const& line, GBspTreeCell const& cell, double q0[3], double q1[3]) {
  CellClipper clipper(cell, line.m_p0, line.m_p1);
  if (!clipper.clip()) return CLIP_NOTHING;
  double const *first = clipper.m_first, *second = clipper.m_second;
  // The clipper may hold the ends the other way round, but callers rely on q0 being the end nearer
  // to the start of the line.
  if (clipper.m_isSwapped) std::swap(first, second);
  std::copy_n(first, 3, q0);
  std::copy_n(second, 3, q1);
  // Returned before the length is tested, so a short line that lies wholly in the cell is kept.
  if (!clipper.m_isCut) return CLIP_ALL;
  double const dx = q1[0] - q0[0], dy = q1[1] - q0[1];
  // Squared, so the limit is a length of 0.001 on the page. The ends have been written by then,
  // even if the result is CLIP_NOTHING.
  return dx * dx + dy * dy < MIN_CLIPPED ? CLIP_NOTHING : CLIP_CUT;
}

int clipPolygonAtAxis(Arr<double[3]> const& points, int axis, bool keepGreater, double value, Arr<double[3]>* out) {
  return clipAtAxis({points, nullptr}, axis, keepGreater, value, {out, nullptr});
}

int clipPolygonAtAxisUV(Arr<double[3]> const& points, Arr<double[2]> const& uvs, int axis, bool keepGreater,
                        double value, Arr<double[3]>* out, Arr<double[2]>* outUVs) {
  return clipAtAxis({points, &uvs}, axis, keepGreater, value, {out, outUVs});
}

int splitPolygonAtLine(Arr<double[3]> const& points, double const a[3], double const b[3], Arr<double[3]>* right,
                       Arr<double[3]>* left) {
  return splitAtLine({points, nullptr}, a, b, {right, nullptr}, {left, nullptr});
}

int splitPolygonAtLineUV(Arr<double[3]> const& points, Arr<double[2]> const& uvs, double const a[3], double const b[3],
                         Arr<double[3]>* right, Arr<double[2]>* rightUVs, Arr<double[3]>* left,
                         Arr<double[2]>* leftUVs) {
  return splitAtLine({points, &uvs}, a, b, {right, rightUVs}, {left, leftUVs});
}

void splitPolygonByDistances(Arr<double[3]> const& points, Arr<double[2]> const* uvs, Arr<double> const& distances,
                             Arr<double[3]>* positive, Arr<double[2]>* positiveUVs, Arr<double[3]>* negative,
                             Arr<double[2]>* negativeUVs) {
  // Without uvs the parameter outputs are dropped, whatever was passed, because a sink that has
  // them would read from the null source.
  splitByDistances({points, uvs}, distances, {positive, uvs ? positiveUVs : nullptr},
                   {negative, uvs ? negativeUVs : nullptr});
}
