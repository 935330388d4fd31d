// Faces cut along lines of their own parameters.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
class FaceHist;
class FaceSurfXSeg;
class Geometry;
class HistForSplitEdgeGenerator;
class HistForSplittingEdgeGenerator;
class TessEpsCntrl;
struct EdgePnt;

// Splits the face along the line u = value (direction 0) or v = value (direction 1). The other arguments are those of
// splitFaceWithXSegs; `ignored` has no effect. ERR_ISOLINE: the line could not be intersected, and nothing has changed.
Err splitFaceWithIsoline(Geometry* geom, Face* face, int direction, double value, Face** newFaces, bool keepInputFace,
                         bool ignored, FaceHist const* const* faceHists,
                         HistForSplittingEdgeGenerator* splittingEdgeHistGen,
                         HistForSplitEdgeGenerator* splitEdgeHistGen, int edgeHistId, bool flipSides);

// The pieces of the line u = value (direction 0) or v = value (direction 1) inside the face, along the line. Both sides of
// their points hold (u, v) on the face. The isoline is a temporary edge, which the pieces refer to.
Err getXSegsFromIsoline(Face const* face, int direction, double value, TessEpsCntrl const& tols, Owner<Edge>& isoline,
                        Arr<FaceSurfXSeg>* segments);

// n equally spaced points from t0 to t1 of the other coordinate.
Err fillIsolineEdgePnts(int direction, double value, double t0, double t1, int n, Arr<EdgePnt>* pnts);
