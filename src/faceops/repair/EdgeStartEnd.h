// The ends of a face's edges, sorted and grouped by their place.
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
  bool m_openSide = false;  // the edge has no other face here, or the shell is marked open
  bool m_used = false;      // for the caller
  bool m_sortWithTol = false;
  double m_sortTol = 0;

  // atStart: the end where the loop enters the edge. The face must be on the edge.
  void init(Edge* edge, Face* face, bool atStart, bool markOpenSide, bool sortWithTol, double sortTol);

  // With a tolerance this is no strict order: sort with sortEdgeStartEnds.
  bool operator<(EdgeStartEnd const& o) const;
};

// By key. With a tolerance, ends whose keys are that close come by the tags of their edges.
void sortEdgeStartEnds(EdgeStartEnd* first, int count);

// The edge ends at one place, which is that of the first.
struct VertexGroup {
  Arr<PntOnEdge*> m_pntsOnEdges;  // into records of the caller
  XYZ m_xyz;
};

// Puts the end into the first group that is near enough, or into a new one, and returns that group. It stays valid until
// the array grows.
VertexGroup* addToVertexGroup(EdgeStartEnd* end, double vertexTol, Arr<VertexGroup>& groups, bool* newGroup = nullptr);

// Takes the ends of edge pairs out that lie on each other between tangent faces, a slit in a smooth surface.
//
// starts and ends point to count records each, sorted by key: in the caller's own buffers, or in the two arrays when
// inStorage. They move to the arrays with the first removal.
void removeCoincidentEdgesBeforeRelink(double tol, Arr<EdgeStartEnd>& startStorage, Arr<EdgeStartEnd>& endStorage,
                                       EdgeStartEnd*& starts, EdgeStartEnd*& ends, int& count, bool& inStorage,
                                       bool* removedAny = nullptr);
