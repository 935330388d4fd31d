// The canonical order of the nodes of a geometry.
#pragma once

class GNode;

// Ascending by tag, untagged nodes last; nodes with one tag by address. The tag of a loop is that of its first edge.
class NormalizeGeometryPredicate {
 public:
  void setSortEdgeLoops() const { m_sortsEdgeLoops = true; }
  void setSortFacesAndEdges() const { m_sortsEdgeLoops = false; }
  bool operator()(GNode const* a, GNode const* b) const;

 private:
  int getKey(GNode const* node) const;

  mutable bool m_sortsEdgeLoops = false;
};
