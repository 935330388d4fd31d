#include "Triangulation/delaunay/DelaunayTriangulation.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

#include "Triangulation/NonLinearTrf.h"
#include "Triangulation/delaunay/DelaunayEdgeIter.h"
#include "Triangulation/delaunay/VoraltTriangle.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"

static char const A_SOURCE[] = "Triangulation\\DelaunayTriangulation";

// How deep in a hole its point lies: outside an island there, but farther from the boundary than the perturbation
// reaches.
static constexpr double HOLE_POINT_DEPTH = 1e-6;

DebugModes::DebugMode const DebugModes::NoPerturbationForDelaunayTriangulation(
    "NoPerturbationForDelaunayTriangulation", 5,
    "Suppress the non-linear perturbation used to avoid instability in Delaunay triangulation code.");

// The end of a run on unusable input.
class TriangulationErr {};

// Frees the arrays that come out of the mesh generator.
struct DelaunayTriangulation::MeshOutput : MeshGenIO {
  MeshOutput() = default;
  MeshOutput(MeshOutput const&) = delete;
  ~MeshOutput() {
    std::free(pointCoords);
    std::free(pointAttributes);
    std::free(pointMarkers);
    std::free(triangleCorners);
    std::free(triangleNeighbours);
    std::free(segmentEnds);
    std::free(segmentMarkers);
  }
};

// Segments are marked by their index, above the marks for no segment and for the hull.
static constexpr int HULL_MARK = 1, FIRST_SEGMENT_MARK = 2;

DelaunayTriangulation::DelaunayTriangulation(Arr<double[2]>& points, Owner<DelaunayEdgeIter> const& edgeIter,
                                             Arr<double[2]> const& holePoints, bool isPlanarStraightLineGraph, bool,
                                             Envelope const* envForPerturbation)
    : Triangulation(points, envForPerturbation),
      m_pEdgeIter(&edgeIter),
      m_holePoints(holePoints),
      m_isPlanarStraightLineGraph(isPlanarStraightLineGraph) {}

void DelaunayTriangulation::setMaximumArea(double area) {
  m_maxArea = area;
  m_useMaxArea = true;
}

void DelaunayTriangulation::setMaximumDeltaU(double extent) {
  m_maxDeltaU = extent;
  m_useMaxDeltaU = true;
}

void DelaunayTriangulation::setMaximumDeltaV(double extent) {
  m_maxDeltaV = extent;
  m_useMaxDeltaV = true;
}

void DelaunayTriangulation::setMinimumAngle(double degrees) {
  m_minAngle = degrees;
  m_isQualityMesh = true;
}

Err DelaunayTriangulation::makeTriangulation(Arr<int[3]>& triangles, bool applyPerturbation, bool* duplicatePointsFound,
                                             DebugTriangulationDrawer const* drawer, Arr<int[3]>* pNeighbors,
                                             FaceFacetingTriangleTester const* tester, bool* refinementIncomplete) {
  if (duplicatePointsFound) *duplicatePointsFound = false;
  if (refinementIncomplete) *refinementIncomplete = false;
  Arr<double[2]> places;
  double corners[2][2];
  getDefaultEnvelopeCorners(corners);
  if (applyPerturbation) {
    if (findPerturbationCorners(corners)) {
      return A_FAIL(ERR_FAILURE, 8, "Failed to get a valid envelope at DelaunayTriangulation::makeTriangulation.");
    }
    places = *m_pPoints;
    applyNonLinearTrf(*m_pPoints, corners, false);
    applyNonLinearTrf(m_holePoints, corners, false);
  }
  try {
    Arr<int[2]> const segments = collectSegments();
    MeshOutput output;
    generateMesh(segments, places, output, duplicatePointsFound, drawer, pNeighbors != nullptr, tester,
                 refinementIncomplete);
    takePoints(segments, output);
    takeTriangles(output, triangles, pNeighbors);
    if (applyPerturbation) {
      applyNonLinearTrf(*m_pPoints, corners, true);
      applyNonLinearTrf(m_holePoints, corners, true);
      restorePlaces(output, places.size());
    }
    return ERR_SUCCESS;
  } catch (...) {
    return ERR_TRIANGULATION;
  }
}

