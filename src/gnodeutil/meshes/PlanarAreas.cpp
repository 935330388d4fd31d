// Flat areas of a mesh. Every triangle starts as a face with one loop of three directed edges. Twin edges of neighbours
// become one, then faces are merged across the edges that allow it, and their loops are spliced.
//
// The orders in which this happens decide where loops start and which face an area is named after.
#include <stdexcept>

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "gnodeutil/meshes/GPolyMeshUtil.h"
#include "pictor/nodes/brep/FacetedTopology.h"

namespace {

// How far an area may bend across an edge that is hidden on both sides: a little less than 15 degrees.
constexpr double HIDDEN_BEND = 0.2617993877991492;

struct BrokenMesh : std::logic_error {
  using std::logic_error::logic_error;
};

// Side 0 is the face whose loop runs along the edge from the first to the second vertex, side 1 the other one, or -1.
struct WingedEdge {
  int vertex[2];
  int face[2], prev[2], next[2];
  bool isMergeable;
};

class PlanarAreaFinder {
 public:
  explicit PlanarAreaFinder(FacetedTopology const& topology);
  void fuseTwins();
  void mergeFaces();
  void write(Arr<Arr<Arr<double[3]>>>& areas, Arr<double[3]>& normals) const;

 private:
  // Between two stretches that two loops share: the last edge of one and the first edge of the next.
  struct Gap {
    int end, start;
  };

  int getSide(int edge, int face) const {
    WingedEdge const& record = m_edges[edge];
    if (record.face[0] == face) return 0;
    if (record.face[1] == face) return 1;
    throw BrokenMesh("FACE_INDEX_ON_EDGE error");
  }
  int getNext(int edge, int face) const { return m_edges[edge].next[getSide(edge, face)]; }
  int getPrev(int edge, int face) const { return m_edges[edge].prev[getSide(edge, face)]; }
  static void relink(int (&links)[2], int from, int to, char const* error) {
    if (links[0] != from && links[1] != from) throw BrokenMesh(error);
    links[links[0] == from ? 0 : 1] = to;
  }
  void relinkNext(int edge, int from, int to) { relink(m_edges[edge].next, from, to, "NEXT_INDEX_ON_EDGE error"); }
  void relinkPrev(int edge, int from, int to) { relink(m_edges[edge].prev, from, to, "PREV_INDEX_ON_EDGE error"); }
  void kill(int edge) {
    WingedEdge& record = m_edges[edge];
    for (int side : {0, 1}) record.face[side] = record.prev[side] = record.next[side] = -1;
  }

  // Visits the edges from the first to the last one, which may be the same. What comes next is read before the visit.
  template <class Visit>
  void walk(int first, int last, int face, Visit visit) const {
    int steps = 0;
    for (int edge = first, next;; edge = next) {
      next = getNext(edge, face);
      visit(edge);
      if (edge == last) return;
      // Where an area closes on itself the long way round, as on a torus, its loops lead into each other.
      if (++steps > m_edges.size()) throw BrokenMesh("NEXT_INDEX_ON_EDGE error");
    }
  }
  template <class Visit>
  void walkLoop(int start, int face, Visit visit) const {
    walk(start, getPrev(start, face), face, visit);
  }

  void fuseWithTwin(int edge, int face, int a, int b);
  int findReversedEdge(int face, int start, int end) const;
  bool mayMerge(WingedEdge const& edge, WingedEdge const& twin, int face, int twinFace) const;

  void merge(int edge, int face, int absorbed);
  int findLoop(int edge, int face) const;
  Arr<Gap> findGaps(int edge, int face, int other) const;
  int closeGap(Gap const& gap, int face, int absorbed);
  void takeOverLoops(int face, int absorbed);

