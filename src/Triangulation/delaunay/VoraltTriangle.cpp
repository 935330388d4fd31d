/*
 * Runs one mesh generation from input points to output arrays, in a context borrowed from a shared
 * list of idle ones. The context loads and triangulates the points, then inserts the segments and
 * carves the holes or, without segments, walks round the hull; refinement follows if a switch asks
 * for it. Writing comes last: the counts size the arrays, and points are numbered before the
 * triangles and segments that refer to them. A failure throws, which leaves the counts and
 * pointers of the output as they were.
 */
#include "Triangulation/delaunay/VoraltTriangle.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <vector>

#include "Triangulation/delaunay/DelaunayConstruction.h"
#include "Triangulation/delaunay/MeshCarving.h"
#include "Triangulation/delaunay/MeshLocator.h"
#include "Triangulation/delaunay/MeshRefinement.h"
#include "Triangulation/delaunay/SegmentInsertion.h"
#include "Triangulation/delaunay/VertexInserter.h"
#include "Triangulation/delaunay/VoraltException.h"
#include "basalt/Codes.h"

namespace {

// Arrays made for the output. They go when the run fails.
class OutputArrays {
 public:
  // Keeps an array that is there.
  template <class T>
  void provide(T*& array, size_t size) {
    // An array the caller brought is filled in place, so it must have room for the counts of this
    // run. It isn't owned here and isn't freed on failure.
    if (array) return;
    // At least one element is asked for, because calloc may return null for a size of 0, which
    // would look like a failure.
    m_blocks.emplace_back(std::calloc(std::max<size_t>(size, 1), sizeof(T)), std::free);
    if (!m_blocks.back()) abortVoralt();
    array = static_cast<T*>(m_blocks.back().get());
  }
  // From here on the blocks belong to whoever holds the output, who has to release them with free.
  void handOver() {
    for (auto& block : m_blocks) block.release();
  }

 private:
  std::vector<std::unique_ptr<void, decltype(&std::free)>> m_blocks;
};

// The whole state of a run.
class MeshGenContext {
 public:
  void run(MeshGenSwitches const& switches, MeshGenIO const& in, MeshGenIO* out, bool* duplicatePoints,
           FaceFacetingTriangleTester const* tester, bool* steinerExhausted);

 private:
  int build(MeshGenSwitches const& switches, MeshGenIO const& in, MeshLocator& locator, MeshRandom& random);
  void loadInputPoints(MeshGenIO const& in);
  int insertInputSegments(MeshGenIO const& in, MeshLocator& locator);
  void encloseHull(bool makesShellEdges);

  void write(bool hasShellEdges, bool hasSegments, bool wantsNeighbours, MeshGenIO* out);
  void countItems(bool hasShellEdges, MeshGenIO* out);
  void writePoints(MeshGenIO const& out);
  void writeTriangles(MeshGenIO const& out) const;
  void writeSegments(MeshGenIO const& out) const;
  void writeNeighbours(MeshGenIO const& out);

  PlanarMesh m_mesh;
  DelaunayConstruction m_construction;
  std::vector<int> m_numberOfVertex, m_triangleOfHalfEdge;
};

// Contexts between two runs: their memory serves the next one.
class IdleContexts {
 public:
  // The lock covers the list and not the run, so that runs on several threads go on side by side,
  // each in a context of its own.
  std::unique_ptr<MeshGenContext> take() {
    std::lock_guard const lock(m_mutex);
    if (m_contexts.empty()) return std::make_unique<MeshGenContext>();
    std::unique_ptr<MeshGenContext> context = std::move(m_contexts.back());
    m_contexts.pop_back();
    return context;
  }
  void giveBack(std::unique_ptr<MeshGenContext> context) {
    std::lock_guard const lock(m_mutex);
    m_contexts.push_back(std::move(context));
  }
  void clear() {
    std::lock_guard const lock(m_mutex);
    m_contexts.clear();
  }

