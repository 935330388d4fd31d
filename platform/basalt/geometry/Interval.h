// A closed interval of numbers.
#pragma once

#include <algorithm>

#include "basalt/Codes.h"

// Empty at first.
struct Interval {
  double m_lo = UNSET_DOUBLE, m_hi = -UNSET_DOUBLE;

  Interval() = default;
  Interval(double lo, double hi) : m_lo(lo), m_hi(hi) {}

  bool isEmpty() const { return !(m_lo <= m_hi); }
  void add(double t) {
    m_lo = std::min(m_lo, t);
    m_hi = std::max(m_hi, t);
  }
};
