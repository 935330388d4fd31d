#include "Triangulation/delaunay/DelaunayEdgeIter.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "Triangulation\\DelaunayEdgeIter";

void EdgeListIter::increment() {
  if (!isDone()) ++m_index;
}

void EdgeListIter::getEdge(int* const edge) const {
  if (isDone()) {
    A_WARN(8, "Unexpected");
    return;
  }
  edge[0] = m_edges[m_index].first;
  edge[1] = m_edges[m_index].second;
}

void EdgeListIter::addContours(Arr<int> const& loopSizes) {
  int first = 0;
  for (int const size : loopSizes) {
    for (int i = 0; i < size; ++i) m_edges.append({first + i, first + (i + 1) % size});
    first += size;
  }
}

void EdgeListIter::addLoop(Arr<int> const& loop) {
  for (int i = 0; i < loop.size(); ++i) m_edges.append({loop[i], loop[(i + 1) % loop.size()]});
}

void EdgeListIter::addPolylines(Arr<Arr<UV>> const* polylines, Arr<double[2]>* points) {
  if (!polylines) return;
  A_REQUIRE(points);
  for (Arr<UV> const& polyline : *polylines) A_REQUIRE(polyline.size() >= 2);
  for (Arr<UV> const& polyline : *polylines) {
    int const first = points->size();
    for (UV const& point : polyline) points->append(point);
    for (int i = first; i + 1 < points->size(); ++i) m_edges.append({i, i + 1});
  }
}
