// Where an edge meets a face, inside it or on its boundary.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/CompareSetResult.h"

class Edge;
class Face;
class TessEpsCntrl;
struct ConstEdgeFaceIntPnt;

// Ends from which a straight edge stays within the tolerance of a plane up to where it crosses it.
struct GrazingCorners {
  bool areTaken = false;       // in place of the crossings, as are corners of the face that the edge passes
  bool areFound = false;       // becomes true at the first one
  bool areEdgesTaken = false;  // besides: straight edges of the face that a straight edge passes away from the corners
  // Both crossings of an edge that merely touches a ruled face. Otherwise, where corners are taken, one takes their place: it parts
  // a wall at a column as thick as itself, which the two leave in one piece.
  bool areTouchesKept = false;
  // Crossings on a curved edge of the face that lies in the surface of a face beside the other edge, wherever they are. Mostly
  // other pairs give them too, but later, and tags come in the order of the finds. But none where the other edge runs along one
  // of a spline face, which it crosses by rounding alone.
  bool areRimsKept = false;
};

// An edge that lies in the face's surface gives those of its ends that lie on the face. If it runs between faces of one
// surface, its crossings with boundary edges that do so too are added. The points and the corners may be null.
//
// ERR_SINGULAR: the points are good, but the parameters of one of them at a pole may not be.
Err intersectEdgeWithFace(Edge const* edge, Face const* face, TessEpsCntrl const& tols, CompareSetResult* result,
                          Arr<ConstEdgeFaceIntPnt>* pnts, GrazingCorners* corners = nullptr);
