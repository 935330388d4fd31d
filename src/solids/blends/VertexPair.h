// A vertex of one profile joined to a vertex of another: a side edge of the blend between them.
#pragma once

#include <compare>

class ARuntimeClass;

// Vertex k is the start of a loop's curve k. Pairs are ordered by the first profile.
class VertexPair {
 public:
  VertexPair() = default;
  VertexPair(int first, int second) : m_pp(first), m_qq(second) {}

  int getFirstVertexIdx() const { return m_pp; }
  int getSecondVertexIdx() const { return m_qq; }
  void setFirstVertexIdx(int index) { m_pp = index; }
  void setSecondVertexIdx(int index) { m_qq = index; }
  auto operator<=>(VertexPair const& o) const = default;
  static ARuntimeClass const* s_GetARunTimeClass();

  int m_pp = -1, m_qq = -1;
};
