// Coincident, collinear and concyclic points.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"

// Groups of two or more points closer than tol to each other, ascending; in the plane closer than 1e-9. `duplicates`
// are all but the first of each group.
Err findDuplicate2DPoints(Arr<double[2]> const& p, crs::Set<int>* duplicates, Arr<Arr<int>>* groups = nullptr);
Err findDuplicate3DPoints(Arr<XYZ> const& p, Arr<Arr<int>>* groups, double tol);

// Points that come and go one by one and are found again by their place.
class PointFinder {
 public:
  explicit PointFinder(double tol) : m_tol(tol) {}
  void add(double const* pnt, int index);
  void remove(double const* pnt, int index);
  int find(double const* pnt) const;  // the smallest index closer than the tolerance, -1 when there is none

 private:
  double m_tol;
  crs::MultiMap<double, std::pair<int, XYZ>> m_pnts;  // along one direction
};

bool areUVPointsCollinear(Arr<double[2]> const& p);
// By least squares; *maxDeviation is the greatest distance from the circle. Collinear points: ERR_SINGULAR.
Err fitCircleToPoints2d(Arr<double[2]> const& p, double centre[2], double* radius, double* maxDeviation = nullptr);
