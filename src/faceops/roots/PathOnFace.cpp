/*
 * Walks an edge of a face in the face's parameter plane, so that roots of a function can be looked
 * for along it. Samples come from the edge's stored points or from evaluate at even steps, and
 * either kind can be pushed a little into the face by offsetEvaluatedPoint. m_side, fixed in the
 * constructor, picks this face's uv out of each edge point, while m_isFlipped turns round the row
 * of samples but leaves t as the edge's own parameter. For arcs, findExtremumOnArc fits a sinusoid
 * to two values and solves for its extremum.
 */
#include "faceops/roots/PathOnFace.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FindRootsOnFace";

namespace {

constexpr int ARC_CURVE = 2;          // as curveType tells it
constexpr int MIN_ARC_PNTS = 5;       // of an edge that is taken for an arc
constexpr double OFFSET_SHARE = 0.1;  // of the vertex tolerance

}

// At least two samples are kept whatever numSamples says, because getPoint divides by m_numPoints
// - 1.
EdgePathOnFace::EdgePathOnFace(Edge const* edge, Face const* face, int numSamples)
    : mpEdge(edge), mpFace(face), m_minNumPoints(std::max(numSamples, 2)) {
  A_REQUIRE(edge && face);
  m_side = edge->getSide(face);
  A_REQUIRE(m_side >= 0);
  m_isFlipped = !edge->runsWithLoop(m_side);
  // With numSamples 10, an edge of 12 stored points gives those 12, and an edge of 4 is evaluated
  // at 10 even steps instead.
  m_useEdgePoints = edge->numPnts() >= m_minNumPoints;
  m_numPoints = m_useEdgePoints ? edge->numPnts() : m_minNumPoints;
}

Err EdgePathOnFace::evaluate(double t, double uv[2], bool offset) const {
  double const excess = std::max(-t, t - 1);
  // Negated so that a NaN t is refused as well, since any comparison with NaN is false.
  if (!(excess <= 2 * DOUBLE_EPS)) return ERR_BAD_ARGUMENTS;
  EdgePnt pnt;
  if (mpEdge->evalUV(t, &pnt) || (offset && offsetEvaluatedPoint(t, pnt[m_side], pnt[m_side]))) return ERR_FAILURE;
  std::copy_n(pnt[m_side], 2, uv);
  return excess > DOUBLE_EPS ? ERR_JUST_OUTSIDE : ERR_SUCCESS;
}

Err EdgePathOnFace::getPoint(int i, double uv[2], double* t, bool offset) const {
  if (i < 0 || i >= m_numPoints) return ERR_BAD_ARGUMENTS;
  // On a flipped path of 5 points, i = 0 gives sample 4 at t = 1 and i = 1 gives sample 3 at t =
  // 0.75. Stored points are taken to lie at even steps of t.
  int const sample = m_isFlipped ? m_numPoints - 1 - i : i;
  double const param = double(sample) / (m_numPoints - 1);
  if (t) *t = param;
  if (!m_useEdgePoints) return evaluate(param, uv, offset);
  std::copy_n(mpEdge->getPnt(sample)[m_side], 2, uv);
  return offset && offsetEvaluatedPoint(param, uv, uv) ? ERR_FAILURE : ERR_SUCCESS;
}

bool EdgePathOnFace::isIsoparametric(int* constIdx, double* constValue) const {
  // Worked out at the first call and kept for the life of the path. Both outputs are written even
  // when the answer is false, so read them only after true.
  if (m_isIsoparametric < 0) {
    m_isIsoparametric = edgeIsIsoparametric(mpEdge, m_side, &m_isoParamIdx, &m_isoParamValue, DOUBLE_EPS) ? 1 : 0;
  }
  if (constIdx) *constIdx = m_isoParamIdx;
  if (constValue) *constValue = m_isoParamValue;
  return m_isIsoparametric == 1;
}

