// A segment that is cut to a cell, one border after the other (Cohen and Sutherland).
#pragma once

#include <utility>

#include "VHLR/bsp/GBspTreeObj.h"

class CellClipper {
 public:
  XYZ m_first, m_second;     // what is left of the segment
  bool m_isSwapped = false;  // whether it runs the other way round now
  bool m_isCut = false;

  CellClipper(GBspTreeCell const& cell, double const first[3], double const second[3])
      : m_first(first), m_second(second), m_cell(cell) {}

  // False when nothing of the segment lies in the cell, borders included. The first end is then the last place to which
  // an end was moved.
  bool clip() {
    int first = getOutcode(m_first), second = getOutcode(m_second);
    while (first | second) {
      if (first & second) return false;
      if (!first) {
        std::swap(m_first, m_second);
        std::swap(first, second);
        m_isSwapped = !m_isSwapped;
      }
      moveFirst(first);
      first = getOutcode(m_first);
    }
    return true;
  }

 private:
  enum Outcode : int { LEFT = 1, RIGHT = 2, BELOW = 4, ABOVE = 8 };

  int getOutcode(XYZ const& p) const {
    return (p.x < m_cell.m_min[0]   ? LEFT
            : p.x > m_cell.m_max[0] ? RIGHT
                                    : 0) |
           (p.y < m_cell.m_min[1]   ? BELOW
            : p.y > m_cell.m_max[1] ? ABOVE
                                    : 0);
  }

  void moveFirst(int outcode) {
    int const axis = outcode & (LEFT | RIGHT) ? 0 : 1;
    bool const toMin = (outcode & LEFT) || (axis == 1 && (outcode & BELOW));
    double const border = toMin ? m_cell.m_min[axis] : m_cell.m_max[axis];
    double const way = border - m_first[axis], extent = m_second[axis] - m_first[axis];
    XYZ const slope = m_second - m_first;
    for (int i = 0; i < 3; ++i) m_first[i] = i == axis ? border : m_first[i] + way * slope[i] / extent;
    m_isCut = true;
  }

  GBspTreeCell const& m_cell;
};
