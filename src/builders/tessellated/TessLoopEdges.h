// The edges of a face's loops by the numbers of their points.
#pragma once

#include <utility>

#include "builders/tessellated/TessFaceData.h"

struct TessLoopEdge {
  int m_loop;
  int m_start, m_end;  // the places of its vertices in the loop
  int m_startId, m_endId;
  bool m_isReversed;  // the loop is, when the face is built

  bool isShared() const { return m_startId >= 0 && m_endId >= 0; }
  std::pair<int, int> getKey() const { return std::minmax({m_startId, m_endId}); }
  // From the higher to the lower number, as the face is to be built.
  bool runsDown() const { return (m_startId > m_endId) != m_isReversed; }
};

// Of the loops that are used, each starting with the edge from its last vertex to the first.
inline void getLoopEdges(TessFaceData const& data, Arr<TessLoopEdge>& edges) {
  edges.clear();
  for (int l = 0; l < data.m_loops.size(); ++l) {
    if (data.m_loops[l].m_flag == TessLoopData::LOOP_DROPPED) continue;
    Arr<int> const& ids = data.m_loops[l].m_vertexIds;
    bool const isReversed = data.m_loops[l].m_flag == TessLoopData::LOOP_REVERSED;
    for (int end = 0, start = ids.size() - 1; end < ids.size(); start = end++)
      edges.append({l, start, end, ids[start], ids[end], isReversed});
  }
}