Surface const* EdgePathOnFace::getSurface() const { return mpFace->getSurface(); }
bool EdgePathOnFace::is3DArc() const { return mpEdge->is3DArc(); }

// --- Off the boundary

Err EdgePathOnFace::offsetEvaluatedPoint(double t, double uvIn[2], double uvOut[2]) const {
  if (!uvIn || !uvOut) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for EdgePathOnFace::offsetEvaluatedPoint.");
  }
  // evaluate and getPoint pass one array as both uvIn and uvOut, and that is how a move of uvIn at
  // a pole reaches their result.
  std::copy_n(uvIn, 2, uvOut);
  double const vertexTol = TessEpsCntrl().getVertexEps();
  EdgePnt deriv;
  if (mpEdge->evalUV(t, /*pnt=*/nullptr, &deriv)) return ERR_FAILURE;
  double const* const uvDir = deriv[m_side];
  XYZ pnt, normal;
  double D1[2][3];
  mpFace->evaluate(uvIn, pnt, D1, /*d2=*/nullptr, normal);

  // At a pole one parameter moves nothing, and a step aside needs both.
  bool const vanishes[2] = {vecLength(D1[0]) < DOUBLE_EPS, vecLength(D1[1]) < DOUBLE_EPS};
  if (vanishes[0] != vanishes[1]) {
    int const moving = vanishes[0] ? 1 : 0;
    // Length covered per unit of t, so vertexTol / speed is the change of t that moves the point
    // by about the vertex tolerance: 0.001 at speed 2 gives 0.0005. The change heads for the
    // middle of the edge from either half.
    double const speed = vecLength(D1[moving]) * std::abs(uvDir[moving]);
    if (speed > DOUBLE_EPS) {
      EdgePnt moved;
      if (mpEdge->evalUV(t < 0.5 ? t + vertexTol / speed : t - vertexTol / speed, &moved)) return ERR_FAILURE;
      std::copy_n(moved[m_side], 2, uvIn);
      mpFace->evaluate(uvIn, pnt, D1, /*d2=*/nullptr, normal);
    }
  }

  // The chain rule gives the edge's direction in space. Its cross product with the normal points
  // to the left of the loop, which is taken as the inside, so an edge that runs against the loop
  // needs its direction reversed first.
  XYZ const alongEdge = XYZ(D1[0]) * uvDir[0] + XYZ(D1[1]) * uvDir[1];
  XYZ inward;
  vecCross(normal, m_isFlipped ? -alongEdge : alongEdge, inward);
  double step[2];
  // If either call reports failure, no step is added and the result is still a success, so the
  // return code doesn't tell whether the point was moved inward.
  if (inward.unit() || findVecComponents2(inward * (OFFSET_SHARE * vertexTol), D1[0], D1[1], step)) return ERR_SUCCESS;
  vecAdd2d(uvOut, step, uvOut);
  return ERR_SUCCESS;
}

// --- Arcs

namespace {

// The index of the parameter that stays the same along an arc while the other one is its angle; -1: there is none.
int findConstantOfArc(Edge const* edge, int side, Face const* face) {
  SurfaceType const type = face->surfaceType();
  if (type == SURF_TYPE_CYLSURF || type == SURF_TYPE_CONESURF) return 1;
  if (type != SURF_TYPE_SURFREV) return -1;
  int constant;
  if (!edgeIsIsoparametric(edge, side, &constant, /*isoValue=*/nullptr, DOUBLE_EPS)) return -1;
  // With parameter 1 constant the edge is a circle round the axis and parameter 0 is its angle.
  // Otherwise the edge follows the profile, whose parameter counts as an angle only if the profile
  // is itself an arc.
  if (constant == 1) return 1;
  return static_cast<SurfRev const*>(face->getSurface())->getProfileCurveType() == ARC_CURVE ? 0 : -1;
}

// None passes zero beyond rounding.
bool stayOnOneSide(double a, double b, double c) {
  // 0, 2 and 5 stay on one side; -1, 0 and 2 don't.
  return (a < DOUBLE_EPS && b < DOUBLE_EPS && c < DOUBLE_EPS) ||
         (a > -DOUBLE_EPS && b > -DOUBLE_EPS && c > -DOUBLE_EPS);
}

}

