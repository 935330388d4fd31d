/*
 * Judges a triangle of a planar mesh by its size, its sharpest corner and an optional tester. The
 * constructor turns the switches into limits once, with infinity for a limit that isn't set, so
 * that judging needs no special cases. The verdict also carries the sharpness, which is measured
 * before the limits are compared.
 */
#include "Triangulation/TriangleCriteria.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "Triangulation/VoraltTriangle.h"
#include "basalt/Codes.h"
#include "basalt/Reports.h"
#include "basalt/UV.h"
#include "pictor/curves/FacetCntrl.h"

namespace {

constexpr double NO_LIMIT = std::numeric_limits<double>::infinity();

double checkExtent(bool isGiven, double limit, char const* warning) {
  // An extent that is given but not positive, or not below UNSET_DOUBLE, draws a warning and then
  // limits nothing.
  if (!isGiven) return NO_LIMIT;
  if (limit > 0 && limit < UNSET_DOUBLE) return limit;
  dbgWarn(__LINE__, "Triangulation\\VoraltTriangle", warning, 8);
  return NO_LIMIT;
}

}

// Squared cosines grow as angles shrink, so the least angle becomes an upper limit: 30 degrees
// gives 0.75.
TriangleCriteria::TriangleCriteria(MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester)
    : m_maxExtent{checkExtent(switches.hasMaxDeltaU, switches.maxDeltaU, "Invalid DeltaU in triangulation."),
                  checkExtent(switches.hasMaxDeltaV, switches.maxDeltaV, "Invalid DeltaV in triangulation.")},
      m_maxArea(switches.maxArea > 0 ? switches.maxArea : NO_LIMIT),
      m_maxSharpness(switches.minAngle > 0 ? std::pow(std::cos(switches.minAngle * std::numbers::pi / 180), 2)
                                           : NO_LIMIT),
      m_minSizeSqr(switches.minTriangleSize * switches.minTriangleSize),
      m_tester(tester) {}

TriangleCriteria::Verdict TriangleCriteria::judge(PlanarMesh const& mesh, int e) const {
  int const sides[3] = {e, mesh.next(e), mesh.prev(e)};
  double vectors[3][2], lengthsSqr[3];
  for (int i = 0; i < 3; ++i) {
    double const* const from = mesh.getPoint(mesh.origin(sides[i]));
    double const* const to = mesh.getPoint(mesh.destination(sides[i]));
    for (int k = 0; k < 2; ++k) vectors[i][k] = to[k] - from[k];
    lengthsSqr[i] = vectors[i][0] * vectors[i][0] + vectors[i][1] * vectors[i][1];
  }
  int const shortest = static_cast<int>(std::min_element(lengthsSqr, lengthsSqr + 3) - lengthsSqr);
  // Triangles this small are never divided, whatever the other limits say, so that refinement can
  // end.
  if (lengthsSqr[shortest] < m_minSizeSqr) return {false, 0};

  // The smallest angle lies across from the shortest side.
  int const i = (shortest + 1) % 3, j = (shortest + 2) % 3;
  double sharpness = 0;
  // An angle between two constrained sides can't be opened by dividing, so it counts as 0.
  if (!mesh.isConstrained(sides[i]) || !mesh.isConstrained(sides[j])) {
    // Squaring drops the sign that comes from sides running head to tail. With sides 3, 4 and 5
    // this gives 16 * 16 / (16 * 25) = 0.64.
    double const dot = vectors[i][0] * vectors[j][0] + vectors[i][1] * vectors[j][1];
    sharpness = dot * dot / (lengthsSqr[i] * lengthsSqr[j]);
  }
  auto const isTooWide = [&](int k) {
    return std::any_of(vectors, vectors + 3, [&](double const* v) { return std::abs(v[k]) > m_maxExtent[k]; });
  };
  double const area = 0.5 * (vectors[0][0] * vectors[1][1] - vectors[0][1] * vectors[1][0]);
  if (isTooWide(0) || isTooWide(1) || sharpness > m_maxSharpness || area > m_maxArea) return {true, sharpness};
  // The tester sees just the triangles that pass the limits above.
  if (!m_tester) return {false, sharpness};

  UV corners[3];
  for (int k = 0; k < 3; ++k) corners[k] = UV(mesh.getPoint(mesh.origin(sides[k])));
  return {!m_tester->triangleIsAcceptable(corners), sharpness};
}
