// Closed polygons in the plane, of either sense.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"

// A borrowed list of corners; a repeated last point is ignored.
struct Poly2d {
  double const (*m_pnts)[2];
  int m_count;

  Poly2d(Arr<double[2]> const& p);
  Poly2d(Arr<UV> const& p);
  Poly2d(int n, double const (*p)[2]);
};

// A point on the edge that two polygons share is inside exactly one of them. Where the boundary matters, ask
// pntOnPolygon first.
bool pntInsidePolygon(double const* pnt, Poly2d const& poly);
bool pntOnPolygon(double const* pnt, Poly2d const& poly, double tol);
bool pntOnSegment2d(double const* pnt, double const* start, double const* end, double tol);
// By x and y alone.
bool pntInsidePolygon3d(int n, double const (*pnts)[3], double const* pnt);

bool isPolygonClockwise(Poly2d const& poly, bool* degenerate = nullptr);
bool isPolygonDegenerate(Poly2d const& poly, double areaTol);
bool polygonSelfIntersects(Poly2d const& poly);

// A point strictly inside; the second form takes one close to the boundary.
Err findPointInPoly(Poly2d const& poly, double* out);
Err findPointInAndNearPoly(Poly2d const& poly, double tol, double* out);