 private:
  std::mutex m_mutex;
  std::vector<std::unique_ptr<MeshGenContext>> m_contexts;
};

IdleContexts& getIdleContexts() {
  static IdleContexts contexts;
  return contexts;
}

// The answer also decides whether the hull gets shell edges in a run without segments, so run and
// build must ask the same question.
bool isRefinementWanted(MeshGenSwitches const& switches) {
  return switches.hasMaxArea || switches.conforming || switches.hasMaxDeltaU || switches.hasMaxDeltaV ||
         switches.hasTester;
}

void MeshGenContext::run(MeshGenSwitches const& switches, MeshGenIO const& in, MeshGenIO* out, bool* duplicatePoints,
                         FaceFacetingTriangleTester const* tester, bool* steinerExhausted) {
  bool const hasSegments = switches.usePslg != 0;
  bool const refines = isRefinementWanted(switches);
  MeshRandom random;
  MeshLocator locator(m_mesh, random);
  int const budget = build(switches, in, locator, random);
  bool const isExhausted = refines && refineMesh(m_mesh, locator, switches, tester, budget);
  if (duplicatePoints) *duplicatePoints = m_construction.hasDuplicates();
  if (steinerExhausted) *steinerExhausted = isExhausted;

  // Shell edges are there when segments were inserted or when encloseHull made them for the
  // refinement. The segment arrays are filled just for a run with segments; otherwise only their
  // count is set.
  write(hasSegments || refines, hasSegments, switches.wantNeighbours || switches.conforming, out);
  if (!hasSegments) return;
  // The output shares these arrays with the input instead of copying them, so they must be freed
  // only once.
  out->holePoints = in.holePoints;
  out->holeCount = in.holeCount;
  out->regionRecords = in.regionRecords;
  out->regionCount = in.regionCount;
}

// The mesh before its refinement. Returns how many vertices that one may add.
int MeshGenContext::build(MeshGenSwitches const& switches, MeshGenIO const& in, MeshLocator& locator,
                          MeshRandom& random) {
  loadInputPoints(in);
  m_construction.run(m_mesh, random);
  if (!switches.usePslg) {
    encloseHull(/*makesShellEdges=*/isRefinementWanted(switches));
    return switches.maxSteinerPoints;
  }
  int const addedCount = insertInputSegments(in, locator);
  carveHoles(m_mesh, locator, in.holePoints, in.holeCount);
  // Vertices added at crossings use up the same allowance: of a limit of 10, 3 crossings leave 7
  // for the refinement and 12 leave 0. A limit of 0 or less is passed on unchanged.
  return switches.maxSteinerPoints > 0 ? std::max(0, switches.maxSteinerPoints - addedCount)
                                       : switches.maxSteinerPoints;
}

void MeshGenContext::loadInputPoints(MeshGenIO const& in) {
  if (in.pointCount < 3) abortVoralt();
  m_mesh.clear(in.pointAttributeCount);
  m_mesh.reserve(in.pointCount);
  for (int i = 0; i < in.pointCount; ++i) {
    PlanarMesh::Point const point = {in.pointCoords[2 * i], in.pointCoords[2 * i + 1]};
    // Not-a-number fails these comparisons too and so ends the run, just as an infinite coordinate
    // does.
    bool const isSet = std::fabs(point[0]) < UNSET_DOUBLE && std::fabs(point[1]) < UNSET_DOUBLE;
    if (!isSet) abortVoralt();
    int const vertex = m_mesh.addVertex(point, in.pointMarkers ? in.pointMarkers[i] : 0);
    std::copy_n(in.pointAttributes + i * static_cast<size_t>(in.pointAttributeCount), in.pointAttributeCount,
                m_mesh.getAttributes(vertex));
  }
}

// Segments without two different ends are left out. Returns how many vertices were added where segments cross.
int MeshGenContext::insertInputSegments(MeshGenIO const& in, MeshLocator& locator) {
  m_mesh.findEdgesOfVertices();
  VertexInserter vertexInserter(m_mesh, locator);
  SegmentInserter inserter(m_mesh, vertexInserter);
  for (int i = 0; i < in.segmentCount; ++i) {
    int const a = in.segmentEnds[2 * i], b = in.segmentEnds[2 * i + 1];
    if (std::min(a, b) < 0 || std::max(a, b) >= in.pointCount) continue;
    // Equal points share a vertex. If points 2 and 5 coincide, segment 2-5 has the same vertex at
    // both ends and is dropped, while 5-7 starts at the shared one.
    int const from = m_construction.getTwin(a), to = m_construction.getTwin(b);
    if (from != to) inserter.insertsegment(from, to, in.segmentMarkers ? in.segmentMarkers[i] : 0);
  }
  return inserter.getAddedVertexCount();
}

// Marks the boundary, counter-clockwise.
void MeshGenContext::encloseHull(bool makesShellEdges) {
  // Looks for a half-edge with a face on its own side and none across, which lies on the hull.
  // There is none when no triangle was made, as with points on one line; that is an error only if
  // shell edges are wanted.
  int first = 0;
  while (first < m_mesh.getHalfEdgeCount() && (!m_mesh.hasFace(first) || m_mesh.hasFace(first ^ 1))) ++first;
  if (first == m_mesh.getHalfEdgeCount()) {
    if (makesShellEdges) abortVoralt();
    return;
  }
  int e = first;
  do {
    m_mesh.markVertex(m_mesh.origin(e), BOUNDARY_MARK);
    if (makesShellEdges) m_mesh.addShellEdge(e ^ 1, BOUNDARY_MARK);
    // The next edge starts at the far end of this one but may lie inside. Turning about that
    // vertex until no face lies across finds the hull again. In a single triangle no turn is
    // needed, and the walk closes after three edges.
    e = m_mesh.next(e);
    while (m_mesh.hasFace(e ^ 1)) e = m_mesh.turnRight(e);
  } while (e != first);
}

void MeshGenContext::write(bool hasShellEdges, bool hasSegments, bool wantsNeighbours, MeshGenIO* out) {
  MeshGenIO result = *out;
  countItems(hasShellEdges, &result);
  OutputArrays arrays;
  arrays.provide(result.pointCoords, 2 * static_cast<size_t>(result.pointCount));
  if (result.pointAttributeCount > 0) {
    arrays.provide(result.pointAttributes, result.pointCount * static_cast<size_t>(result.pointAttributeCount));
  }
  arrays.provide(result.pointMarkers, result.pointCount);
  writePoints(result);
  arrays.provide(result.triangleCorners, 3 * static_cast<size_t>(result.triangleCount));
  writeTriangles(result);
  if (hasSegments) {
    arrays.provide(result.segmentEnds, 2 * static_cast<size_t>(result.segmentCount));
    arrays.provide(result.segmentMarkers, result.segmentCount);
    writeSegments(result);
  }
  if (wantsNeighbours) {
    arrays.provide(result.triangleNeighbours, 3 * static_cast<size_t>(result.triangleCount));
    writeNeighbours(result);
  }
  // Keep steps that can fail out of the gap before the assignment: the blocks have no owner until
  // it passes their pointers on.
  arrays.handOver();
  *out = result;
}

void MeshGenContext::countItems(bool hasShellEdges, MeshGenIO* out) {
  out->pointCount = out->triangleCount = 0;
  for (int v = 0; v < m_mesh.getVertexCount(); ++v) out->pointCount += m_mesh.isVertexUsed(v);
  int hullSize = 0, shellEdgeCount = 0;
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (!m_mesh.isUsed(e)) continue;
    hullSize += !m_mesh.hasFace(e);
    out->triangleCount += m_mesh.isTriangle(e);
  }
  for (int i = 0; i < m_mesh.getShellEdgeCount(); ++i) shellEdgeCount += m_mesh.getHalfEdgeOf(i) != PlanarMesh::NONE;
  out->pointAttributeCount = m_mesh.getAttributeCount();
  out->cornersPerTriangle = 3;
  out->triangleAttributeCount = 0;
  // An edge has two half-edges: 3 per triangle have a face, and hullSize of them have none. A
  // square cut in two gives (3 * 2 + 4) / 2 = 5.
  out->edgeCount = (3 * out->triangleCount + hullSize) / 2;
  out->segmentCount = hasShellEdges ? shellEdgeCount : hullSize;
}

