// Loops found by walking around the pieces of a face that is being split.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "topology/PntWithinState.h"

class Edge;
class EdgeLoop;
class Face;
struct EdgeProjectPntCurveCacheInfo;

// The edges in the order of the walk. Chain edges are new: they have the face on both sides and belong to no loop yet. The
// others bound the face already.
class TracedLoop {
 public:
  TracedLoop() = default;
  // The boundary edges of a loop that stands on a face.
  explicit TracedLoop(EdgeLoop* loop);

  void addEdge(Edge* edge, bool isChainEdge, bool reversed, int = 0);
  int numEdges() const { return m_edges.size(); }
  // Outputs may be null. reversed: the walk runs against a chain edge.
  Err getEdge(int i, Edge** edge, bool* isChainEdge, bool* reversed) const;

  // About the normal of the face.
  bool isCcwOnFace(Face const* face) const;
  // tol is a distance in space.
  Err pntWithin(Face const* face, double const uv[2], double tol, PntWithinState* state) const;
  // Whether some point of the other loop lies inside.
  Err containsTracedLoop(TracedLoop const* other, Face const* face, bool* contains) const;

 private:
  // Whether the walk runs against the stored order of the edge.
  bool runsBackwards(int i, Face const* face) const;
  // The caches, one an edge, serve all points that are tested with this loop.
  Err pntWithin(Face const* face, double const uv[2], double tol, Arr<EdgeProjectPntCurveCacheInfo>& caches,
                PntWithinState* state) const;

  Arr<Edge*> m_edges;
  Arr<bool> m_isChainEdge;
  Arr<bool> m_reversed;
};

// Moves the edges from the old face to a new loop on the new face. The first loop that uses a chain edge gets its side 0, the
// second its side 1. detachEmptyLoops: loops of the old face that have lost all edges leave it, and the caller deletes them.
// A failure leaves some of the edges moved.
Err tracedLoopToLoopOnFace(TracedLoop const* loop, Face* oldFace, Face* newFace, EdgeLoop** out, bool detachEmptyLoops);
