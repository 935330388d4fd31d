#include "Triangulation/trapezoids/SeidelTriangulation.h"

#include <cmath>

#include "Triangulation/trapezoids/PolygonSweep.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"
#include "pictor/curves/FacetCntrl.h"

static char const A_SOURCE[] = "Triangulation\\SeidelTriangulation";

// How far corners are moved to part sides that touch. Corners of one loop must be well apart to keep their order then.
static constexpr double GAP = 10 * DOUBLE_EPS;
static constexpr double MIN_SIDE_PER_GAP = 10;

SeidelTriangulation::SeidelTriangulation(int, Arr<int> const& loopSizes, Arr<double[2]>& points, bool rotateAndPad,
                                         Envelope const* envForPerturbation)
    : Triangulation(points, envForPerturbation), m_pLoopSizes(&loopSizes), m_rotateAndPad(rotateAndPad) {}

Err SeidelTriangulation::makeTriangulation(Arr<int[3]>& triangles, bool, bool* duplicatePointsFound,
                                           DebugTriangulationDrawer const*, Arr<int[3]>* pNeighbors,
                                           FaceFacetingTriangleTester const* tester, bool* refinementIncomplete) {
  if (refinementIncomplete) *refinementIncomplete = true;
  if (pNeighbors) {
    A_WARN(5, "Invalid input pNeighbors in SeidelTriangulation::makeTriangulation");
    return ERR_BAD_ARGUMENTS;
  }
  if (duplicatePointsFound) *duplicatePointsFound = false;
  if (tester) tester->setNotHonoured(true);

  // Where sides touch, the inside is either too narrow there, as between two holes, or the outside is.
  for (double const gap : {0.0, GAP, -GAP}) {
    if (triangulate(gap, triangles)) return ERR_SUCCESS;
  }
  triangles.clear();
  return ERR_TRIANGULATION;
}

// Moves each corner away from the inside.
static void widen(std::vector<PolygonCorner>& corners, double distance) {
  std::vector<PolygonCorner> const before = corners;
  for (PolygonCorner& corner : corners) {
    UV arrival = corner.point - before[corner.prev].point, departure = before[corner.next].point - corner.point;
    arrival.makeUnit();
    departure.makeUnit();
    UV const along = arrival + departure;
    UV outwards(along.v, -along.u);
    if (!outwards.makeUnit()) corner.point = corner.point + outwards * distance;
  }
}

bool SeidelTriangulation::triangulate(double gap, Arr<int[3]>& triangles) const {
  int const count = m_pPoints->size() - getFirstIndex();
  std::vector<PolygonCorner> corners;
  triangles.clear();
  int first = 1;
  for (int const size : *m_pLoopSizes) {
    int const end = first + size;
    if (size < 3 || end > count + 1) return false;
    if (!addLoop(first, end, MIN_SIDE_PER_GAP * std::abs(gap), corners, triangles)) return false;
    first = end;
  }
  if (corners.empty()) return false;

  if (gap != 0) widen(corners, gap);
  int const expected = first - 1 + 2 * m_pLoopSizes->size() - 4;
  triangles.reserve(expected);
  return PolygonSweep(corners).run(triangles) && triangles.size() == expected;
}

// Takes the points with the numbers from `first` up to `end`. A corner at the place of the one before it is cut off.
bool SeidelTriangulation::addLoop(int first, int end, double minDistance, std::vector<PolygonCorner>& corners,
                                  Arr<int[3]>& triangles) const {
  auto const coincide = [&](UV const& a, UV const& b) { return vecDist2d(a, b) <= minDistance; };
  auto const cutOff = [&](int number, int next) {
    int const triangle[3] = {corners.back().number, number, next};
    triangles.append(triangle);
  };
  size_t const begin = corners.size();
  for (int i = first; i < end; ++i) {
    UV const point = getPoint(i);
    if (!std::isfinite(point.u) || !std::isfinite(point.v)) return false;
    if (i > first && coincide(point, corners.back().point)) {
      cutOff(i, i + 1 < end ? i + 1 : first);
    } else {
      corners.push_back({point, i, 0, 0});
    }
  }
  while (corners.size() > begin + 1 && coincide(corners.back().point, corners[begin].point)) {
    int const number = corners.back().number;
    corners.pop_back();
    cutOff(number, first);
  }
  if (corners.size() < begin + 3) return false;
  for (size_t i = begin; i < corners.size(); ++i) {
    corners[i].prev = static_cast<int>(i > begin ? i : corners.size()) - 1;
    corners[i].next = static_cast<int>(i + 1 < corners.size() ? i + 1 : begin);
  }
  return true;
}

UV SeidelTriangulation::getPoint(int number) const {
  UV const point = (*m_pPoints)[getFirstIndex() + number - 1];
  return m_rotateAndPad ? UV(point.v, -point.u) : point;
}

Err SeidelTriangulation::queryInterpolationData(int, int*, int*, double*) const {
  A_WARN(5, "SeidelTriangulation::queryInterpolationData is not implemented");
  return ERR_FAILURE;
}

bool SeidelTriangulation::isPointInsidePolygon(UV const& point) const {
  double const(*loop)[2] = m_pPoints->data() + getFirstIndex();
  bool isInside = false;
  for (int const size : *m_pLoopSizes) {
    if (pntInsidePolygon(point, Poly2d(size, loop))) isInside = !isInside;
    loop += size;
  }
  return isInside;
}
