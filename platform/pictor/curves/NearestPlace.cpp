#include "pictor/curves/NearestPlace.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"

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
    slope = tooFar ? endSlope : searchPiece(t, end, slope);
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
    slope = searchPiece(t, end, slope);
    t = end;
  }
  return slope;
}

double NearestPlace::findPieceEnd(double t, double last) const { return std::min(m_curve.getNextKnot(t), last); }

double NearestPlace::searchPiece(double start, double end, double slope) {
  int const steps = m_curve.getStepsPerPiece();
  double t = start;
  for (int i = 1; i <= steps; ++i) {
    double const next = i < steps ? std::lerp(start, end, double(i) / steps) : std::nextafter(end, start);
    double const nextSlope = sample(next);
    double root;
    if (slope < 0 && nextSlope >= 0 && !solve(t, next, &root)) consider(root);
    t = next;
    slope = nextSlope;
  }
  double const endSlope = sample(end);
  if (slope < 0 && endSlope >= 0) consider(end);
  return endSlope;
}

double NearestPlace::getDistance(double const* pnt) const {
  return m_dir ? linePntDist(pnt, m_pnt, m_dir) : vecDist(pnt, m_pnt);
}

// The way from the point, or from the line, to the curve; its product with the derivative is half the slope of the squared
// distance.
void NearestPlace::getWay(double t, double* way, double* deriv) const {
  double place[3];
  m_curve.evaluate(false, t, place, deriv);
  vecSub(place, m_pnt, way);
  if (m_dir) vecLinCom(1, way, -vecDot(way, m_dir), m_dir, way);
}

Err NearestPlace::f(double t, double* value) {
  double way[3], deriv[3];
  getWay(t, way, deriv);
  *value = vecDot(way, deriv);
  return ERR_SUCCESS;
}

double NearestPlace::sample(double t) {
  double way[3], deriv[3];
  getWay(t, way, deriv);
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
