// Faces split in two along curves that run from boundary to boundary.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class EdgeHist;
class EdgeLoop;
class Face;
class FaceHist;
class FaceSurfXSeg;
class Geometry;
class HistForSplitEdgeGenerator;
class HistForSplittingEdgeGenerator;
class SplitFaceCallback;
class Surface;

// Splits the face where the surface cuts it. newFaces has two slots: [1] takes what lies on the side of the surface's
// normal, null when the face isn't cut. A failure may leave divided edges and new faces in the geometry.
//   keepInputFace: the face itself becomes the first piece, else it is removed
//   faceHists: null, or the keys of the two pieces, each of which may be null
//   edgeHistId: the third number in the keys of new edges, unless there is a generator for them
//   addToGeometry: the geometry takes over the new faces, else they are the caller's
//   copyTagOnEdgeSplit: the pieces of boundary edges keep the tag
//   splitDisjointComponents: a face that isn't cut is still divided if it has loops on both sides
Err splitFaceWithSurface(Geometry* geom, Face* face, Surface const& surface, bool keepInputFace, Face** newFaces,
                         FaceHist const* const* faceHists, int edgeHistId,
                         HistForSplittingEdgeGenerator* splittingEdgeHistGen,
                         HistForSplitEdgeGenerator* splitEdgeHistGen, bool addToGeometry, bool flipSurfaceNormal,
                         bool copyTagOnEdgeSplit, bool splitDisjointComponents);

// The same along given pieces; the callback tells the sides of what they don't reach.
Err splitFaceWithXSegs(Geometry* geom, Face* face, SplitFaceCallback const& callback, Arr<FaceSurfXSeg> const& xSegs,
                       bool keepInputFace, Face** newFaces, FaceHist const* const* faceHists, int edgeHistId,
                       HistForSplittingEdgeGenerator* splittingEdgeHistGen, HistForSplitEdgeGenerator* splitEdgeHistGen,
                       bool copyTagOnEdgeSplit, bool addToGeometry, bool splitDisjointComponents);

// Moves the loops that lie outside to a second face. The first slot becomes null when all of them do.
Err splitDisjointFaceComponentsWithPlane(Face* face, Geometry* geom, SplitFaceCallback const& callback,
                                         FaceHist const* hist, bool addToGeometry, Face** newFaces);
Err loopIsOnSecondSide(EdgeLoop const* loop, SplitFaceCallback const& callback, bool* onSecondSide);

// A copy without loops. Null after a failure.
Face* makeCopyOfFace(Face const* face, FaceHist const* hist, Geometry* geom, bool geomTakesFace);
// An edge of the geometry with the face on both sides. Null after a failure.
Edge* makeEdgeFromXSeg(FaceSurfXSeg const& xSeg, Face* face, bool flip, Geometry* geom, EdgeHist const* hist);
bool faceHasOpenEdgeLoop(Face const* face);
