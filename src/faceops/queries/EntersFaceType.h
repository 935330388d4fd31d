// Where a direction leads from a point on the boundary of a face.
#pragma once

#include "basalt/Codes.h"

class Edge;
class Face;
class TessEpsCntrl;
struct PntOnEdge;

enum EntersFaceType : int {
  EFT_ENTERS = 0,
  EFT_DOES_NOT_ENTER = 1,
  EFT_ALONG_OUT_EDGE = 2,  // along the edge that starts at the point
  EFT_ALONG_IN_EDGE = 3,   // back along the edge that ends there
  EFT_ALONG_CUSP = 4       // along both, which leave the point in one direction
};

// uv and uvVec are the point and the direction in the face's parameter plane, pnt is the same point on an edge of the
// boundary. pBndEdge and param name the edge that the direction follows, and the point's parameter on it.
// ERR_SINGULAR: at a pole where both edges end at one (u, v).
Err dirEntersFace(Face const* face, double const uv[2], double const uvVec[2], PntOnEdge const& pnt,
                  TessEpsCntrl const& tol, EntersFaceType* type, Edge const** pBndEdge = nullptr,
                  double* param = nullptr);

// Whether the face is a thin sliver where the edge and the next one in its loop meet in a cusp, rather than all around
// it. ERR_SINGULAR: the two bend so alike that it can't be told.
Err cuspIsThin(Face const* face, Edge const* edge, TessEpsCntrl const& tol, bool* isThin);
