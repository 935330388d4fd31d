// The directions in which the intersection of a face and a surface runs from the boundary into the face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "booleans/solid/FaceIntersectionDirections.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;
class Face;
class Surface;
class TessEpsCntrl;
struct BoundaryContact;
struct EdgePntVec;
struct IntersectFaceWithSurfaceOptions;

// The first five arrays hold the points of intersectFaceBoundaryWithSurface. Afterwards all arrays have one entry a
// direction: points that have several are repeated, and those without any are gone, which noDirection reports. Entry kinds:
// 1 the oriented curve enters the face there, -1 it leaves, 0 unknown; there are none for fewer than two directions.
// contacts: the same points with what the sides of the boundary tell about them.
Err findBoundaryEPVs(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                     IntersectFaceWithSurfaceOptions const* options, Arr<Edge*>* edges, Arr<double>* edgeParams,
                     Arr<EdgePnt>* edgePnts, Arr<double[2]>* surfUVs, Arr<double[3]>* xyzPnts,
                     crs::Set<Edge const*> const& coincEdges, Arr<EdgePntVec>* dirs, Arr<double[3]>* spaceDirs,
                     Arr<int>* entryKinds, bool* noDirection, Arr<BoundaryContact> const* contacts = nullptr);

// Whether a direction at a point of an edge runs along a boundary edge that lies in the surface: that edge or, at its end,
// the next one in the loop.
Err epvPointsIntoACoincEdge(EdgePntVec const& dir, double edgeParam, Edge const* edge, Face const* face,
                            crs::Set<Edge const*> const& coincEdges, TessEpsCntrl const& tols, bool* pointsIntoEdge);

// Takes out pairs of opposite directions among the last numOfPnt ones, which belong to one point.
Err removeOppositeEPVs(Face const* face, Surface const* surface, int numDirs, int numOfPnt, Arr<EdgePntVec>* dirs,
                       Arr<double[3]>* spaceDirs, Arr<EntersFacePair>* entries, bool* removed = nullptr);
