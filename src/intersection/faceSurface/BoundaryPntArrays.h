// The points where the boundary of a face meets a surface, as their finders hand them round.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;

// The arrays of a caller; entry i of each belongs to one point.
struct BoundaryPntArrays {
  Arr<Edge*>& m_edges;
  Arr<double>& m_edgeParams;
  Arr<EdgePnt>& m_edgePnts;
  Arr<double[2]>& m_surfUVs;
  Arr<double[3]>& m_xyzPnts;

  int size() const { return m_edges.size(); }
  bool haveOneSize() const {
    int const n = size();
    return m_edgeParams.size() == n && m_edgePnts.size() == n && m_surfUVs.size() == n && m_xyzPnts.size() == n;
  }
  void clear() {
    forEach([](auto& array) { array.clear(); });
  }
  void remove(int i) {
    forEach([i](auto& array) { array.remove(i); });
  }
  // Puts so many copies of a point behind it.
  void repeat(int i, int numCopies) {
    forEach([i, numCopies](auto& array) {
      for (int k = 0; k < numCopies; ++k) {
        array.insert(i, array[i]);
      }
    });
  }

 private:
  template <class Action>
  void forEach(Action action) {
    action(m_edges);
    action(m_edgeParams);
    action(m_edgePnts);
    action(m_surfUVs);
    action(m_xyzPnts);
  }
};

// The directions in which an edge runs through its point at t, on both sides. On a free edge and between parts of one surface,
// where no crossing of two surfaces refines them, they follow the stored points.
Err evalUVDirsOfBoundaryEdge(Edge const& edge, double t, EdgePnt const& pnt, EdgePntVec* dirs);
