/*
 * Intersects a straight line of a face's (u, v) plane with the polylines of the face's edges. Each
 * side of those polylines is tested against the line, and the hits are gathered in a Meetings
 * object, whose extent becomes lo and hi. When coverage is wanted, the stored places, along with
 * those from the face's envelope, go on to findFaceCoverageOfLineIntervals, which fills in the
 * stretches. Lines of constant u or v take the isoparametric path; the linear one passes them on,
 * so its own arithmetic can divide by both a and b.
 */
#include "gnodeutil/faces/FaceRangeOnLine.h"

#include <algorithm>
#include <cmath>

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/faces/FaceCoverageOfLine.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/VirtualEdgeLoopIter.h"

static char const A_SOURCE[] = "MockUtils";

using Place = std::pair<double, double>;

namespace {

// The places where the line meets the boundary, and their extent.
class Meetings {
 public:
  // Places are stored only when coverage is wanted; without it the extent alone is kept.
  explicit Meetings(bool keepsPlaces) : m_keepsPlaces(keepsPlaces) {}

  void addPoint(double t) {
    widen(t, t);
    addUnmeasuredPoint(t);
  }
  void addStretch(double from, double to) {
    if (from > to) std::swap(from, to);
    widen(from, to);
    // A stretch shorter than DOUBLE_EPS is stored as one point at its middle, though the extent
    // still takes in both ends.
    if (to - from < DOUBLE_EPS) {
      addUnmeasuredPoint((from + to) / 2);
    } else if (m_keepsPlaces) {
      m_places.append(Place(from, to));
    }
  }
  // One that the extent need not hold.
  void addUnmeasuredPoint(double t) {
    // UNSET_DOUBLE as the second number marks a single point, as opposed to a stretch with two
    // ends.
    if (m_keepsPlaces) m_places.append(Place(t, UNSET_DOUBLE));
  }

  // The extent starts inverted and only widen() changes it, so this stays true when nothing but
  // unmeasured points were added.
  bool isEmpty() const { return m_lo > m_hi; }
  double getLo() const { return m_lo; }
  double getHi() const { return m_hi; }
  Arr<Place>& getPlaces() { return m_places; }

 private:
  void widen(double from, double to) {
    m_lo = std::min(m_lo, from);
    m_hi = std::max(m_hi, to);
  }

  bool m_keepsPlaces;
  double m_lo = UNSET_DOUBLE, m_hi = -UNSET_DOUBLE;
  Arr<Place> m_places;
};

}

// Hands over the sides of the boundary's polygons, each with its end first.
template <class Visit>
static void visitBoundary(Face const& face, Visit const& visit) {
  VirtualEdgeLoopIter it;
  for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop()) {
    for (it.init(loop); !it.isDone(); it.increment()) {
      Edge const& edge = *it.data();
      int const side = getSideOfFace(&edge, &face);
      // The side picks which of a point's parameter pairs belongs to this face; a negative one
      // can't serve as an index, so the edge is passed over.
      if (side < 0) continue;
      // Runs backwards: three points give the pairs (2, 1) and (1, 0). An edge with fewer than two
      // points gives none.
      for (int i = edge.numPnts() - 2; i >= 0; --i) visit(edge.getPnt(i + 1)[side], edge.getPnt(i)[side]);
    }
  }
}

// A stretch that ends in the margin outside [lo, hi] is cut there.
static void clipCoverage(Arr<Place>& coverage, double lo, double hi) {
  // Only the last and the first stretch are looked at, which relies on the coverage being in
  // ascending order. With hi = 10, a last stretch (4, 10.5) becomes (4, 10), while (10, 10.5)
  // shrinks to nothing and is removed.
  if (!coverage.empty() && coverage.back().second > hi) {
    coverage.back().second = hi;
    if (hi - coverage.back().first < DOUBLE_EPS) coverage.resize(coverage.size() - 1);
  }
  // Emptiness is tested again because the step above may have removed the only stretch.
  if (!coverage.empty() && coverage.front().first < lo) {
    coverage.front().first = lo;
    if (coverage.front().second - lo < DOUBLE_EPS) coverage.remove(0);
  }
}

