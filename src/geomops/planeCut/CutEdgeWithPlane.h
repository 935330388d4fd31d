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

// For an edge that lies in the plane with that normal: whether one of its faces leaves it to one side of the plane at the start
// and to the other at the end. In between another section of that face comes out of the edge, where no cut point is.
bool faceTwistsThroughPlane(Edge const& edge, XYZ const& normal);

// Notes an old edge that lies in the plane.
void addEdgeInCutPlane(PlaneCutContext* ctx, Edge const* edge);