bool EdgePathOnFace::findExtremumOnArc(double* t, double values[2], double uv[2], FunctionOnFace const* f,
                                       bool* allZero) const {
  int const numPnts = mpEdge->numPnts();
  if (!f || !mpEdge->is3DArc() || numPnts < MIN_ARC_PNTS) return false;
  int const constant = findConstantOfArc(mpEdge, m_side, mpFace);
  if (constant < 0) return false;
  int const varying = 1 - constant;

  UV const start(mpEdge->m_first[m_side]), end(mpEdge->m_last[m_side]);
  UV middle(mpEdge->getPnt(numPnts / 2)[m_side]);
  double const from = start[varying], to = end[varying];
  double angle = middle[varying] - from;
  if (std::abs(angle) < DOUBLE_EPS) return false;
  // Two angles half a turn apart have a sine of zero between them and can't determine the
  // sinusoid, so the middle is drawn towards the start. On a full circle from 0 with its middle at
  // pi, one halving gives pi / 2.
  while (std::abs(angle) > PI - DOUBLE_EPS) {
    middle[varying] = (middle[varying] + from) / 2;
    angle = middle[varying] - from;
  }
  double const atStart = (*f)(start), atEnd = (*f)(end), atMiddle = (*f)(middle);
  if (std::abs(atStart) < DOUBLE_EPS && std::abs(atEnd) < DOUBLE_EPS && std::abs(atMiddle) < DOUBLE_EPS) {
    *allZero = true;
    return true;
  }
  double const sine = std::sin(angle);
  if (std::abs(sine) < DOUBLE_EPS) return false;
  // Ordered as the samples run, so a flipped path swaps the two.
  values[0] = m_isFlipped ? atEnd : atStart;
  values[1] = m_isFlipped ? atStart : atEnd;
  *allZero = false;

  // Through the start and the middle: a cos(angle) + b sin(angle), largest where its own angle is atan2(b, a).
  double const reference = middle[varying];
  // Solves the two equations for the values at from and at reference, with sine as their
  // determinant. With value 0 at angle 0 and value 1 at pi / 2, b is 1 and a is 0, so the largest
  // value lies at atan2(1, 0) = pi / 2.
  double const b = (std::cos(from) * atMiddle - std::cos(reference) * atStart) / sine;
  double const a = (std::sin(reference) * atStart - std::sin(from) * atMiddle) / sine;
  double const largest = putInRange(std::atan2(b, a), reference, TWO_PI);
  double const smallest = putInRange(largest + PI, reference, TWO_PI);
  // The arc may run towards larger or smaller angles. Its ends don't count, as their values are
  // returned anyway.
  auto const isOnArc = [&](double at) {
    return (at > from + DOUBLE_EPS && at < to - DOUBLE_EPS) || (at < from - DOUBLE_EPS && at > to + DOUBLE_EPS);
  };
  auto const choose = [&](double at) {
    *t = (at - from) / (to - from);
    uv[varying] = at;
  };
  *t = 0.5;
  uv[constant] = start[constant];
  if (isOnArc(largest)) choose(largest);
  if (isOnArc(smallest)) {
    // uv holds the point of the largest value here, because f is called only if that point was
    // chosen above. With 1 at both ends and 2 at the largest, nothing has crossed zero yet, so the
    // smallest is needed to show a pair of roots; with -1 at both ends the largest already shows
    // it.
    bool const isNeeded = !isOnArc(largest) || stayOnOneSide(atStart, atEnd, (*f)(uv));
    if (isNeeded) choose(smallest);
  } else if (!isOnArc(largest)) {
    (void)evaluate(*t, uv, /*offset=*/false);
  }
  return true;
}