// The places are those of the points before the perturbation, if there is one. The points of the output know theirs.
void DelaunayTriangulation::generateMesh(Arr<int[2]> segments, Arr<double[2]>& places, MeshOutput& output,
                                         bool* duplicatePoints, DebugTriangulationDrawer const* drawer,
                                         bool wantsNeighbours, FaceFacetingTriangleTester const* tester,
                                         bool* steinerExhausted) {
  Arr<int> markers(segments.size());
  std::iota(markers.begin(), markers.end(), FIRST_SEGMENT_MARK);
  MeshGenIO input;
  input.pointCoords = reinterpret_cast<double*>(m_pPoints->data());
  input.pointCount = m_pPoints->size();
  input.pointAttributes = reinterpret_cast<double*>(places.data());
  input.pointAttributeCount = places.empty() ? 0 : 2;
  input.segmentEnds = reinterpret_cast<int*>(segments.data());
  input.segmentMarkers = markers.data();
  input.segmentCount = segments.size();
  input.holePoints = reinterpret_cast<double*>(m_holePoints.data());
  input.holeCount = m_holePoints.size();

  MeshGenSwitches const switches = {.hasMaxArea = m_useMaxArea,
                                    .maxArea = m_maxArea,
                                    .conforming = m_isQualityMesh,
                                    .minAngle = m_minAngle,
                                    .hasMaxDeltaU = m_useMaxDeltaU,
                                    .hasMaxDeltaV = m_useMaxDeltaV,
                                    .maxDeltaU = m_maxDeltaU,
                                    .maxDeltaV = m_maxDeltaV,
                                    .maxSteinerPoints = m_maxVertexNumber,
                                    .minTriangleSize = m_minTriangleSize,
                                    .wantNeighbours = wantsNeighbours,
                                    .usePslg = m_isPlanarStraightLineGraph,
                                    .hasTester = tester != nullptr};
  if (m_useMaxDeltaU && m_maxDeltaU < DOUBLE_EPS) throw TriangulationErr();
  if (m_useMaxDeltaV && m_maxDeltaV < DOUBLE_EPS) throw TriangulationErr();
  runVoraltTriangle(&switches, &input, &output, nullptr, /*exactArithmetic=*/true, duplicatePoints, drawer, tester,
                    steinerExhausted);
}

Arr<int[2]> DelaunayTriangulation::collectSegments() const {
  if (!*m_pEdgeIter) throw TriangulationErr();
  DelaunayEdgeIter& iter = **m_pEdgeIter;
  int const count = iter.numEdges();
  Arr<int[2]> segments;
  segments.reserve(count);
  for (iter.init(); !iter.isDone(); iter.increment()) {
    if (segments.size() == count) throw TriangulationErr();
    iter.getEdge(segments.extend());
  }
  return segments;
}

void DelaunayTriangulation::takePoints(Arr<int[2]> const& segments, MeshOutput const& output) {
  Arr<double[2]> points(output.pointCount);
  std::copy_n(output.pointCoords, 2 * output.pointCount, reinterpret_cast<double*>(points.data()));
  m_vertexInfo.clear();
  m_vertexInfo.resize(output.pointCount);
  for (int i = 0; i < output.pointCount; ++i) {
    DelaunayVertexInfo& info = m_vertexInfo[i];
    info.pntIdx = i;
    int const marker = output.pointMarkers[i];
    if (marker >= HULL_MARK) info.pntKind = DelaunayVertexInfo::ORIGINAL_BOUNDARY;
    if (marker >= FIRST_SEGMENT_MARK) findPlaceOnSegment(points[i], segments[marker - FIRST_SEGMENT_MARK], info);
  }
  m_pPoints->swap(points);
}

// The points given are still there.
void DelaunayTriangulation::findPlaceOnSegment(double const* point, int const* ends, DelaunayVertexInfo& info) const {
  int const givenCount = m_pPoints->size();
  if (std::min(ends[0], ends[1]) < 0 || std::max(ends[0], ends[1]) >= givenCount) {
    A_WARN(5, "prevPntIdx and/or nextPntIdx is out of range; setting both to -1.");
    return;
  }
  double const* const a = (*m_pPoints)[ends[0]];
  double const* const b = (*m_pPoints)[ends[1]];
  double const extent[2] = {std::abs(b[0] - a[0]), std::abs(b[1] - a[1])};
  int const axis = extent[0] >= extent[1] ? 0 : 1;
  if (extent[axis] <= DOUBLE_EPS) A_WARN(5, "Degenerate boundary edge in triangulation.");
  double const t = std::abs(point[axis] - a[axis]) / extent[axis];
  bool const isAtEnd = std::abs(t) < DOUBLE_EPS || std::abs(t - 1) < DOUBLE_EPS;
  if (info.pntIdx >= givenCount || !isAtEnd) info.pntKind = DelaunayVertexInfo::ADDED_BOUNDARY;
  info.prevPntIdx = ends[0];
  info.nextPntIdx = ends[1];
  info.segParam = t;
}

