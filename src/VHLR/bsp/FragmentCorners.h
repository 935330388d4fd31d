// The corners of a fragment while it is cut.
#pragma once

#include "VHLR/bsp/GBspTreeObj.h"

// The results are ClipResults; outputs are empty on entry. PlanarClipping.h tells the rest.
struct FragmentCorners {
  Arr<double[3]> m_points;
  Arr<double[2]> m_uvs;  // one a point, or empty: none

  FragmentCorners() = default;
  FragmentCorners(Arr<double[3]>&& points, Arr<double[2]>&& uvs) : m_points(std::move(points)), m_uvs(std::move(uvs)) {}
  explicit FragmentCorners(GBspTreeObjVhlr const& obj);

  int clipAtAxis(int axis, bool keepGreater, double value, FragmentCorners* out) const;
  int splitAtLine(double const a[3], double const b[3], FragmentCorners* right, FragmentCorners* left) const;
  // By the distances of the corners from a plane that crosses the fragment.
  void splitByDistances(Arr<double> const& distances, FragmentCorners* positive, FragmentCorners* negative) const;
  // Leaves the part in the cell. False when there is none.
  bool clipToCell(GBspTreeCell const& cell);
  // False, and nothing is written, unless there are corners on both sides.
  bool splitAtAxis(int axis, double value, FragmentCorners* low, FragmentCorners* high) const;
};
