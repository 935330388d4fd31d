// A vertex of one profile joined to a vertex of another: a side edge of the blend between them.
#pragma once

#include <compare>

#include "basalt/containers/Owner.h"

class ARuntimeClass;

// Vertex k is the start of a loop's curve k; an open loop has one more, the end of its last curve. Pairs are ordered by the
// first profile.
class VertexPair {
 public:
  VertexPair() = default;  // no vertices
  VertexPair(int first, int second) : m_pp(first), m_qq(second) {}

  int getFirstVertexIdx() const { return m_pp; }
  int getSecondVertexIdx() const { return m_qq; }
  void setFirstVertexIdx(int index) { m_pp = index; }
  void setSecondVertexIdx(int index) { m_qq = index; }

  int& first() { return m_pp; }
  int& second() { return m_qq; }
  int first() const { return m_pp; }
  int second() const { return m_qq; }

  auto operator<=>(VertexPair const& o) const = default;
  Owner<VertexPair> copy() const { return Owner<VertexPair>(new VertexPair(*this)); }
  static ARuntimeClass const* s_GetARunTimeClass();

  int m_pp = -1, m_qq = -1;
};
