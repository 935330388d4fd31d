// The section of a cone by a plane, where it consists of lines or is closed.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

class ConeSection {
 public:
  ConeSection(ConeSurf const& cone, Plane const& plane)
      : m_cone(cone),
        m_apex(cone.getCenter()),
        m_axis(cone.getAxis()),
        m_normal(plane.getNorm()),
        m_halfAngle(std::abs(cone.getHalfAngle())),
        m_steepness(std::abs(vecDot(m_normal, m_axis))),
        m_surplus(HALF_PI - std::acos(std::min(m_steepness, 1.0)) - m_halfAngle),
        m_distance(vecDot(plane.getOrigin() - m_apex, m_normal)) {}

  Err find(OwnerArr<GCurve>* curves) const {
    double const tol = TessEpsCntrl().getVertexEps();
    if (std::abs(m_distance) < tol) return m_surplus > DOUBLE_EPS ? ERR_SINGULAR : appendRulings(curves);
    if (m_steepness <= DOUBLE_EPS) return ERR_UNSUPPORTED;
    bool isUsed = true;
    if (m_surplus >= -DOUBLE_EPS)
      if (Err const err = checkNappe(tol, &isUsed)) return err;
    if (!isUsed) return ERR_SUCCESS;
    if (m_surplus <= DOUBLE_EPS) return ERR_UNSUPPORTED;
    return vecsAreParallel(m_axis, m_normal) ? appendCircle(curves) : appendEllipse(curves);
  }

 private:
  // Where the plane meets the axis, as a height over the apex.
  double getHeight() const { return m_distance / vecDot(m_normal, m_axis); }

  // The plane through the apex meets the cone in the rulings to its points on any circle.
  Err appendRulings(OwnerArr<GCurve>* curves) const {
    GArc circle;
    (void)m_cone.getCircle(1, &circle);
    Plane const throughApex(m_normal, m_apex);
    Arr<double[3]> pnts;
    if (intPlaneWithConic(&throughApex, &circle, /*bounded=*/false, /*normalized=*/false, nullptr, nullptr, &pnts) !=
        CSR_POINTS)
      return A_FAIL(ERR_SINGULAR, 5, "Singular cone/plane intersection; should have been caught already.");
    for (auto const& pnt : pnts) curves->append(new GLine(false, m_apex, XYZ(pnt) - m_apex));
    return ERR_SUCCESS;
  }

  // The section lies on one nappe: the envelope may lie on the other.
  Err checkNappe(double tol, bool* isUsed) const {
    double corners[2][2];
    if (m_cone.getEnvelopeCorners(corners)) return ERR_SUCCESS;
    double const lo = corners[0][1], hi = corners[1][1], height = getHeight();
    if (lo >= -DOUBLE_EPS)
      *isUsed = height >= -tol;
    else if (hi > DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 5, "Unexpected: cone's envelope crosses its vertex.");
    else
      *isUsed = height <= tol;
    return ERR_SUCCESS;
  }

  Err appendCircle(OwnerArr<GCurve>* curves) const {
    Owner<GArc> circle(new GArc);
    (void)m_cone.getCircle(getHeight() / std::cos(m_halfAngle), circle.get());
    curves->append(std::move(circle));
    return ERR_SUCCESS;
  }

  // The vertices lie in the plane of symmetry, on the rulings that lean towards the plane and away from it.
  Err appendEllipse(OwnerArr<GCurve>* curves) const {
    XYZ aside, vertices[2];
    vecDecompose(m_normal, m_axis, nullptr, aside);
    if (aside.unit()) return ERR_FAILURE;
    for (int i = 0; i < 2; ++i) {
      XYZ const ruling =
          m_axis * std::cos(m_halfAngle) + aside * (i == 0 ? std::sin(m_halfAngle) : -std::sin(m_halfAngle));
      vertices[i] = m_apex + ruling * (m_distance / vecDot(ruling, m_normal));
    }
    XYZ const centre = (vertices[0] + vertices[1]) * 0.5;
    // Starts on the side to which the axis leans in the plane, seen from the apex, whichever way the normal points.
    XYZ const major = (vertices[1] - vertices[0]) * (vecDot(m_normal, m_axis) < 0 ? -0.5 : 0.5);

    // Across the plane of symmetry the centre's distance from the cone is a side of a right triangle.
    double const radius = std::abs(vecDot(centre - m_apex, m_axis)) * std::tan(m_halfAngle);
    double const offset = linePntDist(centre, m_apex, m_axis), square = radius * radius - offset * offset;
    if (!(square > 0)) return A_FAIL(ERR_FAILURE, 5, "Incorrect computation or degenerate cone.");
    XYZ minor;
    if (vecCrossUnit(m_normal, major, minor)) return ERR_FAILURE;
    curves->append(new GEllipse(centre, major, minor * std::sqrt(square)));
    return ERR_SUCCESS;
  }

  ConeSurf const& m_cone;
  XYZ m_apex, m_axis, m_normal;
  double m_halfAngle;
  double m_steepness;  // cosine of the angle between the normal and the axis
  double m_surplus;    // how much flatter the plane lies than the rulings: 0 for a parabola, negative for a hyperbola
  double m_distance;   // of the plane from the apex, along the normal
};

}

Err intersectConeSurfPlane(ConeSurf const* cone, Plane const* plane, OwnerArr<GCurve>* curves) {
  if (curves) curves->clear();
  if (!cone || !plane || !curves) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectConeSurfPlane.");
  double const halfAngle = std::abs(cone->getHalfAngle());
  if (halfAngle <= DOUBLE_EPS || halfAngle >= HALF_PI - DOUBLE_EPS) return A_FAIL(ERR_SINGULAR, 5, "Singular cone.");
  return ConeSection(*cone, *plane).find(curves);
}
