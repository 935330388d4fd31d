// The ends of a face's edges, sorted by their place.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "intersection/PntOnEdge.h"

class Edge;
class Face;

// One end of an edge as a face's loop runs along it.
struct EdgeStartEnd {
  PntOnEdge m_pntOnEdge;
  XYZ m_xyz;
  double m_sortKey = 0;     // the place along a fixed slanting line
  bool m_openSide = false;  // on request: there is no other face, or one of the two is two-sided
  bool m_used = false;      // for the caller
  bool m_sortWithTol = false;
  double m_sortTol = 0;

  // atStart: the end where the loop enters the edge. The face must be on the edge.
  void init(Edge* edge, Face* face, bool atStart, bool markOpenSide, bool sortWithTol, double sortTol);
};

// By key. With a tolerance, ends whose keys are that close come by the tags of their edges.
void sortEdgeStartEnds(Arr<EdgeStartEnd>* ends);

// Takes the ends of edge pairs out that lie on each other between tangent faces: slits in a smooth surface. Both arrays are
// sorted by key and hold each edge once.
void removeCoincidentEdgesBeforeRelink(double tol, Arr<EdgeStartEnd>& starts, Arr<EdgeStartEnd>& ends,
                                       bool* removedAny = nullptr);
