// Walks a loop whose boundary in the parameter plane is to be closed.
#pragma once

#include "topology/loops/EdgeLoopIter.h"

// The edges of a loop, and an artificial one wherever two edges meet at a pole of the surface with different parameters.
//
// An artificial edge lives until the next step. It has its points on side 0 and belongs to no ring.
class VirtualEdgeLoopIter {
 public:
  // The angle between the points of an artificial edge, for a full turn: 20 degrees, unless another one is given.
  explicit VirtualEdgeLoopIter(double step = 0.34906585039886556);

  void init(EdgeLoop const* loop);
  bool isDone() const { return !m_onArtificial && m_iter.isDone(); }
  void increment();

  Edge const* data() const { return m_current; }
  Edge* nonConstData() const;  // null, with a warning, on an artificial edge
  bool isArtificial() const { return m_onArtificial; }

  // Of the artificial edge: whether u (0) or v (1) is the same at its ends, and its value then.
  bool isConstant(int index) const { return m_isConstant[index]; }
  double getConstant(int index) const { return m_constant[index]; }

 private:
  void bridge(double const* from, double const* to);

  double m_step;
  ConstEdgeLoopIter m_iter;
  Owner<Edge> m_artificial;
  Edge const* m_current = nullptr;
  Edge const* m_first = nullptr;
  GFace const* m_face = nullptr;
  bool m_onArtificial = false;
  bool m_isConstant[2] = {false, false};
  double m_constant[2] = {0, 0};
};