  FacetedTopology const& m_topology;
  Arr<int[3]> const& m_triangles;
  bool const m_hasEdgeFlags;
  Arr<double[3]> m_normals;
  Arr<Arr<int>> m_fans;  // for each vertex its triangles
  Arr<WingedEdge> m_edges;
  Arr<Arr<int>> m_loops;  // for each face an edge of each loop; none when it was absorbed
};

PlanarAreaFinder::PlanarAreaFinder(FacetedTopology const& topology)
    : m_topology(topology), m_triangles(topology.getFacets()), m_hasEdgeFlags(topology.hasEdgeFlags()) {
  int const count = m_triangles.size();
  m_normals.resize(count);
  m_fans.resize(topology.numPoints());
  m_edges.reserve(3 * count);
  m_loops.resize(count);
  for (int t = 0; t < count; ++t) {
    auto const& corners = m_triangles[t];
    (void)topology.getTriangleNormal(corners[0], corners[1], corners[2], m_normals[t]);  // a flat one has none
    for (int k = 0; k < 3; ++k) {
      m_fans[corners[k]].append(t);
      bool const isHidden = m_hasEdgeFlags && !(topology.getEdgeFlags(t) >> k & 1);
      m_edges.append({{corners[k], corners[(k + 1) % 3]},
                      {t, -1},
                      {3 * t + (k + 2) % 3, -1},
                      {3 * t + (k + 1) % 3, -1},
                      isHidden});
    }
    m_loops[t].append(3 * t);
  }
}

// --- Twins

void PlanarAreaFinder::fuseTwins() {
  for (int t = 0; t < m_triangles.size(); ++t) {
    int edge = m_loops[t][0];
    for (int k = 0; k < 3; ++k) {
      if (m_edges[edge].face[1] < 0) fuseWithTwin(edge, t, m_triangles[t][k], m_triangles[t][(k + 1) % 3]);
      edge = getNext(edge, t);
    }
  }
}

void PlanarAreaFinder::fuseWithTwin(int edge, int face, int a, int b) {
  WingedEdge& record = m_edges[edge];
  for (int const other : m_fans[a]) {
    if (other == face || std::find(m_triangles[other], m_triangles[other] + 3, b) == m_triangles[other] + 3) continue;
    int const twin = findReversedEdge(other, record.vertex[1], record.vertex[0]);
    if (twin < 0 || m_edges[twin].face[1] >= 0) continue;
    int const prev = m_edges[twin].prev[0], next = m_edges[twin].next[0];
    record.face[1] = other;
    record.prev[1] = prev;
    record.next[1] = next;
    record.isMergeable = mayMerge(record, m_edges[twin], face, other);
    m_edges[prev].next[getSide(prev, other)] = edge;
    m_edges[next].prev[getSide(next, other)] = edge;
    if (m_loops[other][0] == twin) m_loops[other][0] = edge;
    kill(twin);
    return;
  }
}

int PlanarAreaFinder::findReversedEdge(int face, int start, int end) const {
  int edge = m_loops[face][0];
  for (int k = 0; k < 3; ++k, edge = getNext(edge, face))
    if (m_edges[edge].vertex[0] == start && m_edges[edge].vertex[1] == end) return edge;
  return -1;
}

bool PlanarAreaFinder::mayMerge(WingedEdge const& edge, WingedEdge const& twin, int face, int twinFace) const {
  double const *a = m_normals[face], *b = m_normals[twinFace];
  if (!m_hasEdgeFlags) return vecsAreParallel(a, b) > 0;
  if (edge.isMergeable && twin.isMergeable) return vecAngle(a, b) < HIDDEN_BEND;
  return vecsAreParallelExact(a, b) > 0;
}

// --- Merging

void PlanarAreaFinder::mergeFaces() {
  for (int edge = 0; edge < m_edges.size(); ++edge) {
    WingedEdge const& record = m_edges[edge];
    if (record.face[1] >= 0 && record.isMergeable) merge(edge, record.face[0], record.face[1]);
  }
}

void PlanarAreaFinder::merge(int edge, int face, int absorbed) {
  if (face == absorbed) throw BrokenMesh("FACE_INDEX_ON_EDGE error");  // the area closes on itself, see walk
  int const loop = findLoop(edge, face), absorbedLoop = findLoop(edge, absorbed);
  Arr<Gap> const gaps = findGaps(edge, face, absorbed);
  if (gaps.empty()) {
    walkLoop(edge, face, [&](int shared) { kill(shared); });
    m_loops[face].remove(loop);
  } else {
    for (int i = 0; i < gaps.size(); ++i) {
      int const start = closeGap(gaps[i], face, absorbed);
      if (i == 0) {
        m_loops[face][loop] = start;
      } else if (start != gaps[i].start) {
        m_loops[face].append(start);
      }
    }
    for (int i = 0; i < gaps.size(); ++i)
      walk(gaps[i > 0 ? i - 1 : gaps.size() - 1].start, gaps[i].end, face, [&](int shared) { kill(shared); });
  }
  m_loops[absorbed].remove(absorbedLoop);
  takeOverLoops(face, absorbed);
}

int PlanarAreaFinder::findLoop(int edge, int face) const {
  Arr<int> const& starts = m_loops[face];
  for (int i = 0; i < starts.size(); ++i) {
    bool isFound = false;
    walkLoop(starts[i], face, [&](int other) { isFound |= other == edge; });
    if (isFound) return i;
  }
  throw BrokenMesh("FACE_INDEX_ON_EDGE error");
}

// Along the face's loop from a shared edge. A stretch also ends where the other face doesn't go on through it.
Arr<PlanarAreaFinder::Gap> PlanarAreaFinder::findGaps(int edge, int face, int other) const {
  Arr<Gap> gaps;
  bool wasShared = true;
  int prev = -1;
  auto const visit = [&](int current) {
    bool const isShared = m_edges[current].face[1 - getSide(current, face)] == other;
    if (isShared && !wasShared) {
      gaps.back().start = current;
    } else if (!isShared && wasShared) {
      gaps.append({prev, -1});
    } else if (isShared && prev >= 0 && (getPrev(prev, other) != current || getNext(current, other) != prev)) {
      gaps.append({prev, current});
    }
    wasShared = isShared;
    prev = current;
  };
  walkLoop(edge, face, visit);
  visit(edge);
  return gaps;
}

// Makes one loop of what the two faces have between the stretches, and gives an edge of it.
int PlanarAreaFinder::closeGap(Gap const& gap, int face, int absorbed) {
  auto const [end, start] = gap;
  for (int edge = getNext(start, absorbed), next; edge != end; edge = next) {
    int const side = getSide(edge, absorbed);
    next = m_edges[edge].next[side];
    m_edges[edge].face[side] = face;
  }
  int const afterEnd = getNext(end, face), beforeStart = getPrev(start, face);
  int const beforeEnd = getPrev(end, absorbed), afterStart = getNext(start, absorbed);
  if (afterEnd == start || beforeStart == end) {  // the stretches touch in the face
    relinkNext(beforeEnd, end, afterStart);
    relinkPrev(afterStart, start, beforeEnd);
    return beforeEnd;
  }
  if (afterStart == end || beforeEnd == start) {  // they touch in the absorbed one
    relinkNext(beforeStart, start, afterEnd);
    relinkPrev(afterEnd, end, beforeStart);
    return beforeStart;
  }
  relinkPrev(afterEnd, end, beforeEnd);
  relinkNext(beforeEnd, end, afterEnd);
  relinkPrev(afterStart, start, beforeStart);
  relinkNext(beforeStart, start, afterStart);
  return afterEnd;
}

void PlanarAreaFinder::takeOverLoops(int face, int absorbed) {
  for (int const start : m_loops[absorbed]) {
    walkLoop(start, absorbed, [&](int edge) { m_edges[edge].face[getSide(edge, absorbed)] = face; });
    m_loops[face].append(start);
  }
  m_loops[absorbed].clear();
}

// --- Output

void PlanarAreaFinder::write(Arr<Arr<Arr<double[3]>>>& areas, Arr<double[3]>& normals) const {
  for (int face = 0; face < m_loops.size(); ++face) {
    if (m_loops[face].empty()) continue;
    Arr<Arr<double[3]>> loops;
    int smallest = 0;
    double smallestSize = 0;
    for (int const start : m_loops[face]) {
      Arr<double[3]>& loop = loops.extend();
      Outline box;
      walkLoop(start, face, [&](int edge) {
        double const* end = m_topology.getPoints()[m_edges[edge].vertex[1 - getSide(edge, face)]];
        loop.append(end);
        box.addPoint(end);
      });
      double const size = vecDist(box.m_min, box.m_max);
      if (loops.size() > 1 && !(size < smallestSize)) continue;
      smallest = loops.size() - 1;
      smallestSize = size;
    }
    if (smallest > 0) loops[0].swap(loops[smallest]);
    areas.append(std::move(loops));
    normals.append(m_normals[face]);
  }
}

}

bool GPolyMeshUtil::getPlanarAreas(FacetedTopology const& topology, Arr<Arr<Arr<double[3]>>>& areas,
                                   Arr<double[3]>& normals) {
  try {
    PlanarAreaFinder finder(topology);
    finder.fuseTwins();
    finder.mergeFaces();
    finder.write(areas, normals);
    return true;
  } catch (BrokenMesh const&) {
    return false;
  }
}
