// Cuts edges with the plane of a plane cut.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

// Makes the pieces below the plane in the new geometry and fills the record, which must be empty. A record that stays empty:
// nothing is kept of the edge. useVertexTol: an end lies on the plane within the vertex tolerance, else only to rounding.
void cutEdgeWithPlane(Edge const* edge, EdgeRec* rec, PlaneCutContext* ctx, bool useVertexTol);

// The part of an edge between two parameters, whose points are given, as a new edge between two new faces. The numbers end its
// history key.
Edge* makeEdgePiece(Edge const* oldEdge, Geometry* newGeom, Face* face0, Face* face1, double t0, EdgePnt const* p0,
                    double t1, EdgePnt const* p1, int edgeNumber, int extraKey);

// Notes an old edge that lies in the plane.
void addEdgeInCutPlane(PlaneCutContext* ctx, Edge const* edge);
