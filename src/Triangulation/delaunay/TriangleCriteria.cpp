#include "Triangulation/delaunay/TriangleCriteria.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "Triangulation/delaunay/VoraltTriangle.h"
#include "basalt/Codes.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/UV.h"
#include "pictor/curves/FacetCntrl.h"

namespace {

constexpr double NO_LIMIT = std::numeric_limits<double>::infinity();

double checkExtent(bool isGiven, double limit, char const* warning) {
  if (!isGiven) return NO_LIMIT;
  if (limit > 0 && limit < UNSET_DOUBLE) return limit;
  dbgWarn(__LINE__, "Triangulation\\VoraltTriangle", warning, 8);
  return NO_LIMIT;
}

}

TriangleShape::TriangleShape(PlanarMesh const& mesh, int e) {
  int const sides[3] = {e, mesh.next(e), mesh.prev(e)};
  for (int i = 0; i < 3; ++i) corners[i] = UV(mesh.getPoint(mesh.origin(sides[i])));
  UV vectors[3];
  double lengthsSqr[3];
  extent[0] = extent[1] = 0;
  for (int i = 0; i < 3; ++i) {
    vectors[i] = corners[(i + 1) % 3] - corners[i];
    lengthsSqr[i] = vecDot2d(vectors[i], vectors[i]);
    for (int k = 0; k < 2; ++k) extent[k] = std::max(extent[k], std::abs(vectors[i][k]));
  }
  area = 0.5 * vecCross2d(vectors[0], vectors[1]);

  // The smallest angle lies across from the shortest side.
  int const shortest = static_cast<int>(std::min_element(lengthsSqr, lengthsSqr + 3) - lengthsSqr);
  int const i = (shortest + 1) % 3, j = (shortest + 2) % 3;
  shortestSide = sides[shortest];
  shortestLengthSqr = lengthsSqr[shortest];
  double const dot = vecDot2d(vectors[i], vectors[j]);
  bool const isBetweenSegments = mesh.isConstrained(sides[i]) && mesh.isConstrained(sides[j]);
  sharpness = isBetweenSegments ? 0 : dot * dot / (lengthsSqr[i] * lengthsSqr[j]);
}

TriangleCriteria::TriangleCriteria(MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester)
    : m_maxExtent{checkExtent(switches.hasMaxDeltaU, switches.maxDeltaU, "Invalid DeltaU in triangulation."),
                  checkExtent(switches.hasMaxDeltaV, switches.maxDeltaV, "Invalid DeltaV in triangulation.")},
      m_maxArea(switches.maxArea > 0 ? switches.maxArea : NO_LIMIT),
      m_maxSharpness(switches.minAngle > 0 ? std::pow(std::cos(switches.minAngle * std::numbers::pi / 180), 2)
                                           : NO_LIMIT),
      m_minSizeSqr(switches.minTriangleSize * switches.minTriangleSize),
      m_tester(tester) {}

bool TriangleCriteria::isRefused(TriangleShape const& shape) const {
  return m_tester && !m_tester->triangleIsAcceptable(shape.corners);
}
