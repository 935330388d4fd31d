/*
 * Answers questions about a box at any angle that is kept as an origin, three axes and two offsets
 * along each axis. The offsets are the only record of the sides: getPlane turns one into a point
 * and an inward normal, which the point test uses, while getOutline sends the corners through the
 * transform made of the axes and the origin.
 */
#include "pictor/draw/BoundedSpace.h"

// A box from 2 to 6 along x gets its origin at 4 and the offsets 2 and -2.
BoundedSpace::BoundedSpace(Outline const& box) : m_origin((box.getMinimumPoint() + box.getMaximumPoint()) * 0.5) {
  for (int axis = 0; axis < 3; ++axis) {
    double const half = (box.m_max[axis] - box.m_min[axis]) / 2;
    setBoundOffset(axis, 0, half, /*activate=*/true);
    setBoundOffset(axis, 1, -half, /*activate=*/true);
  }
}

void BoundedSpace::setBoundOffset(int axis, int side, double offset, bool activate) {
  Bound& bound = m_bounds[axis][side];
  bound.offset = offset;
  // Without activate an active bound stays active; only setBoundActive turns one off.
  bound.isActive |= activate;
}

void BoundedSpace::moveBound(int axis, int side, double const vec[3], bool activate) {
  setBoundOffset(axis, side, getBoundOffset(axis, side) + vecDot(vec, m_basis[axis]), activate);
}

void BoundedSpace::getPlane(int axis, int side, double point[3], double normal[3]) const {
  vecLinCom(1, m_origin, getBoundOffset(axis, side), m_basis[axis], point);
  // Side 0 has the larger offset, so inwards is against the axis there.
  vecScale(m_basis[axis], side == 0 ? -1 : 1, normal);
  (void)vecUnit(normal);
}

void BoundedSpace::getCenterPoint(double out[3]) const {
  XYZ center = m_origin;
  for (int axis = 0; axis < 3; ++axis) {
    center = center + m_basis[axis] * ((getBoundOffset(axis, 0) + getBoundOffset(axis, 1)) / 2);
  }
  std::copy_n(&center.x, 3, out);
}

Trf BoundedSpace::getInvertedTrf() const { return Trf(m_basis[0], m_basis[1], m_basis[2], m_origin); }

bool BoundedSpace::pointInsideBoundedSpace(double const p[3]) const {
  for (int axis = 0; axis < 3; ++axis) {
    for (int side : {0, 1}) {
      if (!getBoundActive(axis, side)) continue;
      XYZ point, normal;
      getPlane(axis, side, point, normal);
      // A point on a plane counts as inside.
      if (vecDot(XYZ(p) - point, normal) < -DOUBLE_EPS) return false;
    }
  }
  return true;
}

bool BoundedSpace::getOutline(bool unlimited, Outline* out, bool) const {
  constexpr double NO_LIMIT[2] = {1e30, -1e30};
  out->makeEmpty();
  double offsets[3][2];
  for (int axis = 0; axis < 3; ++axis) {
    for (int side : {0, 1}) {
      bool const isActive = getBoundActive(axis, side);
      if (!isActive && !unlimited) return false;
      offsets[axis][side] = isActive ? getBoundOffset(axis, side) : NO_LIMIT[side];
    }
    // Equal offsets pass: a flat box still has an outline.
    if (offsets[axis][0] < offsets[axis][1]) return false;
  }
  Trf const toModel = getInvertedTrf();
  for (int corner = 0; corner < 8; ++corner) {
    // Each bit of the number picks a side: corner 5 takes side 1 of axes 0 and 2 and side 0 of
    // axis 1.
    XYZ pnt(offsets[0][corner & 1], offsets[1][corner >> 1 & 1], offsets[2][corner >> 2]);
    toModel.transformPoint(pnt);
    out->addPoint(pnt);
  }
  return true;
}
