/*
 * Turns the wanted faces of a planar graph into closed polygons and sorts these into regions.
 * Halves 2e and 2e + 1 are the two sides of edge e. Tracer joins wanted faces that share an edge,
 * links the halves that part wanted from unwanted, then follows the links and cuts off a polygon
 * at each vertex it meets again. The joined faces give each polygon the part number by which
 * groupIntoRegions collects them.
 */
#include "regions/polygons/TraceRegions.h"

#include <algorithm>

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
        m_next(faces.getNumHalves(), -1),
        m_previous(faces.getNumHalves(), -1),
        m_placeOnPath(points.size(), -1) {}

  // Everything is joined and linked before the first boundary is followed, since a part's number
  // is final only after the last union. A Tracer serves one call: following uses up the links, and
  // the polygons are given away.
  std::vector<TracedPolygon> trace(std::vector<int> const& halves, bool startsWithHalf) {
    for (int const half : halves) {
      if (isWanted(half) && isWanted(half ^ 1)) {
        m_connected.makeUnion(m_faces.getFace(half), m_faces.getFace(half ^ 1));
      } else if (isWanted(half)) {
        linkToNext(half);
      } else if (isWanted(half ^ 1)) {
        linkToNext(half ^ 1);
      }
    }
    for (int const half : halves) {
      if (m_next[half] >= 0) followBoundary(half);
      if (m_next[half ^ 1] < 0) continue;
      followBoundary(half ^ 1);
      // The polygon began where the opposite half starts, which is the end of this one; its second
      // corner is the start that is asked for. The polygon cut off last is the one that begins
      // with the followed half.
      if (startsWithHalf) beginOneLater(m_polygons.back().points);
    }
    return std::move(m_polygons);
  }

 private:
  bool isWanted(int half) const { return m_isWantedFace[m_faces.getFace(half)]; }
  int getStart(int half) const { return m_edges[half / 2].getEnd((half ^ 1) % 2); }

  void linkToNext(int half) {
    // An edge with wanted faces on both sides is no boundary, so the walk crosses it and goes on
    // around the same vertex. It ends at the latest beside the unwanted face across from half.
    int next = m_faces.getNext(half);
    while (isWanted(next ^ 1)) next = m_faces.getNext(next ^ 1);
    m_next[half] = next;
    m_previous[next] = half;
  }

  // Until its start is reached again. What else meets there is followed later.
  void followBoundary(int half) {
    // On a boundary A B C D E C A, the second C is found at place 2: C D E C is taken out, the
    // halves A B and B C stay, and the path ends as A B C A.
    do {
      m_placeOnPath[getStart(half)] = static_cast<int>(m_path.size());
      m_path.push_back(half);
      int const place = m_placeOnPath[getStart(half ^ 1)];
      // Read before takeOut, which clears the links of the halves it removes.
      half = m_next[half];
      if (place >= 0) takeOut(place);
    } while (!m_path.empty());
  }

  // The path has come back to a vertex. From there on it is a polygon, and the boundary goes on without it.
  void takeOut(int place) {
    int const previous = m_previous[m_path[place]], next = m_next[m_path.back()];
    m_next[previous] = next;
    m_previous[next] = previous;

    Arr<double[2]> polygon;
    polygon.reserve(static_cast<int>(m_path.size()) - place + 1);
    for (std::size_t i = place; i < m_path.size(); ++i) {
      int const start = getStart(m_path[i]);
      polygon.append(m_points[start]);
      m_placeOnPath[start] = -1;
      m_next[m_path[i]] = -1;
    }
    polygon.append(UV(polygon.front()));
    m_polygons.push_back({std::move(polygon), m_connected.findKing(m_faces.getFace(m_path[place]))});
    m_path.resize(place);
  }

  static void beginOneLater(Arr<double[2]>& polygon) {
    // A B C A becomes B C A A, and the next line makes it B C A B.
    for (int i = 1; i < polygon.size(); ++i) std::copy_n(polygon[i], 2, polygon[i - 1]);
    std::copy_n(polygon.front(), 2, polygon.back());
  }

  Arr<double[2]> const& m_points;
  std::vector<PolygonGraphEdgeData> const& m_edges;
  PlanarFaces const& m_faces;
  std::vector<bool> const& m_isWantedFace;
  DisjointIntSets m_connected;
  std::vector<int> m_next, m_previous;  // halves along the boundaries; -1: not on one, or done
  std::vector<int> m_path,
      m_placeOnPath;  // halves since the last polygon, and by vertex the one that leaves it; -1: none
  std::vector<TracedPolygon> m_polygons;
};

}

std::vector<TracedPolygon> tracePolygons(Arr<double[2]> const& points, std::vector<PolygonGraphEdgeData> const& edges,
                                         PlanarFaces const& faces, std::vector<int> const& halves,
                                         std::vector<bool> const& isWantedFace, bool startsWithHalf) {
  return Tracer(points, edges, faces, isWantedFace).trace(halves, startsWithHalf);
}

Arr<Arr<Arr<double[2]>>> groupIntoRegions(std::vector<TracedPolygon> polygons) {
  Arr<Arr<Arr<double[2]>>> regions;
  crs::Map<int, int> regionOfPart;
  for (bool const isHole : {false, true}) {
    for (TracedPolygon& polygon : polygons) {
      if (polygon.points.empty() || isPolygonClockwise(polygon.points) != isHole) continue;
      auto const [region, isNew] = regionOfPart.emplace(polygon.part, regions.size());
      if (isNew) regions.extend();
      regions[region->second].append(std::move(polygon.points));
    }
  }
  return regions;
}
