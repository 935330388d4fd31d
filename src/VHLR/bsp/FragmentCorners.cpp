#include "VHLR/bsp/FragmentCorners.h"

#include <utility>

#include "VHLR/bsp/PageTolerances.h"
#include "VHLR/bsp/PlanarClipping.h"

FragmentCorners::FragmentCorners(GBspTreeObjVhlr const& obj) {
  if (obj.hasUVs())
    getPointsAndUVs(obj, &m_points, &m_uvs);
  else
    getPoints(obj, &m_points);
}

int FragmentCorners::clipAtAxis(int axis, bool keepGreater, double value, FragmentCorners* out) const {
  return m_uvs.empty() ? clipPolygonAtAxis(m_points, axis, keepGreater, value, &out->m_points)
                       : clipPolygonAtAxisUV(m_points, m_uvs, axis, keepGreater, value, &out->m_points, &out->m_uvs);
}

int FragmentCorners::splitAtLine(double const a[3], double const b[3], FragmentCorners* right,
                                 FragmentCorners* left) const {
  return m_uvs.empty() ? splitPolygonAtLine(m_points, a, b, &right->m_points, &left->m_points)
                       : splitPolygonAtLineUV(m_points, m_uvs, a, b, &right->m_points, &right->m_uvs, &left->m_points,
                                              &left->m_uvs);
}

void FragmentCorners::splitByDistances(Arr<double> const& distances, FragmentCorners* positive,
                                       FragmentCorners* negative) const {
  splitPolygonByDistances(m_points, m_uvs.empty() ? nullptr : &m_uvs, distances, &positive->m_points, &positive->m_uvs,
                          &negative->m_points, &negative->m_uvs);
}

bool FragmentCorners::clipToCell(GBspTreeCell const& cell) {
  FragmentCorners clipped;
  auto const clip = [&](int axis, bool keepGreater) {
    clipped.m_points.clear();
    clipped.m_uvs.clear();
    double const border = keepGreater ? cell.m_min[axis] : cell.m_max[axis];
    if (clipAtAxis(axis, keepGreater, border, &clipped) == CLIP_NOTHING) return false;
    std::swap(*this, clipped);
    return true;
  };
  return clip(0, true) && clip(1, false) && clip(0, false) && clip(1, true);
}

bool FragmentCorners::splitAtAxis(int axis, double value, FragmentCorners* low, FragmentCorners* high) const {
  bool isLow = false, isHigh = false;
  for (double const(&p)[3] : m_points) {
    isLow |= p[axis] - value < -AXIS_EPS;
    isHigh |= p[axis] - value > AXIS_EPS;
  }
  if (!isLow || !isHigh) return false;
  clipAtAxis(axis, /*keepGreater=*/false, value, low);
  clipAtAxis(axis, /*keepGreater=*/true, value, high);
  return true;
}
