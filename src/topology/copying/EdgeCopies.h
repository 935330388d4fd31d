// The edges between faces that are copied one after the other.
#pragma once

#include <unordered_map>

#include "topology/edges/Edge.h"

// A new copy still names the faces of its source. On each side that face waits for its own copy, or is cleared.
class EdgeCopy {
 public:
  explicit EdgeCopy(Edge* edge) : m_edge(edge), m_waits{edge->m_face[0] != nullptr, edge->m_face[1] != nullptr} {}
  Edge* get() const { return m_edge; }

  // Clears the sides whose face gets no copy. A face that is left goes to side 0.
  template <class Test>
  void keepFaces(Test isCopied) {
    for (int side : {0, 1})
      if (m_waits[side] && !isCopied(asFace(m_edge->m_face[side]))) clear(side);
    moveFaceToFirstSide();
  }
  // False: the edge isn't on the face.
  bool replaceFace(GFace const* source, GFace* copy);
  // How many sides still waited.
  int clearWaitingSides();
  void moveFaceToFirstSide();

 private:
  void clear(int side);

  Edge* m_edge;
  bool m_waits[2];
};

// By their sources. When this goes, no copy names a face of a source any more, also after a copy that failed half-way.
class EdgeCopies {
 public:
  EdgeCopies() = default;
  EdgeCopies(EdgeCopies const&) = delete;
  ~EdgeCopies();

  EdgeCopy* find(Edge const* source);  // null: not copied yet
  EdgeCopy* add(Edge const* source, Edge* copy) { return &m_copies.emplace(source, EdgeCopy(copy)).first->second; }

  // Clears the sides that still wait. The faces that are left go to side 0.
  void dropMissingFaces();

  auto begin() { return m_copies.begin(); }
  auto end() { return m_copies.end(); }

 private:
  std::unordered_map<Edge const*, EdgeCopy> m_copies;
};

// Those in the loops of a face. An edge that isn't on the face ends its ring.
int countEdges(GFace const& face);
