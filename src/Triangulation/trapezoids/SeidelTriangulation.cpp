#include "Triangulation/trapezoids/SeidelTriangulation.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>
#include <utility>

#include "Triangulation/NonLinearTrf.h"
#include "Triangulation/trapezoids/PartedPolygon.h"
#include "Triangulation/trapezoids/TriangulationFailed.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"
#include "pictor/curves/FacetCntrl.h"

static char const A_SOURCE[] = "Triangulation\\SeidelTriangulation";

// How far corners are moved to part sides that touch. Corners of one loop must be well apart to keep their order then.
static constexpr double GAP = 10 * DOUBLE_EPS;
static constexpr double MIN_SIDE_PER_GAP = 10;

// How far corners may pass the opposite side of their triangle. The perturbation moves them as far.
static constexpr double MAX_OVERLAP = 100 * DOUBLE_EPS;

SeidelTriangulation::SeidelTriangulation(int numLoops, Arr<int> const& loopSizes, Arr<double[2]>& points,
                                         bool rotateAndPad, Envelope const* envForPerturbation)
    : Triangulation(points, envForPerturbation),
      m_numLoops(numLoops),
      m_pLoopSizes(&loopSizes),
      m_rotateAndPad(rotateAndPad) {}

static void turnAndPad(Arr<double[2]>& points) {
  for (double(&p)[2] : points) p[0] = std::exchange(p[1], -p[0]);
  points.insert(0, UV());
}

Err SeidelTriangulation::makeTriangulation(Arr<int[3]>& triangles, bool applyPerturbation, bool* duplicatePointsFound,
                                           DebugTriangulationDrawer const*, Arr<int[3]>* pNeighbors,
                                           FaceFacetingTriangleTester const* tester, bool* refinementIncomplete) {
  if (refinementIncomplete) *refinementIncomplete = true;
  if (pNeighbors) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input pNeighbors in SeidelTriangulation::makeTriangulation");
  }
  if (duplicatePointsFound) *duplicatePointsFound = false;
  if (tester) tester->setNotHonoured(true);

  Arr<double[2]> given = *m_pPoints;
  double corners[2][2];
  getDefaultEnvelopeCorners(corners);
  if (applyPerturbation) {
    if (findPerturbationCorners(corners)) {
      return A_FAIL(ERR_FAILURE, 8, "Failed to get a valid envelope at SeidelTriangulation::makeTriangulation.");
    }
    applyNonLinearTrf(*m_pPoints, corners, false);
  }
  if (m_rotateAndPad) turnAndPad(*m_pPoints);
  bool const isDone = triangulateWithRetry(triangles);
  m_pPoints->swap(given);
  if (isDone || triangulateParted(*m_pPoints, triangles)) return ERR_SUCCESS;
  triangles.clear();
  return ERR_TRIANGULATION;
}

// The second attempt starts the first loop one point later, but numbers the points as they were given.
bool SeidelTriangulation::triangulateWithRetry(Arr<int[3]>& triangles) {
  if (attemptTriangulation(triangles)) return true;
  moveStartOfFirstLoop();
  if (!attemptTriangulation(triangles)) return false;
  int const size = m_pLoopSizes->front();
  for (int(&row)[3] : triangles) {
    for (int& corner : row) corner = corner <= size ? corner % size + 1 : corner;
  }
  return true;
}

bool SeidelTriangulation::attemptTriangulation(Arr<int[3]>& triangles) {
  try {
    makeSeidelTriangulationWithExceptions(triangles);
    return true;
  } catch (TriangulationFailed const&) {
    return false;
  }
}

void SeidelTriangulation::moveStartOfFirstLoop() {
  if (m_pLoopSizes->empty() || m_pLoopSizes->front() >= m_pPoints->size()) return;
  double(*const first)[2] = m_pPoints->data() + 1;
  for (int i = 0; i + 1 < m_pLoopSizes->front(); ++i) std::swap(first[i], first[i + 1]);
}

void SeidelTriangulation::makeSeidelTriangulationWithExceptions(Arr<int[3]>& triangles) {
  triangles.clear();
  triangles.resize(std::max(0, 2 * m_pLoopSizes->size() - 5 + m_pPoints->size()));
  m_segCapacity = 3 * triangles.size() + 1;
  m_numSegments = initSegTable();
  if (hasLoopOfWrongSense()) throw TriangulationFailed();
  m_nodeCapacity = 8 * m_numSegments;
  m_trapCapacity = 4 * m_numSegments;
  if (m_isShuffled) {
    m_nodeCapacity *= 2;
    m_trapCapacity *= 2;
  }
  initNodeTable(chooseSegment());
  constructTrapezoids();
  int const numPolygons = monotonateTrapezoids();
  triangles.resize(triangulateMonotonePolygons(numPolygons, triangles));
  if (m_numNodes >= m_nodeCapacity || m_numTraps >= m_trapCapacity) throw TriangulationFailed();
  if (hasOverlaps(triangles)) throw TriangulationFailed();
}

