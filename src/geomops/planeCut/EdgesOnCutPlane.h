// Edges of a face that lie in the cut plane.
#pragma once

#include "geomops/planeCut/PlaneCutContext.h"

// What an edge in the cut plane is to one of its faces.
enum class EdgeInPlane {
  NotOfFace,  // the face doesn't go down from it
  Section,    // only this face goes down from it: the section runs along it
  Kept,       // both faces go down from it: it stays an edge between them
};
Err classifyEdgeInPlane(Edge const* edge, Face const* face, XYZ const& planeNormal, EdgeInPlane* kind);

// Decides, once the edges of an old face are cut, which of those in the plane bound the section, and where the section of the
// face starts and ends because of them: appends to the face's new edges and changes its cut points. *newFace is made when a
// loop lies wholly in the plane.
Err handleEdgesOnCutPlane(Plane const* plane, Face const* oldFace, PlaneCutContext* ctx, Arr<Edge*>* newEdges,
                          Arr<CutPoint>* cutPoints, Face** newFace);

// Whether the edge before, or after, another in the face's loop is kept up to the vertex between them, which lies on the plane.
bool prevEdgeEndOnCutPlane(EdgeRec const* rec, Edge const* prevEdge, Face const* face);
bool nextEdgeStartOnCutPlane(EdgeRec const* rec, Edge const* nextEdge, Face const* face);
// Take the cut point of such an edge at that vertex out of the list.
void removePrevEdgeCutPoint(EdgeRec const* rec, Edge const* prevEdge, Face const* face, Arr<CutPoint>* cutPoints);
void removeNextEdgeCutPoint(EdgeRec const* rec, Edge const* nextEdge, Face const* face, Arr<CutPoint>* cutPoints);
