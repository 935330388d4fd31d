// Faces split along open chains of curves, all at once.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Edge;
class Face;
class FaceSurfXSeg;
class Geometry;
struct PreEdgeChain;

// The parts of the chains inside the face cut it. newFaces has to be empty and takes the pieces. Chains that cross are
// ERR_BAD_ARGUMENTS. ERR_NOT_APPLICABLE: they don't part the face, or run along the same edge.
//   keepInputFace: the face itself becomes one of the pieces, else it is removed
//   addToGeometry: the geometry takes over the new faces, else they are the caller's
//   histThird: the third number in the keys of the new edges
//   splitFlag: the pieces of boundary edges keep the tag
//   useNewTagRule, negateTag: see getTagForSplitFaceNew
Err splitFaceWithEdgeChains(Geometry* geom, Face* face, OwnerArr<PreEdgeChain> const& chains, Arr<Face*>* newFaces,
                            bool keepInputFace, bool addToGeometry, int histThird, bool splitFlag, bool useNewTagRule,
                            bool negateTag);

// The same along open loops of curves that start and end on the boundary.
//   requireAllInside: no loop may leave the face
//   freeEndEdges: one end of a loop may lie on one of these edges instead of the boundary; may be null
//   swapInputFaceLoops: with keepInputFace, the face changes places with the last piece that has another tag
Err splitFaceWithCurves(Face* face, OwnerArr<CurveLoop> const& loops, Geometry* geom, Arr<Face*>* newFaces,
                        bool keepInputFace, bool addToGeometry, bool requireAllInside, bool useNewTagRule,
                        bool negateTag, Arr<Edge const*> const* freeEndEdges, bool swapInputFaceLoops);

// The same along pieces of the face's intersections with surfaces. Those along its boundary don't count.
Err splitFaceWithArbitraryXSegs(Geometry* geom, Face* face, Arr<FaceSurfXSeg> const& xSegs, Arr<Face*>* newFaces,
                                bool keepInputFace, bool addToGeometry, int histThird, bool splitFlag);
