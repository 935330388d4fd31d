// One end of an edge.
#pragma once

#include <functional>

#include "basalt/Containers.h"

class Edge;

struct EdgeEnd {
  Edge* m_pEdge = nullptr;
  int m_end = 0;  // 0: its start, 1: its end

  bool operator==(EdgeEnd const& o) const = default;
  // By edge, then by end. Edges are ordered by address, so let nothing but lookups depend on it.
  bool operator<(EdgeEnd const& o) const {
    return m_pEdge == o.m_pEdge ? m_end < o.m_end : std::less<Edge*>()(m_pEdge, o.m_pEdge);
  }
};

using EdgeEndSet = crs::Set<EdgeEnd>;
