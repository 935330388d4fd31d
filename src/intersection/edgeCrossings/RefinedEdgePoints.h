// Points brought from an edge's stored run onto the true edge, where the surfaces of its faces meet.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Owner.h"

class Edge;
class Face;
class GCurve;
struct EdgePnt;

// The exact arc of a one-sided edge on a plane, with the edge's parameter as its normalised one. Empty for all other
// edges, which are refined on their faces. To refine many points, make it once.
Owner<GCurve> getRefinementCurveForEdge(Edge const* edge);

// Finds the parameter whose stored point is nearest to the given one. param is the start and the result; it keeps its
// value on failure.
Err refineEdgeParamFromEdgePnt(Edge const* edge, EdgePnt const* pnt, double* param);

// The edge's accurate point at a parameter. refineParam: the point may move along the edge to where the surfaces meet
// best.
Err evalRefinedEdgePoint(Edge const* edge, double param, EdgePnt* pnt, GCurve const* refinementCurve, bool refineParam);
// For debugging: warns when the point is not at one place on both faces.
void dbgValidateEvalRefinedEdgePoint(Edge const* edge, EdgePnt const* pnt);

// The parameter between t0 and t1 where the edge runs at a right angle to the direction.
Err refineEdgeTanDirPoint(Edge const* edge, double t0, double t1, double const* dir, double* param);

// Completes a point that is known on the other side; (0, 0) on a side without a face. param: where on the edge it lies.
Err setEdgePntFromOtherFace(Edge const* edge, int side, double param, EdgePnt* pnt);
// Gives the edge two points, from the end of the edge before it in the face's loop to the start of the one after it.
Err setTwoEdgePntsFromNeighborsOnFace(Edge* edge, Face* face, bool swap, bool add);
