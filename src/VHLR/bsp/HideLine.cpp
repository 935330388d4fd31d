// Which stretch of a line the outline of a face covers.
#include <algorithm>
#include <cmath>

#include "VHLR/bsp/FacesVhlr.h"
#include "VHLR/bsp/GLineVhlr.h"
#include "VHLR/bsp/OcclusionRules.h"
#include "basalt/geometry/SignOf.h"

namespace {

constexpr double MIN_STRETCH = 0.1;  // along the major axis of the line

struct Stretch {
  double m_low = UNSET_DOUBLE, m_high = -UNSET_DOUBLE;

  void add(double m) {
    m_low = std::min(m_low, m);
    m_high = std::max(m_high, m);
  }
  // Whether it is long enough to matter and reaches the line.
  bool get(GLineVhlr const& line, double range[2]) const {
    range[0] = m_low;
    range[1] = m_high;
    return m_high - m_low >= MIN_STRETCH && line.m_p0[line.m_axis] <= m_high + SHORT_LINE &&
           m_low - SHORT_LINE <= line.m_p1[line.m_axis];
  }
};

// Where the line crosses the edge from a to b, on the line's major axis. The distances are those of the ends.
double getCrossing(GLineVhlr const& line, double const* a, double const* b, double distanceA, double distanceB) {
  int const axis = line.m_axis;
  return a[axis] + (b[axis] - a[axis]) * std::abs(distanceA / (distanceA - distanceB));
}

// The corner that lies on the side, if it is the only one, else -1.
int findOnlyCorner(int const sides[3], int side) {
  int found = -1;
  for (int i = 0; i < 3; ++i) {
    if (sides[i] != side) continue;
    if (found >= 0) return -1;
    found = i;
  }
  return found;
}

// Whether the triangle lies on that side of the line, which runs next to its edge, and at most touches it. Along an inner
// edge it is then for the triangle beyond it to hide the line, unless the mesh ends there on the page. The page's tolerance
// is too wide to tell in a perspective view, so that of depths does; in a parallel one they are the same.
bool passesBeside(GLineVhlr const& line, double const distances[3], int edge, int side) {
  double const tolerance = line.m_attr->getViewportAttr().m_depthTolerance;
  double const first = side * distances[edge], second = side * distances[(edge + 1) % 3];
  return std::min(first, second) > -tolerance && std::max(first, second) > tolerance;
}

bool coverByTriangle(GBspTreeObjVhlr const& face, double const* const corners[3], GLineVhlr const& line,
                     double tolerance, double range[2], bool* onEdge, int* side) {
  double distances[3];
  int sides[3], numOnLine = 0;
  for (int i = 0; i < 3; ++i) {
    distances[i] = line.getDistance(corners[i]);
    sides[i] = signOf(distances[i], tolerance);
    numOnLine += sides[i] == 0;
  }
  int const onlyPositive = findOnlyCorner(sides, 1), onlyNegative = findOnlyCorner(sides, -1);
  if (onlyPositive < 0 && onlyNegative < 0) return false;

  Stretch stretch;
  auto const addCrossing = [&](int i) {  // of the edge that starts at corner i
    int const next = (i + 1) % 3;
    stretch.add(getCrossing(line, corners[i], corners[next], distances[i], distances[next]));
  };
  if (numOnLine == 0) {
    int const apex = onlyPositive >= 0 ? onlyPositive : onlyNegative;
    addCrossing(apex);
    addCrossing((apex + 2) % 3);
  } else if (numOnLine == 2) {
    int const third = onlyPositive >= 0 ? onlyPositive : onlyNegative;
    int const edge = (third + 1) % 3;  // opposite
    stretch.add(corners[edge][line.m_axis]);
    stretch.add(corners[(edge + 1) % 3][line.m_axis]);
    *onEdge = face.isEdgeVisible(edge);
    *side = sides[third];
    if (!*onEdge && passesBeside(line, distances, edge, *side)) return false;
  } else {
    int const onLine = findOnlyCorner(sides, 0);
    stretch.add(corners[onLine][line.m_axis]);
    addCrossing((onLine + 1) % 3);
  }
  return stretch.get(line, range);
}

bool coverByConvex(GBspTreeObjVhlr const& face, double const (*corners)[3], int numCorners, GLineVhlr const& line,
                   double tolerance, double range[2], bool* onEdge, int* side) {
  double lowest = UNSET_DOUBLE, highest = -UNSET_DOUBLE;
  for (int i = 0; i < numCorners; ++i) {
    double const distance = line.getDistance(corners[i]);
    lowest = std::min(lowest, distance);
    highest = std::max(highest, distance);
  }
  if (!(highest > -tolerance && lowest < tolerance)) return false;

  Stretch stretch;
  double distance = line.getDistance(corners[0]);
  for (int i = 0; i < numCorners; ++i) {
    int const j = i + 1 == numCorners ? 0 : i + 1;
    double const next = line.getDistance(corners[j]);
    if (std::abs(distance) < tolerance) {
      stretch.add(corners[i][line.m_axis]);
      if (std::abs(next) < tolerance) {
        *onEdge = face.isEdgeVisible(i);
        *side = std::abs(highest) > std::abs(lowest) ? (highest > 0 ? 1 : -1) : (lowest > 0 ? 1 : -1);
      }
    } else if ((distance > 0 && next < 0) || (distance < 0 && next > 0)) {
      stretch.add(getCrossing(line, corners[i], corners[j], distance, next));
    }
    distance = next;
  }
  return stretch.get(line, range);
}

}

bool GBspTreeObjVhlrBase::hideLine(GLineVhlr* line, double tolerance, double range[2], bool* onEdge, int* side) const {
  *onEdge = false;
  *side = 0;
  if (!coverLine(*line, tolerance, range, onEdge, side)) return false;
  return !*onEdge || resolveCoincidentEdge(line, *this, *side);
}

bool GConvexVhlr::coverLine(GLineVhlr const& line, double tolerance, double range[2], bool* onEdge, int* side) const {
  return coverByConvex(*this, m_points.data(), m_points.size(), line, tolerance, range, onEdge, side);
}

bool GQuadVhlr::coverLine(GLineVhlr const& line, double tolerance, double range[2], bool* onEdge, int* side) const {
  return coverByConvex(*this, reinterpret_cast<double const(*)[3]>(m_points), 4, line, tolerance, range, onEdge, side);
}

bool GTriangleVhlr::coverLine(GLineVhlr const& line, double tolerance, double range[2], bool* onEdge, int* side) const {
  double const* const corners[3] = {m_points[0], m_points[1], m_points[2]};
  return coverByTriangle(*this, corners, line, tolerance, range, onEdge, side);
}

bool GIndexTriangleVhlr::coverLine(GLineVhlr const& line, double tolerance, double range[2], bool* onEdge,
                                   int* side) const {
  double const* const corners[3] = {getPoint(0), getPoint(1), getPoint(2)};
  return coverByTriangle(*this, corners, line, tolerance, range, onEdge, side);
}