Err getApproxRangeOfFaceIsoparametricIntersection(Face const* face, int fixedIndex, double value, TessEpsCntrl const&,
                                                  double& lo, double& hi, Arr<Place>* coverage,
                                                  FaceContainmentCurveCacheInfo* cache) {
  if (!face || fixedIndex < 0 || fixedIndex > 1) return ERR_BAD_ARGUMENTS;
  int const other = 1 - fixedIndex;
  double box[2][2];
  if (face->getEnvelopeCorners(box)) return ERR_FAILURE;
  // A value up to DOUBLE_EPS outside the envelope still counts. A NaN fails the comparisons and
  // leaves here as well.
  if (!(box[0][fixedIndex] - DOUBLE_EPS < value && value < box[1][fixedIndex] + DOUBLE_EPS)) return ERR_NONE_FOUND;
  if (coverage) coverage->clear();

  Meetings meetings(/*keepsPlaces=*/coverage != nullptr);
  // Gives -1 or 1 for the two sides of the line and 0 for the band of DOUBLE_EPS around it, so
  // that a corner almost on the line is treated as on it.
  auto const getPosition = [&](double const* uv) {
    return uv[fixedIndex] < value - DOUBLE_EPS ? -1 : uv[fixedIndex] > value + DOUBLE_EPS ? 1 : 0;
  };
  visitBoundary(*face, [&](double const* from, double const* to) {
    int const positions[2] = {getPosition(from), getPosition(to)};
    // The whole side runs along the line, so both its ends count and not just one crossing.
    if (positions[0] == 0 && positions[1] == 0) {
      meetings.addStretch(from[other], to[other]);
    } else if (positions[0] == 0) {
      meetings.addPoint(from[other]);
    } else if (positions[1] == 0) {
      meetings.addPoint(to[other]);
    } else if (positions[0] != positions[1]) {
      // The ends lie on opposite sides of the band, so the divisor can't be zero. For u = 2, a
      // side from (4, 10) to (0, 2) gives 2 + (10 - 2) * (2 - 0) / (4 - 0) = 6.
      meetings.addPoint(to[other] +
                        (from[other] - to[other]) * (value - to[fixedIndex]) / (from[fixedIndex] - to[fixedIndex]));
    }
  });
  if (meetings.isEmpty()) return ERR_NONE_FOUND;
  // Set before the coverage is computed, so both are already written if that step fails.
  lo = meetings.getLo();
  hi = meetings.getHi();
  if (!coverage) return ERR_SUCCESS;

  // The envelope's ends join the places for the coverage search without widening the extent.
  for (double const* corner : box) meetings.addUnmeasuredPoint(corner[other]);
  if (findFaceCoverageOfLineIntervals(face, fixedIndex, /*slope=*/0, value, &meetings.getPlaces(), coverage, cache))
    return A_FAIL(ERR_FAILURE, 8, "The used utility failed - failing as well");
  clipCoverage(*coverage, lo, hi);
  return ERR_SUCCESS;
}

static bool isWithin(double value, double end0, double end1) {
  return value >= std::min(end0, end1) - DOUBLE_EPS && value <= std::max(end0, end1) + DOUBLE_EPS;
}

// Where the line crosses the sides of the box, by u.
static bool meetsBox(double a, double b, double c, double const box[2][2], Meetings& meetings) {
  bool found = false;
  // Solves the equation for u at the upper and the lower v of the box: u + v - 3 = 0 at v = 1
  // gives u = 2. A line through a corner of the box is found here and again in the second loop, so
  // its place may be stored twice.
  for (int const i : {1, 0}) {
    double const u = -(b * box[i][1] + c) / a;
    if (!isWithin(u, box[0][0], box[1][0])) continue;
    meetings.addUnmeasuredPoint(u);
    found = true;
  }
  for (int const i : {1, 0}) {
    double const u = box[i][0];
    if (!isWithin(-(a * u + c) / b, box[0][1], box[1][1])) continue;
    meetings.addUnmeasuredPoint(u);
    found = true;
  }
  return found;
}

