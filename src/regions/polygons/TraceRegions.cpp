#include "regions/polygons/TraceRegions.h"

#include "basalt/planar/Polygons.h"
#include "regions/DisjointIntSets.h"

namespace {

class Tracer {
 public:
  Tracer(Arr<double[2]> const& points, std::vector<PolygonGraphEdgeData> const& edges, PlanarFaces const& faces,
         std::vector<bool> const& isWantedFace)
      : m_points(points),
        m_edges(edges),
        m_faces(faces),
        m_isWantedFace(isWantedFace),
        m_connected(faces.getNumFaces()),
        m_regionOfKing(faces.getNumFaces(), -1),
        m_isDone(faces.getNumHalves()),
        m_placeOnPath(points.size(), -1) {}

  Arr<Arr<Arr<double[2]>>> trace() {
    int const count = m_faces.getNumHalves();
    for (int half = 0; half < count; half += 2)
      if (isWanted(half) && isWanted(half + 1)) m_connected.makeUnion(m_faces.getFace(half), m_faces.getFace(half + 1));
    for (int half = 0; half < count; ++half)
      if (!m_isDone[half] && isWanted(half) && !isWanted(half ^ 1)) followBoundary(half);
    return std::move(m_regions);
  }

 private:
  bool isWanted(int half) const { return m_isWantedFace[m_faces.getFace(half)]; }

  void followBoundary(int firstHalf) {
    Arr<Arr<double[2]>>& region = getRegion(m_faces.getFace(firstHalf));
    int half = firstHalf;
    do {
      m_isDone[half] = true;
      reach(m_edges[half / 2].getEnd(half % 2), region);
      half = m_faces.getNext(half);
      while (isWanted(half ^ 1)) half = m_faces.getNext(half ^ 1);
    } while (half != firstHalf);
    reach(m_path.front(), region);
    m_placeOnPath[m_path.front()] = -1;
    m_path.clear();
  }

  void reach(int vertex, Arr<Arr<double[2]>>& region) {
    int const place = m_placeOnPath[vertex];
    if (place >= 0) {
      addPolygon(place, region);
      for (std::size_t i = place; i < m_path.size(); ++i) m_placeOnPath[m_path[i]] = -1;
      m_path.resize(place);
    }
    m_placeOnPath[vertex] = static_cast<int>(m_path.size());
    m_path.push_back(vertex);
  }

  void addPolygon(int firstOnPath, Arr<Arr<double[2]>>& region) const {
    Arr<double[2]>& polygon = region.extend();
    polygon.reserve(static_cast<int>(m_path.size()) - firstOnPath + 1);
    for (std::size_t i = firstOnPath; i < m_path.size(); ++i) polygon.append(m_points[m_path[i]]);
    polygon.append(m_points[m_path[firstOnPath]]);
    if (!isPolygonClockwise(polygon)) region.front().swap(polygon);
  }

  Arr<Arr<double[2]>>& getRegion(int face) {
    int& region = m_regionOfKing[m_connected.findKing(face)];
    if (region < 0) {
      region = m_regions.size();
      m_regions.extend();
    }
    return m_regions[region];
  }

  Arr<double[2]> const& m_points;
  std::vector<PolygonGraphEdgeData> const& m_edges;
  PlanarFaces const& m_faces;
  std::vector<bool> const& m_isWantedFace;
  DisjointIntSets m_connected;
  std::vector<int> m_regionOfKing;
  std::vector<bool> m_isDone;              // halves
  std::vector<int> m_path, m_placeOnPath;  // vertices since the last polygon; -1: not among them
  Arr<Arr<Arr<double[2]>>> m_regions;
};

}

Arr<Arr<Arr<double[2]>>> traceRegions(Arr<double[2]> const& points, std::vector<PolygonGraphEdgeData> const& edges,
                                      PlanarFaces const& faces, std::vector<bool> const& isWantedFace) {
  return Tracer(points, edges, faces, isWantedFace).trace();
}
