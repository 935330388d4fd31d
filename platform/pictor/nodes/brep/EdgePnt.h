// A point of an edge, known by its parameters on the faces at both sides.
#pragma once

#include <utility>

#include "basalt/Objects.h"

// (u, v) on the face of side 0, then on the face of side 1; (0, 0) where there is no face. The point in space always
// comes from a face. Derivatives along an edge are kept in the same form.
struct EdgePnt {
  double m_uv[2][2] = {{0, 0}, {0, 0}};

  EdgePnt() = default;
  EdgePnt(double const uv0[2], double const uv1[2]) {  // null: (0, 0)
    if (uv0) set(0, uv0);
    if (uv1) set(1, uv1);
  }
  double* operator[](int side) { return m_uv[side]; }
  double const* operator[](int side) const { return m_uv[side]; }
  void set(int side, double const uv[2]) {
    m_uv[side][0] = uv[0];
    m_uv[side][1] = uv[1];
  }
  void swapSides() { std::swap(m_uv[0], m_uv[1]); }
  static EdgePnt linCom(EdgePnt const& a, double s, EdgePnt const& b, double t);  // s a + t b
  static ARuntimeClass const* s_GetARunTimeClass();
};

// A point together with the direction in which an edge or a trace leaves it, on each side.
struct EdgePntVec {
  EdgePnt m_pnt, m_dir;

  EdgePntVec() = default;
  void set(EdgePnt const& pnt, double const dir0[2], double const dir1[2]) {
    m_pnt = pnt;
    m_dir = EdgePnt(dir0, dir1);
  }
  void reverseDir() { m_dir = EdgePnt::linCom(m_dir, -1, m_dir, 0); }
  void swapSides() {
    m_pnt.swapSides();
    m_dir.swapSides();
  }
};