void DelaunayTriangulation::takeTriangles(MeshOutput const& output, Arr<int[3]>& triangles, Arr<int[3]>* pNeighbors) {
  triangles.resize(output.triangleCount);
  m_numTriangles = 0;
  for (int i = 0; i < output.triangleCount; ++i) {
    int const* const corners = output.triangleCorners + i * output.cornersPerTriangle;
    setTriangle(triangles, corners[0] + 1, corners[1] + 1, corners[2] + 1);
  }
  if (!pNeighbors) return;
  pNeighbors->resize(output.triangleCount);
  std::copy_n(output.triangleNeighbours, 3 * output.triangleCount, reinterpret_cast<int*>(pNeighbors->data()));
}

// The perturbation bends the segments. Puts the points on them, and those given, just where they belong.
void DelaunayTriangulation::restorePlaces(MeshOutput const& output, int givenCount) {
  for (int i = 0; i < output.pointCount; ++i) {
    if (i < givenCount || output.pointMarkers[i] >= FIRST_SEGMENT_MARK) {
      std::copy_n(output.pointAttributes + 2 * i, 2, (*m_pPoints)[i]);
    }
  }
}

bool DelaunayTriangulation::isAddedBoundaryPoint(int index) const {
  return m_vertexInfo[index].pntKind == DelaunayVertexInfo::ADDED_BOUNDARY;
}

bool DelaunayTriangulation::isOriginalBoundaryPoint(int index) const {
  return m_vertexInfo[index].pntKind == DelaunayVertexInfo::ORIGINAL_BOUNDARY;
}

bool DelaunayTriangulation::isBoundaryPoint(int index) const {
  return m_vertexInfo[index].pntKind != DelaunayVertexInfo::INTERIOR;
}

Err DelaunayTriangulation::queryInterpolationData(int index, int* prev, int* next, double* param) const {
  if (prev) *prev = -1;
  if (next) *next = -1;
  if (param) *param = 0;
  if (index < 0 || index >= m_vertexInfo.size() || !prev || !next || !param) {
    A_WARN(8, "Invalid input for DelaunayTriangulation::queryInterpolationData.");
    return ERR_BAD_ARGUMENTS;
  }
  DelaunayVertexInfo const& info = m_vertexInfo[index];
  if (info.pntKind == DelaunayVertexInfo::INTERIOR) return ERR_NOT_APPLICABLE;
  *prev = info.prevPntIdx;
  *next = info.nextPntIdx;
  *param = info.segParam;
  return ERR_SUCCESS;
}

Err DelaunayTriangulation::determineHolePtsForPlanarDomain(Arr<Arr<int>> const& loops, Arr<double[2]> const& points,
                                                           bool outerLoopsClockwise, Arr<double[2]>& holePoints,
                                                           bool firstLoopIsOuter) {
  holePoints.clear();
  bool isValid = !(outerLoopsClockwise && firstLoopIsOuter);
  Arr<double[2]> polygon;
  for (int i = firstLoopIsOuter ? 1 : 0; i < loops.size() && isValid; ++i) {
    polygon.clear();
    for (int const index : loops[i]) {
      isValid = isValid && index >= 0 && index < points.size();
      if (isValid) polygon.append(points[index]);
    }
    if (!isValid) break;
    double inner[2];
    if (firstLoopIsOuter) {
      if (!findPointInPoly(polygon, inner)) holePoints.append(inner);
    } else if (isPolygonClockwise(polygon) != outerLoopsClockwise) {
      if (!findPointInAndNearPoly(polygon, HOLE_POINT_DEPTH, inner)) holePoints.append(inner);
    }
  }
  if (isValid) return ERR_SUCCESS;
  A_WARN(8, "Abused by bad arguments");
  holePoints.clear();
  return ERR_BAD_ARGUMENTS;
}

Err DelaunayTriangulation::triangulatePlanarRegion(Arr<double[2]>& points, Arr<Arr<int>> const& loops,
                                                   Arr<int[3]>& triangles, Arr<int[3]>* pNeighbors) {
  triangles.clear();
  if (pNeighbors) pNeighbors->clear();
  Arr<double[2]> holePoints;
  if (Err const err = determineHolePtsForPlanarDomain(loops, points, false, holePoints, true)) {
    return err == ERR_BAD_ARGUMENTS ? err : ERR_FAILURE;
  }
  Arr<std::pair<int, int>> const noSegments;
  Owner<DelaunayEdgeIter> const edges(new ContourAndSegmentEdgeIter(loops, noSegments));
  DelaunayTriangulation triangulation(points, edges, holePoints, true, false, nullptr);
  if (triangulation.makeTriangulation(triangles, true, nullptr, nullptr, pNeighbors, nullptr, nullptr)) {
    A_WARN(8, "Did not manage to find triangles");
    return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
