// Closed polygons in the plane: how close two of them are, and where points and chords lie.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"

// The squared smallest distance between two closed polygons; 0 when their boundaries cross. The search ends at the first
// distance below the (squared) threshold, 1e-18 without one.
Err mock_closedPolylineMinDistSqr(Arr<double[2]> const& a, Arr<double[2]> const& b, double& distSqr,
                                  double const* threshold = nullptr);
Err mock_closedPolylineMinDistSqr(Arr<UV> const& a, Arr<UV> const& b, double& distSqr,
                                  double const* threshold = nullptr);

// The same between the segment from a to b and points.
Err mock_findMinBoundedSegmentVertexArrayDistSqr2d(double const* a, double const* b, Arr<double[2]> const& pnts,
                                                   double& distSqr, double const* threshold = nullptr);

// The chord between corners i and j of a closed polygon: -1 it runs inside, 1 outside, 0 it is a side, runs along one, or
// crosses one.
Err findChordPositionFor2dRegion(Arr<double[2]> const& polygon, int i, int j, int* position);

// On the boundary, sides towards greater coordinates count as inside, the others as outside.
bool pntInsideIntPolygon(int n, int const (*vertices)[2], int const* pnt);
