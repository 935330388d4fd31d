// Single steps on the way to a redrawn face boundary.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"

class Edge;
class EdgeLoop;
class Face;
class FaceComponents;
class TracedLoop;
struct ChainEditMaps;
struct PreEdgeChain;

// The outer loop of the one component on whose loops all chains end.
Err findComponentToModify(OwnerArr<PreEdgeChain> const* chains, Face const* face, FaceComponents const* components,
                          EdgeLoop const** outerLoop);

// Marks the oriented face with 1, its neighbours with 2, theirs with 1 and so on. Faces that aren't reached have 0.
Err decideWhichFacesToRetain(int orientedFace, Arr<Face*> const& faces, crs::Map<Face*, int>* marks);
// Gives the neighbours of a face the mark, if they have none. Another mark is a failure.
Err markAdjacentFaces(Face const* face, int mark, crs::Map<Face*, int>* marks, crs::Set<Face*>* frontier,
                      int* newlyMarked);

// New edges take the graphics style of the boundary that they replace; see editFaceBoundaryWithCurveLoops.
Err determineGStyles(OwnerArr<TracedLoop> const* loops, ElementId gStyleId, bool useGStyleForAll, ChainEditMaps* maps);
Err setChainGStyle(ChainEditMaps* maps, PreEdgeChain const* chain, int index, ElementId style);
Err setGStylesForNewEdges(Face* face, ChainEditMaps* maps);

// New edges of the loop that have one face on both sides keep it on side 0 alone.
void setOneSideOfSplittingEdgesToNull(TracedLoop const* loop);

// The loops of the face whose edges were walked, and their end.
Err collectOldLoopsToRemove(Face* face, OwnerArr<TracedLoop> const* loops, crs::Set<EdgeLoop*>* oldLoops);
void removeOldLoops(Face* face, crs::Set<EdgeLoop*>* oldLoops);

void addEdgesToSet(Face* face, crs::Set<Edge*>* set);
// onlyFree: only edges with a side without face.
void removeEdgesFromSet(Face* face, crs::Set<Edge*>* set, bool onlyFree);
// Whether one of the edges coincides with a boundary edge over a stretch.
Err edgesOverlapBoundary(Arr<Edge*> const* edges, Face* face, double tol, bool* overlaps);
