/*
 * Prepares a line for tracing: it picks the major axis, runs the line up that axis and derives the
 * unit normal, which pieces copy instead of computing it again.
 */
#include "VHLR/bsp/GLineVhlr.h"

#include <cmath>
#include <utility>

#include "VHLR/bsp/PlanarClipping.h"

// Measured along the major axis, so m_axis must be set before.
static bool isShort(GLineVhlr const& line) {
  return std::abs(line.m_p0[line.m_axis] - line.m_p1[line.m_axis]) < SHORT_LINE;
}

GLineVhlr::GLineVhlr(GLineAttrVhlr* attr, double const p0[3], double const p1[3], double t0, double t1)
    : m_p0(p0), m_p1(p1), m_color(attr->m_color), m_t0(t0), m_t1(t1), m_attr(attr) {
  m_axis = std::abs(m_p1.y - m_p0.y) >= std::abs(m_p1.x - m_p0.x) ? 1 : 0;
  m_isShort = ::isShort(*this);
  m_isPerspective = attr->m_elementAttr->isPerspective();
  // Leaves before the division by the length, which may be zero here.
  if (m_isShort) return;

  if (m_p0[m_axis] > m_p1[m_axis]) {
    std::swap(m_p0, m_p1);
    std::swap(m_t0, m_t1);
  }
  // From (1, 0) to (1, 4) the normal is (1, 0) and the offset -1, so the point (3, 2) has the
  // distance 2.
  double const normal[2] = {m_p1.y - m_p0.y, m_p0.x - m_p1.x};
  double const length = std::sqrt(normal[0] * normal[0] + normal[1] * normal[1]);
  m_normal[0] = normal[0] / length;
  m_normal[1] = normal[1] / length;
  m_offset = -(m_normal[0] * m_p0.x + m_normal[1] * m_p0.y);
}

GLineVhlr::GLineVhlr(GLineVhlr const& line, double const p0[3], double const p1[3], double t0, double t1)
    : GLineVhlr(line) {
  // The ends aren't exchanged here: they must come in the direction of the line.
  m_p0 = p0;
  m_p1 = p1;
  m_t0 = t0;
  m_t1 = t1;
  m_sequence = 0;
  m_isShort = ::isShort(*this);
}

int GLineVhlr::overlapCell(GBspTreeCell const& cell) const { return segmentReachesCell(cell, m_p0, m_p1); }