// For large polygons whose sides need too much room in their own order, and for those whose corners the tolerance takes
// for one. Where sides touch, the inside is either too narrow there, as between two holes, or the outside is.
bool SeidelTriangulation::triangulateParted(Arr<double[2]> points, Arr<int[3]>& triangles) {
  if (m_rotateAndPad) turnAndPad(points);
  for (double const gap : {0.0, GAP, -GAP}) {
    PartedPolygon polygon;
    if (!polygon.init(*m_pLoopSizes, points, std::max(DOUBLE_EPS, MIN_SIDE_PER_GAP * std::abs(gap)), gap)) return false;
    SeidelTriangulation triangulation(polygon.loopSizes.size(), polygon.loopSizes, polygon.points, false, nullptr);
    triangulation.m_isShuffled = true;
    if (!triangulation.attemptTriangulation(triangles)) continue;
    for (int(&row)[3] : triangles) {
      for (int& corner : row) corner = polygon.numbers[corner];
    }
    triangles.appendAll(polygon.cutOff);
    m_nodes.swap(triangulation.m_nodes);
    m_segments.swap(triangulation.m_segments);
    std::swap(m_traps, triangulation.m_traps);
    return true;
  }
  return false;
}

int SeidelTriangulation::initSegTable() {
  m_segments.clear();
  m_segments.resize(std::min(m_segCapacity, m_pPoints->size()));
  int first = 1;
  for (int i = 0; i < m_numLoops; ++i) {
    int const last = first + (*m_pLoopSizes)[i] - 1;
    if (last >= m_segments.size()) throw TriangulationFailed();
    for (int s = first; s <= last; ++s) {
      SeidelSegment& segment = m_segments[s];
      segment.nextSeg = s < last ? s + 1 : first;
      segment.prevSeg = s > first ? s - 1 : last;
      segment.start = (*m_pPoints)[s];
      segment.end = (*m_pPoints)[segment.nextSeg];
    }
    first = last + 1;
  }
  m_numSegments = first - 1;
  generateRandomOrdering();
  return m_numSegments;
}

// The order in which the segments are numbered, or else one that is just as well the same on each run.
void SeidelTriangulation::generateRandomOrdering() {
  m_nextInOrder = 1;
  m_insertionOrder.resize(m_numSegments + 1);
  std::iota(m_insertionOrder.begin(), m_insertionOrder.end(), 0);
  if (!m_isShuffled) return;
  std::minstd_rand random;
  for (int i = m_numSegments; i > 1; --i) std::swap(m_insertionOrder[i], m_insertionOrder[1 + random() % i]);
}

int SeidelTriangulation::chooseSegment() {
  if (m_nextInOrder >= std::min(m_segCapacity, m_insertionOrder.size())) throw TriangulationFailed();
  return m_insertionOrder[m_nextInOrder++];
}

// The triangles would cover a hole that runs counter-clockwise twice, and lie outside a first loop that runs clockwise.
bool SeidelTriangulation::hasLoopOfWrongSense() const {
  int first = 1;
  for (int i = 0; i < m_numLoops; first += (*m_pLoopSizes)[i++]) {
    bool isFlat = false;
    bool const isClockwise = isPolygonClockwise({(*m_pLoopSizes)[i], m_pPoints->data() + first}, &isFlat);
    if (!isFlat && isClockwise != (i > 0)) return true;
  }
  return false;
}

// Sides that cross leave triangles turned over.
bool SeidelTriangulation::hasOverlaps(Arr<int[3]> const& triangles) const {
  for (int const(&row)[3] : triangles) {
    UV const &a = m_segments[row[0]].start, &b = m_segments[row[1]].start, &c = m_segments[row[2]].start;
    double const area = vecCross2d(b - a, c - a);
    if (area >= 0) continue;
    double const longestSide = std::sqrt(std::max({vecDist2dSqr(a, b), vecDist2dSqr(b, c), vecDist2dSqr(c, a)}));
    if (!(area >= -MAX_OVERLAP * longestSide)) return true;
  }
  return false;
}

Err SeidelTriangulation::queryInterpolationData(int, int*, int*, double*) const {
  return A_FAIL(ERR_FAILURE, 5, "SeidelTriangulation::queryInterpolationData is not implemented");
}