// A side of the boundary against the line v = slope * u + intercept.
static void meetSide(double const* from, double const* to, double slope, double intercept, Meetings& meetings) {
  // A side of constant u has no finite slope, so the line's v at that u is compared with the
  // side's span of v instead.
  if (std::abs(to[0] - from[0]) <= DOUBLE_EPS) {
    if (isWithin(slope * to[0] + intercept, from[1], to[1])) meetings.addPoint(to[0]);
    return;
  }
  double u;
  if (std::abs(to[1] - from[1]) > DOUBLE_EPS) {
    double const sideSlope = (to[1] - from[1]) / (to[0] - from[0]);
    double const sideIntercept = to[1] - sideSlope * to[0];
    // For nearly equal slopes the division below would be unstable. Such a side counts only if it
    // has the line's intercept too, and then over its full length.
    if (std::abs(sideSlope - slope) <= TENTH_DEGREE) {
      if (std::abs(intercept - sideIntercept) <= DOUBLE_EPS) meetings.addStretch(to[0], from[0]);
      return;
    }
    // Equates the two lines. For v = u and a side from (4, 0) to (0, 4), the side's slope is -1
    // and its intercept 4, so u = (4 - 0) / (1 + 1) = 2.
    u = (sideIntercept - intercept) / (slope - sideSlope);
  } else {
    // A side of constant v. The slope isn't zero, since lines with a negligible a never get here.
    u = (to[1] - intercept) / slope;
  }
  // The crossing was computed for the endless line through the side, so it must still fall between
  // the side's ends.
  if (isWithin(u, from[0], to[0])) meetings.addPoint(u);
}

Err getApproxRangeOfFaceLinearParametricIntersection(Face const* face, double a, double b, double c,
                                                     TessEpsCntrl const& tolerances, double& lo, double& hi,
                                                     bool& isParamU, Arr<Place>* coverage,
                                                     FaceContainmentCurveCacheInfo* cache) {
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  bool const dependsOnU = std::abs(a) > DOUBLE_EPS, dependsOnV = std::abs(b) > DOUBLE_EPS;
  if (!dependsOnU && !dependsOnV) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments (line equation)");
  isParamU = dependsOnV;
  // With one coefficient negligible the line is an isoline. For 2v - 6 = 0 the call fixes
  // parameter 1 at 3, and the places are given by u.
  if (!dependsOnU || !dependsOnV)
    return getApproxRangeOfFaceIsoparametricIntersection(face, dependsOnV ? 1 : 0, -c / (dependsOnV ? b : a),
                                                         tolerances, lo, hi, coverage, cache);
  if (coverage) coverage->clear();

  Meetings meetings(/*keepsPlaces=*/coverage != nullptr);
  double box[2][2];
  // If the envelope can't be had, the test against the box is skipped and the boundary alone
  // decides. The box's places don't make the meetings non-empty.
  if (!face->getEnvelopeCorners(box) && !meetsBox(a, b, c, box, meetings)) return ERR_NONE_FOUND;
  double const slope = -a / b, intercept = -c / b;
  visitBoundary(*face, [&](double const* from, double const* to) { meetSide(from, to, slope, intercept, meetings); });
  if (meetings.isEmpty()) return ERR_NONE_FOUND;
  lo = meetings.getLo();
  hi = meetings.getHi();
  // A fixedIndex of 2 stands for neither parameter; it goes with the slope and intercept of an
  // oblique line.
  if (coverage &&
      findFaceCoverageOfLineIntervals(face, /*fixedIndex=*/2, slope, intercept, &meetings.getPlaces(), coverage, cache))
    return A_FAIL(ERR_FAILURE, 8, "The used utility failed - failing as well");
  return ERR_SUCCESS;
}