void MeshGenContext::writePoints(MeshGenIO const& out) {
  // Closes the gaps that unused vertices leave: if vertex 1 of 0 to 3 is unused, 0, 2 and 3 become
  // 0, 1 and 2. The entry of an unused vertex isn't set and may be from an earlier run.
  m_numberOfVertex.resize(m_mesh.getVertexCount());
  int count = 0;
  for (int v = 0; v < m_mesh.getVertexCount(); ++v) {
    if (!m_mesh.isVertexUsed(v)) continue;
    std::copy_n(m_mesh.getPoint(v), 2, out.pointCoords + 2 * count);
    std::copy_n(m_mesh.getAttributes(v), out.pointAttributeCount,
                out.pointAttributes + out.pointAttributeCount * count);
    out.pointMarkers[count] = m_mesh.getMark(v);
    m_numberOfVertex[v] = count++;
  }
}

void MeshGenContext::writeTriangles(MeshGenIO const& out) const {
  int* corner = out.triangleCorners;
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (!m_mesh.isTriangle(e)) continue;
    for (int const v : {m_mesh.origin(e), m_mesh.destination(e), m_mesh.apex(e)}) *corner++ = m_numberOfVertex[v];
  }
}

void MeshGenContext::writeSegments(MeshGenIO const& out) const {
  int *end = out.segmentEnds, *marker = out.segmentMarkers;
  for (int i = 0; i < m_mesh.getShellEdgeCount(); ++i) {
    int const e = m_mesh.getHalfEdgeOf(i);
    if (e == PlanarMesh::NONE) continue;
    *end++ = m_numberOfVertex[m_mesh.origin(e)];
    *end++ = m_numberOfVertex[m_mesh.destination(e)];
    *marker++ = m_mesh.getMarkOf(e);
  }
}

