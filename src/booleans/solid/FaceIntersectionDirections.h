// The directions in which the faces of two bodies go on intersecting from a common point.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "faceops/queries/EntersFaceType.h"

class Face;
class Surface;
class TessEpsCntrl;
struct EdgeEnd;
struct EdgePntVec;
struct PntOnEdge;
struct VertexInfo;

// One side of the question: a face or a whole surface, and the common point on it. The point is given by its parameters, or,
// on the boundary of a face, by its place on a boundary edge.
struct FaceOrSurfPnt {
  Face const* m_pFace = nullptr;
  Surface const* m_pSurface = nullptr;
  double const* m_uv = nullptr;
  PntOnEdge const* m_pntOnBndEdge = nullptr;
};

// How a direction meets the boundary on either side; EFT_ENTERS where no boundary point is given.
using EntersFacePair = EntersFaceType[2];

// Directions that leave a face aren't listed. One along the boundary counts unless the intersection then bends out of the
// face by more than a tenth of a degree per unit of length.
//
// One of the first two lists is needed; each gets one entry a direction. ERR_SINGULAR: the surfaces touch, and they agree to
// second order. With allowDegenerate the principal directions of the first surface are taken then.
Err findFaceOrSurfIntDirs(FaceOrSurfPnt const (&sides)[2], bool append, TessEpsCntrl const& tols, Arr<EdgePntVec>* dirs,
                          Arr<double[3]>* spaceDirs, Arr<EntersFacePair>* entries, bool allowDegenerate);

// The principal directions of the first surface, both ways, at a point where the second touches it. spaceDirs may be null.
Err findDegenSurfIntDirs(Surface const* surf0, double const* uv0, Surface const* surf1, double const* uv1,
                         TessEpsCntrl const& tols, Arr<EdgePntVec>* dirs, Arr<double[3]>* spaceDirs);

// How a vertex of the intersection graph lies on a face of an operand.
struct VertexOnFace {
  bool m_isInside = false;  // else on the boundary:
  int m_idx = -1;           // the place of a boundary edge in the vertex's list of that operand
  int m_side = -1;          // the side of that edge on which the face lies
};

// For one face of each operand.
//
// Where both lie on one surface, they meet along boundary edges: there is a direction for each boundary edge of the first
// face that leaves the vertex inside the second, and edgeEnds, needed only then, names it. ERR_NOT_APPLICABLE: the vertex lies
// inside the first face.
Err findFaceIntDirs(VertexInfo const& vertex, VertexOnFace const (&places)[2], bool onOneSurface, bool append,
                    TessEpsCntrl const& tols, Arr<EdgePntVec>* dirs, Arr<EdgeEnd>* edgeEnds);
