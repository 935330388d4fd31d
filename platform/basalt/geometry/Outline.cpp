/*
 * Grows, shrinks, intersects and maps boxes held as a minimum and a maximum per coordinate. An
 * operation that turns a box inside out resets it to the initial empty state, from which adding
 * points can start afresh. Containment checks compare the bounds directly, with the tolerance
 * widening the outer box.
 */
#include "basalt/geometry/Outline.h"

#include "basalt/geometry/Trf.h"

Outline::Outline(double const lo[3], double const hi[3]) {
  std::copy(lo, lo + 3, m_min);
  std::copy(hi, hi + 3, m_max);
  if (isEmpty()) makeEmpty();
}

void Outline::add(Outline const& o) {
  if (o.isEmpty()) return;
  addPoint(o.m_min);
  addPoint(o.m_max);
}

void Outline::addMargin(double m) {
  double const margins[3] = {m, m, m};
  addMargins(margins);
}

void Outline::addMargins(double const m[3]) {
  if (isEmpty()) return;
  vecSub(m_min, m, m_min);
  vecAdd(m_max, m, m_max);
  // A box that vanished in one coordinate must not keep the others for points added later.
  if (isEmpty()) makeEmpty();
}

XYZ Outline::getCorner(int k) const {
  // Corners 1 and 2 have the high x, 2 and 3 the high y; k = 6 gives around = 2 and the top, thus
  // the maximum point.
  int const around = k & 3;
  bool const isHighX = around == 1 || around == 2;
  return {isHighX ? m_max[0] : m_min[0], around >= 2 ? m_max[1] : m_min[1], k & 4 ? m_max[2] : m_min[2]};
}

bool Outline::containsOtherOutline(Outline const& o, double tol) const {
  for (int i = 0; i < 3; ++i) {
    if (!(o.m_min[i] >= m_min[i] - tol && o.m_max[i] <= m_max[i] + tol)) return false;
  }
  return true;
}

bool Outline::setToIntersection(Outline const& a, Outline const& b, int dims, double tol) {
  // A copy, since the box being written may be a or b.
  Outline common = a;
  bool isLeft = !a.isEmpty() && !b.isEmpty();
  for (int i = 0; isLeft && i < dims && i < 3; ++i) {
    double const lo = std::max(a.m_min[i], b.m_min[i]), hi = std::min(a.m_max[i], b.m_max[i]);
    isLeft = hi - lo >= -tol;
    // A gap within tol collapses to its middle: ends at 1 and 1.5 with tol 1 give 1.25 for both.
    common.m_min[i] = hi < lo ? (lo + hi) / 2 : lo;
    common.m_max[i] = hi < lo ? (lo + hi) / 2 : hi;
  }
  *this = isLeft ? common : Outline();
  return isLeft;
}

void Outline::transform(Trf const& trf) {
  if (isEmpty()) return;
  Outline const old = *this;
  for (int i = 0; i < 3; ++i) {
    m_min[i] = m_max[i] = trf.t[i];
    for (int j = 0; j < 3; ++j) {
      // A negative coefficient swaps the ends: -1 times [1, 2] adds -2 to the minimum and -1 to
      // the maximum.
      double const atMin = trf.m[i][j] * old.m_min[j], atMax = trf.m[i][j] * old.m_max[j];
      m_min[i] += std::min(atMin, atMax);
      m_max[i] += std::max(atMin, atMax);
    }
  }
}

void Outline2d::inflate(double margin) {
  if (isEmpty()) return;
  for (int i = 0; i < 2; ++i) {
    m_min[i] -= margin;
    m_max[i] += margin;
  }
  if (isEmpty()) *this = Outline2d();
}

bool Outline2d::containsOtherOutline(Outline2d const& o, double tol) const {
  for (int i = 0; i < 2; ++i) {
    if (!(o.m_min[i] >= m_min[i] - tol && o.m_max[i] <= m_max[i] + tol)) return false;
  }
  return true;
}
