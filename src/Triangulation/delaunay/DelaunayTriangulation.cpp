#include "Triangulation/delaunay/DelaunayTriangulation.h"

#include <algorithm>
#include <cmath>

#include "Triangulation/NonLinearTrf.h"
#include "Triangulation/delaunay/DelaunayEdgeIter.h"
#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"

static char const A_SOURCE[] = "Triangulation\\DelaunayTriangulation";

// How deep in a hole its point lies: outside an island there, but farther from the boundary than the perturbation
// reaches.
static constexpr double HOLE_POINT_DEPTH = 1e-6;

// Read by those who choose whether to perturb.
static DebugModes::DebugMode const s_noPerturbation(
    "NoPerturbationForDelaunayTriangulation", 5,
    "Suppress the non-linear perturbation used to avoid instability in Delaunay triangulation code.");

DelaunayTriangulation::DelaunayTriangulation(Arr<double[2]>& points, Owner<DelaunayEdgeIter> const& edgeIter,
                                             Arr<double[2]> const& holePoints, bool isPlanarStraightLineGraph, bool,
                                             Envelope const* envForPerturbation)
    : Triangulation(points, envForPerturbation), m_pEdgeIter(&edgeIter), m_holePoints(holePoints) {
  m_switches.usePslg = isPlanarStraightLineGraph;
}

void DelaunayTriangulation::setMaximumArea(double area) {
  m_switches.maxArea = area;
  m_switches.hasMaxArea = true;
}

void DelaunayTriangulation::setMaximumDeltaU(double extent) {
  m_switches.maxDeltaU = extent;
  m_switches.hasMaxDeltaU = true;
}

void DelaunayTriangulation::setMaximumDeltaV(double extent) {
  m_switches.maxDeltaV = extent;
  m_switches.hasMaxDeltaV = true;
}

void DelaunayTriangulation::setMinimumAngle(double degrees) {
  m_switches.minAngle = degrees;
  m_switches.conforming = true;
}

Err DelaunayTriangulation::makeTriangulation(Arr<int[3]>& triangles, bool applyPerturbation, bool* duplicatePointsFound,
                                             DebugTriangulationDrawer const*, Arr<int[3]>* pNeighbors,
                                             FaceFacetingTriangleTester const* tester, bool* refinementIncomplete) {
  if (duplicatePointsFound) *duplicatePointsFound = false;
  if (refinementIncomplete) *refinementIncomplete = false;

  MeshGenInput input{*m_pPoints, {}, m_holePoints};
  double corners[2][2];
  getDefaultEnvelopeCorners(corners);
  if (applyPerturbation) {
    if (findPerturbationCorners(corners)) {
      return A_FAIL(ERR_FAILURE, 8, "Failed to get a valid envelope at DelaunayTriangulation::makeTriangulation.");
    }
    applyNonLinearTrf(input.points, corners, false);
    applyNonLinearTrf(input.holePoints, corners, false);
  }
  if (collectSegments(input.segments)) return ERR_TRIANGULATION;
  if (m_switches.hasMaxDeltaU && m_switches.maxDeltaU < DOUBLE_EPS) return ERR_TRIANGULATION;
  if (m_switches.hasMaxDeltaV && m_switches.maxDeltaV < DOUBLE_EPS) return ERR_TRIANGULATION;

  MeshGenSwitches switches = m_switches;
  switches.wantNeighbours = pNeighbors != nullptr;
  MeshGenOutput output;
  try {
    runVoraltTriangle(switches, input, output, tester);
  } catch (...) {
    return ERR_TRIANGULATION;
  }
  if (applyPerturbation) applyNonLinearTrf(output.points, corners, true);
  recordVertices(input.segments, output, applyPerturbation);

  m_pPoints->swap(output.points);
  triangles.resize(output.triangles.size());
  m_numTriangles = 0;
  for (int const(&corner)[3] : output.triangles) setTriangle(triangles, corner[0] + 1, corner[1] + 1, corner[2] + 1);
  if (pNeighbors) pNeighbors->swap(output.neighbours);
  if (duplicatePointsFound) *duplicatePointsFound = output.hasDuplicates;
  if (refinementIncomplete) *refinementIncomplete = output.isIncomplete;
  return ERR_SUCCESS;
}

Err DelaunayTriangulation::collectSegments(Arr<int[2]>& segments) const {
  if (!*m_pEdgeIter) return ERR_FAILURE;
  DelaunayEdgeIter& iter = **m_pEdgeIter;
  int const count = iter.numEdges();
  segments.reserve(count);
  for (iter.init(); !iter.isDone(); iter.increment()) {
    if (segments.size() == count) return ERR_FAILURE;
    iter.getEdge(segments.extend());
  }
  return ERR_SUCCESS;
}

// Puts the given points back to their places too. The perturbation bends the segments, so that points added on them may
// have to return to the straight line.
void DelaunayTriangulation::recordVertices(Arr<int[2]> const& segments, MeshGenOutput& output, bool returnsToSegments) {
  Arr<double[2]> const& given = *m_pPoints;
  std::copy(&given.data()[0][0], &given.data()[0][0] + 2 * given.size(), &output.points.data()[0][0]);

  m_vertexInfo.clear();
  m_vertexInfo.resize(output.points.size());
  for (int i = 0; i < output.points.size(); ++i) {
    DelaunayVertexInfo& info = m_vertexInfo[i];
    info.pntIdx = i;
    int const segment = output.segmentOfPoint[i];
    if (segment == MeshGenOutput::INSIDE) continue;
    info.pntKind = DelaunayVertexInfo::ORIGINAL_BOUNDARY;
    if (segment == MeshGenOutput::ON_HULL) continue;

    info.prevPntIdx = segments[segment][0];
    info.nextPntIdx = segments[segment][1];
    double const* const a = given[info.prevPntIdx];
    double const* const b = given[info.nextPntIdx];
    double(&point)[2] = output.points[i];
    int const axis = std::abs(b[0] - a[0]) >= std::abs(b[1] - a[1]) ? 0 : 1;
    double const t = (point[axis] - a[axis]) / (b[axis] - a[axis]);
    info.segParam = t;
    bool const isAtEnd = std::abs(t) < DOUBLE_EPS || std::abs(t - 1) < DOUBLE_EPS;
    if (i >= given.size() || !isAtEnd) info.pntKind = DelaunayVertexInfo::ADDED_BOUNDARY;
    if (i >= given.size() && returnsToSegments) {
      for (int k = 0; k < 2; ++k) point[k] = (1 - t) * a[k] + t * b[k];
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
