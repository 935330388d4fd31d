#include "Triangulation/delaunay/TriangleCriteria.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Triangulation/delaunay/CornerWatch.h"
#include "Triangulation/delaunay/VoraltTriangle.h"
#include "basalt/Codes.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/UV.h"
#include "pictor/curves/FacetCntrl.h"

static char const A_SOURCE[] = "Triangulation\\VoraltTriangle";

// In degrees. Where steps are limited, triangles thinner than any that helps to keep to the steps are bad, too.
static constexpr double MIN_ANGLE_UNDER_STEPS = 1e-5;

TriangleCriteria::TriangleCriteria(MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester,
                                   CornerWatch const& watch)
    : m_switches(switches), m_tester(tester), m_watch(watch), m_minAngle(switches.minAngle) {
  if (m_minAngle == 0 && (switches.hasMaxDeltaU || switches.hasMaxDeltaV)) m_minAngle = MIN_ANGLE_UNDER_STEPS;
  double const cosine = std::cos(m_minAngle * std::numbers::pi / 180);
  m_maxSharpness = cosine * cosine;
}

bool TriangleCriteria::judgesTriangles() const { return m_minAngle > 0 || m_switches.maxArea > 0 || m_tester; }

static bool exceeds(UV const sides[3], int axis, double limit, char const* warning) {
  if (limit <= 0 || limit >= UNSET_DOUBLE) {
    A_WARN(8, "%s", warning);
    return false;
  }
  return std::any_of(sides, sides + 3, [&](UV const& side) { return std::abs(side[axis]) > limit; });
}

bool TriangleCriteria::isBad(PlanarMesh const& mesh, int e, double* sharpness) const {
  int const edges[3] = {e, mesh.next(e), mesh.prev(e)};
  UV corners[3], sides[3];
  for (int i = 0; i < 3; ++i) corners[i] = mesh.getPoint(mesh.origin(edges[i]));
  for (int i = 0; i < 3; ++i) sides[i] = corners[i] - corners[(i + 1) % 3];
  double const lengthsSqr[3] = {vecLength2dSqr(sides[0]), vecLength2dSqr(sides[1]), vecLength2dSqr(sides[2])};

  // The smallest angle lies across from the shortest side.
  int shortest = 2;
  if (lengthsSqr[0] < lengthsSqr[1] && lengthsSqr[0] < lengthsSqr[2]) {
    shortest = 0;
  } else if (lengthsSqr[1] < lengthsSqr[2]) {
    shortest = 1;
  }
  if (m_switches.minTriangleSize * m_switches.minTriangleSize > lengthsSqr[shortest]) return false;

  int const i = (shortest + 1) % 3, j = (shortest + 2) % 3;
  double const dot = vecDot2d(sides[i], sides[j]);
  bool const isBetweenSegments = mesh.isShell(edges[i]) && mesh.isShell(edges[j]);
  *sharpness = isBetweenSegments ? 0 : dot * dot / (lengthsSqr[i] * lengthsSqr[j]);

  if (m_switches.hasMaxDeltaU && exceeds(sides, 0, m_switches.maxDeltaU, "Invalid DeltaU in triangulation."))
    return true;
  if (m_switches.hasMaxDeltaV && exceeds(sides, 1, m_switches.maxDeltaV, "Invalid DeltaV in triangulation."))
    return true;
  if (*sharpness > m_maxSharpness && !m_watch.staysSharp(edges[shortest])) return true;
  double const area = 0.5 * vecCross2d(sides[0], sides[1]);
  if (m_switches.maxArea > 0 && area > m_switches.maxArea) return true;
  return m_tester && !m_tester->triangleIsAcceptable(corners);
}
