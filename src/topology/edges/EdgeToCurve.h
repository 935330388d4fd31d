// Curves in space for edges. Edge::convertToCrv chooses among them.
#pragma once

class Edge;
class GCurve;

// The curve runs along the loop of that side and belongs to the caller; null when there is none. lineOnFace: whether the
// edge is straight in the side's parameters, 1 or 0, or -1 when that is to be found out.
GCurve* convertEdgeToCrv(Edge const* edge, int side, int lineOnFace, bool simpleCurvesOnly, bool tightFitTol,
                         bool noLineOrArcFit);

// A bounded line or arc through the edge's points; null when none fits, to 1e-9 or (not tight) to the vertex tolerance.
GCurve* fitLineOrArcToEdge(Edge const* edge, int side, bool tight);

// A spline along the loop of that side, or a line when the edge is straight; null when it fails.
GCurve* approximateEdgeByHermiteSpline(Edge const* edge, int side);
