#include "VHLR/quadtree/GQuadTreeTriangle.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GQuadTreeTriangle";

bool GQuadTreeTriangle::intersect(int dim, double const (*box)[3], bool* covers) const {
  if (covers) *covers = false;
  A_REQUIRE(dim == 2, false);
  int turn = 0;
  for (int i = 0; i < 3; ++i) {
    XYZ const &p = m_verts[i], &q = m_verts[(i + 1) % 3];
    int winding = 0;
    if (clip(box, p.x, p.y, q.x, q.y, &winding)) return true;
    turn += winding;
  }
  bool const surrounds = std::abs(turn) == 8;
  if (surrounds && covers) *covers = true;
  return surrounds;
}

bool GQuadTreeTriangle::calcPlaneEquation(double plane[4]) const {
  XYZ normal;
  vecCross(m_verts[1] - m_verts[0], m_verts[2] - m_verts[0], normal);
  bool const isFinite = std::isfinite(vecDot(normal, normal));
  if (!isFinite) reportMathProblem("area of a triangle");
  XYZ const* pnt = &m_verts[0];
  bool const hasArea = isFinite && !normal.unit();
  if (!hasArea) {
    double longest = -1;
    int edge = 0;
    for (int i = 0; i < 3; ++i) {
      double const length = vecDist(m_verts[i], m_verts[(i + 1) % 3]);
      if (length > longest) longest = length, edge = i;
    }
    pnt = &m_verts[edge];
    vecCross(*pnt, m_verts[(edge + 1) % 3], normal);
    if (longest < DOUBLE_EPS || normal.unit()) normal = {0, 0, 1};
  }
  std::copy_n(&normal.x, 3, plane);
  plane[3] = -vecDot(normal, *pnt);
  return hasArea;
}

void GQuadTreeTriangle::getMaxCoo(double const normal[3], int* i, int* j) {
  double const x = std::fabs(normal[0]), y = std::fabs(normal[1]), z = std::fabs(normal[2]);
  int const dropped = x >= y ? (x >= z ? 0 : 2) : (y >= z ? 1 : 2);
  *i = dropped == 0 ? 1 : 0;
  *j = dropped == 2 ? 1 : 2;
}

bool GQuadTreeTriangle::isPointInTriangle(double const* p, int i, int j, bool exact) const {
  int positive = 0, negative = 0;
  for (int k = 0; k < 3; ++k) {
    double const *a = m_verts[k], *b = m_verts[(k + 1) % 3];
    int const sign = exact ? areaSignExact(p, a, b, i, j) : areaSign(p, a, b, i, j);
    positive += sign > 0;
    negative += sign < 0;
  }
  // All that aren't 0 agree, and there is one.
  return (positive == 0) != (negative == 0);
}