// The triangles are visited in the same order as for their corners.
void MeshGenContext::writeNeighbours(MeshGenIO const& out) {
  // What stays at -1 has no triangle, and so a side on the boundary gets -1 as its neighbour.
  m_triangleOfHalfEdge.assign(m_mesh.getHalfEdgeCount(), -1);
  int count = 0;
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (!m_mesh.isTriangle(e)) continue;
    m_triangleOfHalfEdge[e] = m_triangleOfHalfEdge[m_mesh.next(e)] = m_triangleOfHalfEdge[m_mesh.prev(e)] = count++;
  }
  int* neighbour = out.triangleNeighbours;
  // This takes a second pass, because a triangle may border on one that is numbered later.
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (!m_mesh.isTriangle(e)) continue;
    // Neighbour k lies across from corner k. As the corners are origin, destination and apex of e,
    // the sides across from them are next(e), prev(e) and e itself.
    for (int const side : {m_mesh.next(e), m_mesh.prev(e), e}) *neighbour++ = m_triangleOfHalfEdge[side ^ 1];
  }
}

}

void runVoraltTriangle(MeshGenSwitches const* switches, MeshGenIO const* in, MeshGenIO* out, MeshGenIO* voronoiOut,
                       bool, bool* duplicatePoints, DebugTriangulationDrawer const*,
                       FaceFacetingTriangleTester const* tester, bool* steinerExhausted) {
  if (duplicatePoints) *duplicatePoints = false;
  if (steinerExhausted) *steinerExhausted = false;
  // If the run throws, this pointer destroys the context, so that no later run gets a half-built
  // mesh.
  std::unique_ptr<MeshGenContext> context = getIdleContexts().take();
  context->run(*switches, *in, out, duplicatePoints, tester, steinerExhausted);
  getIdleContexts().giveBack(std::move(context));
  if (voronoiOut) {
    // In a Voronoi diagram a triangle becomes a point and an edge is matched by one edge, so the
    // sizes are known without building it.
    voronoiOut->pointCount = out->triangleCount;
    voronoiOut->pointAttributeCount = out->pointAttributeCount;
    voronoiOut->edgeCount = out->edgeCount;
  }
}

void finishPoolsVoraltTriangle() { getIdleContexts().clear(); }
