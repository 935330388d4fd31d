#include "Triangulation/delaunay/DelaunayEdgeIter.h"

#include <numeric>

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "Triangulation\\DelaunayEdgeIter";

ContourEdgeIter::ContourEdgeIter(Arr<int> const& loopSizes)
    : m_loopSizes(loopSizes), m_numEdges(std::accumulate(loopSizes.begin(), loopSizes.end(), 0)) {
  skipEmptyLoops();
}

void ContourEdgeIter::init() {
  m_loop = m_position = m_firstPoint = 0;
  skipEmptyLoops();
}

void ContourEdgeIter::increment() {
  if (isDone() || ++m_position < m_loopSizes[m_loop]) return;
  m_firstPoint += m_loopSizes[m_loop++];
  m_position = 0;
  skipEmptyLoops();
}

void ContourEdgeIter::getEdge(int* const edge) const {
  edge[0] = m_firstPoint + m_position;
  edge[1] = m_position + 1 < m_loopSizes[m_loop] ? edge[0] + 1 : m_firstPoint;
}

void ContourEdgeIter::skipEmptyLoops() {
  while (!isDone() && m_loopSizes[m_loop] < 1) ++m_loop;
}

SilhouetteSegmentIter::SilhouetteSegmentIter(Arr<Arr<UV>> const* polylines, Arr<double[2]>* points) {
  if (!polylines) return;
  A_REQUIRE(points);
  for (Arr<UV> const& polyline : *polylines) A_REQUIRE(polyline.size() >= 2);
  m_firstAppended = m_firstPoint = points->size();
  for (Arr<UV> const& polyline : *polylines) {
    m_numSegments.append(polyline.size() - 1);
    m_numEdges += polyline.size() - 1;
    for (UV const& point : polyline) points->append(point);
  }
}

void SilhouetteSegmentIter::init() {
  m_polyline = m_position = 0;
  m_firstPoint = m_firstAppended;
}

void SilhouetteSegmentIter::increment() {
  if (isDone() || ++m_position < m_numSegments[m_polyline]) return;
  m_firstPoint += m_numSegments[m_polyline++] + 1;
  m_position = 0;
}

void SilhouetteSegmentIter::getEdge(int* const edge) const {
  edge[0] = m_firstPoint + m_position;
  edge[1] = edge[0] + 1;
}

void SimpleConstEdgeIter::init() {
  m_index = 0;
  m_numEdges = m_pairs.size();
}

void SimpleConstEdgeIter::increment() {
  if (!isDone()) ++m_index;
}

void SimpleConstEdgeIter::getEdge(int* const edge) const {
  edge[0] = m_pairs[m_index].first;
  edge[1] = m_pairs[m_index].second;
}

ContourAndSegmentEdgeIter::ContourAndSegmentEdgeIter(Arr<Arr<int>> const& loops, Arr<std::pair<int, int>> const& pairs)
    : m_loops(loops), m_pairs(pairs), m_numLoops(loops.size()), m_numPairs(pairs.size()) {
  for (Arr<int> const& loop : loops) m_numLoopEdges += loop.size();
  skipEmptyLoops();
}

void ContourAndSegmentEdgeIter::init() {
  m_loop = m_position = m_pair = 0;
  skipEmptyLoops();
}

void ContourAndSegmentEdgeIter::increment() {
  if (m_loop >= m_numLoops) {
    if (m_pair < m_numPairs) ++m_pair;
  } else if (++m_position >= m_loops[m_loop].size()) {
    ++m_loop;
    m_position = 0;
    skipEmptyLoops();
  }
}

void ContourAndSegmentEdgeIter::getEdge(int* const edge) const {
  if (m_loop < m_numLoops) {
    Arr<int> const& loop = m_loops[m_loop];
    edge[0] = loop[m_position];
    edge[1] = loop[m_position + 1 < loop.size() ? m_position + 1 : 0];
  } else if (m_pair < m_numPairs) {
    edge[0] = m_pairs[m_pair].first;
    edge[1] = m_pairs[m_pair].second;
  } else {
    A_WARN(8, "Unexpected");
  }
}

void ContourAndSegmentEdgeIter::skipEmptyLoops() {
  while (m_loop < m_numLoops && m_loops[m_loop].empty()) ++m_loop;
}

void ContourAndSilhouetteEdgeIter::init() {
  m_contours.init();
  m_silhouettes.init();
}

void ContourAndSilhouetteEdgeIter::increment() {
  if (m_contours.isDone()) {
    m_silhouettes.increment();
  } else {
    m_contours.increment();
  }
}

void ContourAndSilhouetteEdgeIter::getEdge(int* const edge) const {
  if (m_contours.isDone()) {
    m_silhouettes.getEdge(edge);
  } else {
    m_contours.getEdge(edge);
  }
}
