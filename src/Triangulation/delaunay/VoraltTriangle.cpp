#include "Triangulation/delaunay/VoraltTriangle.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <mutex>
#include <vector>

#include "Triangulation/delaunay/DelaunayConstruction.h"
#include "Triangulation/delaunay/LoosePoints.h"
#include "Triangulation/delaunay/MeshCarving.h"
#include "Triangulation/delaunay/MeshRefinement.h"
#include "Triangulation/delaunay/SegmentInsertion.h"
#include "Triangulation/delaunay/VoraltException.h"
#include "basalt/planar/PointSets.h"

namespace {

constexpr double MAX_COORDINATE = 1e10;
constexpr int HULL_MARK = 1, FIRST_SEGMENT_MARK = 2;

// The whole state of a run.
class MeshGenContext {
 public:
  void run(MeshGenSwitches const& switches, MeshGenInput const& input, MeshGenOutput& output,
           FaceFacetingTriangleTester const* tester);

 private:
  void insertSegments(Arr<int[2]> const& segments, bool refines, int* budget);
  void constrainHull();
  int getPointIndex(int vertex) const;
  void writePoints(Arr<double[2]> const& given, MeshGenOutput& output) const;
  void writeTriangles(MeshGenOutput& output) const;
  void writeNeighbours(MeshGenOutput& output);

  PlanarMesh m_mesh;
  DelaunayConstruction m_construction;
  std::vector<int> m_triangleOfHalfEdge;
};

// Contexts between two runs: their memory serves the next one.
class IdleContexts {
 public:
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

void checkPoints(Arr<double[2]> const& points) {
  if (points.size() < 3) abortVoralt();
  for (double const(&point)[2] : points) {
    // Written so that it refuses what is no number, too.
    if (!(std::abs(point[0]) <= MAX_COORDINATE && std::abs(point[1]) <= MAX_COORDINATE)) abortVoralt();
  }
}

bool hasDuplicates(Arr<double[2]> const& points) {
  crs::Set<int> duplicates;
  return !findDuplicate2DPoints(points, &duplicates) && !duplicates.empty();
}

void MeshGenContext::run(MeshGenSwitches const& switches, MeshGenInput const& input, MeshGenOutput& output,
                         FaceFacetingTriangleTester const* tester) {
  bool const refines =
      switches.hasMaxArea || switches.conforming || switches.hasMaxDeltaU || switches.hasMaxDeltaV || tester;
  checkPoints(input.points);
  Arr<double[2]> points = input.points;
  // The refinement would fill gaps with ever smaller triangles.
  bool const hasJoined = refines && joinLoosePoints(points, input.segments, SegmentInserter::TOUCHING);
  m_mesh.clear();
  m_construction.run(points, m_mesh);
  output.hasDuplicates = hasJoined ? hasDuplicates(input.points) : m_construction.hasDuplicates();

  int budget = switches.maxSteinerPoints;
  if (switches.usePslg) {
    insertSegments(input.segments, refines, &budget);
    carveMesh(m_mesh, input.holePoints);
  } else {
    constrainHull();
  }
  output.isIncomplete = refines && !refineMesh(m_mesh, switches, tester, budget);

  writePoints(input.points, output);
  writeTriangles(output);
  if (output.triangles.empty()) abortVoralt();
  output.neighbours.clear();
  if (switches.wantNeighbours) writeNeighbours(output);
}

void MeshGenContext::insertSegments(Arr<int[2]> const& segments, bool refines, int* budget) {
  SegmentInserter inserter(m_mesh);
  int const pointCount = m_construction.getPointCount();
  for (int i = 0; i < segments.size(); ++i) {
    auto const [first, second] = segments[i];
    if (first < 0 || first >= pointCount || second < 0 || second >= pointCount) continue;
    inserter.insert(m_construction.getVertexOfPoint(first), m_construction.getVertexOfPoint(second),
                    FIRST_SEGMENT_MARK + i);
  }
  if (refines) inserter.joinTouching();
  if (*budget > 0) *budget = std::max(0, *budget - inserter.getAddedVertexCount());
}

void MeshGenContext::constrainHull() {
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (m_mesh.hasFace(e) && !m_mesh.hasFace(e ^ 1)) m_mesh.constrain(e, HULL_MARK);
  }
}

int MeshGenContext::getPointIndex(int vertex) const {
  int const builtCount = m_construction.getVertexCount();
  if (vertex < builtCount) return m_construction.getPointOfVertex(vertex);
  return m_construction.getPointCount() + vertex - builtCount;
}

void MeshGenContext::writePoints(Arr<double[2]> const& given, MeshGenOutput& output) const {
  int const builtCount = m_construction.getVertexCount();
  int const count = given.size() + m_mesh.getVertexCount() - builtCount;
  output.points.resize(count);
  output.segmentOfPoint.resize(count);
  for (int i = 0; i < count; ++i) {
    int const vertex = i < given.size() ? m_construction.getVertexOfPoint(i) : builtCount + i - given.size();
    double const* const point = m_mesh.getPoint(vertex);
    std::copy(point, point + 2, output.points[i]);
    int const mark = m_mesh.getVertexMark(vertex);
    output.segmentOfPoint[i] = mark >= FIRST_SEGMENT_MARK ? mark - FIRST_SEGMENT_MARK
                               : mark == HULL_MARK        ? MeshGenOutput::ON_HULL
                                                          : MeshGenOutput::INSIDE;
  }
}

void MeshGenContext::writeTriangles(MeshGenOutput& output) const {
  output.triangles.clear();
  output.triangles.reserve(2 * m_mesh.getVertexCount());
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (!m_mesh.isTriangle(e)) continue;
    int const corners[3] = {getPointIndex(m_mesh.origin(e)), getPointIndex(m_mesh.destination(e)),
                            getPointIndex(m_mesh.apex(e))};
    output.triangles.append(corners);
  }
}

// The triangles are visited in the same order as for their corners.
void MeshGenContext::writeNeighbours(MeshGenOutput& output) {
  m_triangleOfHalfEdge.assign(m_mesh.getHalfEdgeCount(), -1);
  int count = 0;
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (!m_mesh.isTriangle(e)) continue;
    m_triangleOfHalfEdge[e] = m_triangleOfHalfEdge[m_mesh.next(e)] = m_triangleOfHalfEdge[m_mesh.prev(e)] = count++;
  }
  output.neighbours.reserve(count);
  for (int e = 0; e < m_mesh.getHalfEdgeCount(); ++e) {
    if (!m_mesh.isTriangle(e)) continue;
    int const acrossFromCorners[3] = {m_triangleOfHalfEdge[m_mesh.next(e) ^ 1],
                                      m_triangleOfHalfEdge[m_mesh.prev(e) ^ 1], m_triangleOfHalfEdge[e ^ 1]};
    output.neighbours.append(acrossFromCorners);
  }
}

}

void runVoraltTriangle(MeshGenSwitches const& switches, MeshGenInput const& input, MeshGenOutput& output,
                       FaceFacetingTriangleTester const* tester) {
  std::unique_ptr<MeshGenContext> context = getIdleContexts().take();
  context->run(switches, input, output, tester);
  getIdleContexts().giveBack(std::move(context));
}

void finishPoolsVoraltTriangle() { getIdleContexts().clear(); }
