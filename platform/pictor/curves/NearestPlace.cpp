#include "pictor/curves/NearestPlace.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/solvers/Roots.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/splines/DistanceSlope.h"

NearestPlace::NearestPlace(GCurve const& curve, double const* pnt, double const* unitDir)
    : m_curve(curve), m_pnt(pnt), m_dir(unitDir) {}

void NearestPlace::searchWithin(double t0, double t1) {
  // Between two knots the curve can't come much nearer than it is there: its greatest speed limits the way to the point
  // and back. So most pieces of a long curve are out of the question.
  double const speed = m_curve.getDerivBound(1);
  double reach = UNSET_DOUBLE;
  for (double t = t0;; t = findPieceEnd(t, t1)) {
    sample(t);
    reach = std::min(reach, m_sampleDist);
    if (!(t < t1)) break;
  }
  double slope = sample(t0);
  if (slope >= 0) consider(t0);
  for (double t = t0; t < t1;) {
    double const end = findPieceEnd(t, t1), startDist = m_sampleDist, endSlope = sample(end);
    double const nearest = (startDist + m_sampleDist - speed * (end - t)) / 2;
    bool const tooFar = speed > 0 && nearest > reach + DOUBLE_EPS;
    slope = tooFar ? endSlope : searchPiece(t, end);
    t = end;
  }
  if (slope < 0) consider(t1);
}

void NearestPlace::searchAllWithin(double t0, double t1) {
  double const slope = sample(t0);
  if (slope >= 0) consider(t0);
  if (searchPieces(t0, t1, slope) < 0) consider(t1);
}

void NearestPlace::searchBeyond(double t0, double t1) { searchPieces(t0, t1, sample(t0)); }

double NearestPlace::searchPieces(double t0, double t1, double slope) {
  for (double t = t0; t < t1;) {
    double const end = findPieceEnd(t, t1);
    slope = searchPiece(t, end);
    t = end;
  }
  return slope;
}

double NearestPlace::findPieceEnd(double t, double last) const { return std::min(m_curve.getNextKnot(t), last); }

double NearestPlace::searchPiece(double start, double end) {
  if (!searchSpan(start, end) || equallyFar) searchSamples(start, end);
  double const lastSlope = sample(std::nextafter(end, start)), endSlope = sample(end);
  if (lastSlope < 0 && endSlope >= 0) consider(end);
  return endSlope;
}

bool NearestPlace::searchSpan(double start, double end) {
  BezierSpan span;
  if (!getBezierSpan(m_curve, start, end, &span) || span.hasPole()) return false;
  DistanceSlope slope(span, m_pnt, m_dir);
  if (slope.vanishes()) return false;
  double const piece[2] = {start, end};
  searchPart(piece, std::move(slope), 0, 1);
  return true;
}

void NearestPlace::searchPart(double const piece[2], DistanceSlope&& slope, double from, double to) {
  constexpr double longest = 1.0 / 8, shortest = 1e-12;  // shares of the piece
  int const numRoots = slope.countRoots();
  if (numRoots == 0) return;
  if (to - from > longest || (numRoots > 1 && to - from > shortest && !slope.vanishes())) {
    double const middle = (from + to) / 2;
    searchPart(piece, slope.splitOffFirstHalf(), from, middle);
    searchPart(piece, std::move(slope), middle, to);
    return;
  }
  double const t0 = std::lerp(piece[0], piece[1], from);
  double const t1 = to < 1 ? std::lerp(piece[0], piece[1], to) : std::nextafter(piece[1], piece[0]);
  // What may be rounding is left to the curve itself, as in the steps on both sides.
  int const sign0 = slope.getSign(0), sign1 = slope.getSign(1);
  searchStep(t0, sign0 ? sign0 : sample(t0), t1, sign1 ? sign1 : sample(t1));
}

void NearestPlace::searchStep(double t0, double slope0, double t1, double slope1) {
  double root;
  if (slope0 < 0 && slope1 >= 0 && !solve(t0, t1, &root)) consider(root);
}

// Where between two places, as shares of the way, the cubic with these slopes and bends turns.
static int findTurns(double slope0, double bend0, double slope1, double bend1, double turns[2]) {
  double const rise = slope1 - slope0;
  return quadraticEqnRoots(bend0, 2 * (3 * rise - 2 * bend0 - bend1), 3 * (bend0 + bend1 - 2 * rise), turns);
}

void NearestPlace::searchSamples(double start, double end) {
  int const steps = m_curve.getStepsPerPiece();
  double t = start, bend, slope = sample(start, &bend);
  for (int i = 1; i <= steps; ++i) {
    double const next = i < steps ? std::lerp(start, end, double(i) / steps) : std::nextafter(end, start);
    double const from = t, length = next - t;
    double turns[2], nextBend, nextSlope = sample(next, &nextBend);
    // Two changes of its sign hide each other unless the slope is looked at where it turns between them.
    int const numTurns = equallyFar ? 0 : findTurns(slope, bend * length, nextSlope, nextBend * length, turns);
    for (int k = 0; k < numTurns; ++k) {
      double const turn = from + turns[k] * length;
      if (!(turn > t && turn < next)) continue;
      double const turnSlope = sample(turn);
      searchStep(t, slope, turn, turnSlope);
      t = turn;
      slope = turnSlope;
    }
    searchStep(t, slope, next, nextSlope);
    t = next;
    slope = nextSlope;
    bend = nextBend;
  }
}

double NearestPlace::getDistance(double const* pnt) const {
  return m_dir ? linePntDist(pnt, m_pnt, m_dir) : vecDist(pnt, m_pnt);
}

// The way from the point, or from the line, to the curve; its product with the derivative is half the slope of the squared
// distance.
void NearestPlace::getWay(double t, double* way, double* deriv, double* second) const {
  double place[3];
  m_curve.evaluate(false, t, place, deriv, second);
  vecSub(place, m_pnt, way);
  if (m_dir) vecLinCom(1, way, -vecDot(way, m_dir), m_dir, way);
}

Err NearestPlace::f(double t, double* value) {
  double way[3], deriv[3];
  getWay(t, way, deriv);
  *value = vecDot(way, deriv);
  return ERR_SUCCESS;
}

double NearestPlace::sample(double t, double* bend) {
  double way[3], deriv[3], second[3];
  getWay(t, way, deriv, bend ? second : nullptr);
  double const along = m_dir ? vecDot(deriv, m_dir) : 0;
  if (bend) *bend = vecDot(deriv, deriv) - along * along + vecDot(way, second);
  m_sampleDist = vecLength(way);
  double const slope = vecDot(way, deriv);
  if (std::fabs(slope) > DOUBLE_EPS * vecLength(deriv)) equallyFar = false;
  return slope;
}

// Of equal distances the first counts: the smallest parameter, and a place within the bounds before one beyond.
void NearestPlace::consider(double t) {
  double way[3];
  getWay(t, way, nullptr);
  double const length = vecLength(way);
  if (length >= dist - 1e-12 * (1 + length)) return;
  param = t;
  dist = length;
}
