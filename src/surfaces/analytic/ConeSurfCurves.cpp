// Rulings and circles on the cone, its tangent cone at the apex, and its offset.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/GEdge.h"
#include "surfaces/SurfaceOffsetOptions.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "ConeSurf";

Err ConeSurf::createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                                       bool, TrfParam* origToFlipped, bool* exact) const {
  if (out) out->reset();
  if (origToFlipped) origToFlipped->setToZero();
  if (exact) *exact = false;
  if (varyingIndex < 0 || varyingIndex > 1 || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConeSurf::createIsoparametricCurve.");

  GArc circle;
  if (varyingIndex == 0) {
    double const sine = std::sin(m_halfAngle);
    if (std::abs(sine) <= DOUBLE_EPS)
      return A_FAIL(ERR_SINGULAR, 8, "ConeSurf::createIsoparametricCurve: degenerate cone.");
    (void)getCircle(value, &circle);
    if (sine * value < 0) (void)circle.setVecs(-getXDirProperty(), -getYDirProperty());  // so that its parameter is u
  }
  return createRulingOrArc(varyingIndex, start, end, value, circle, out, origToFlipped, exact);
}

namespace {

// The parameters u of the rulings in which a plane through the apex cuts the cone. They are sought on a circle of the
// cone; one too small to tell stands for a cone that is no more than its axis.
Err findRulingsInPlane(ConeSurf const& cone, Plane const& plane, double v, Arr<double>* rulings) {
  GArc circle;
  if (Err const err = cone.getCircle(v, &circle)) return err;
  if (circle.getRadius() >= DOUBLE_EPS) {
    Err err = ERR_SUCCESS;
    if (intersectSurfWithCurve(&plane, &circle, /*bounded=*/false, /*normalized=*/false, nullptr, rulings, nullptr,
                               &err) != CSR_POINTS ||
        err)
      rulings->clear();
    if (cone.getHalfAngle() < 0)  // its rulings pass the circle half a turn from their parameter
      for (double& u : *rulings) u -= PI;
    return ERR_SUCCESS;
  }
  XYZ const normal = plane.getNorm();
  double components[2];
  if (!vecsAreOrthogonal(normal, cone.getAxis()) ||
      findVecComponents2(normal, cone.getXDirProperty(), cone.getYDirProperty(), components))
    return ERR_SUCCESS;
  double const angle = std::atan2(components[1], components[0]) + HALF_PI;  // across the normal
  rulings->append(angle);
  rulings->append(putInRange(angle + PI, 0, TWO_PI));
  return ERR_SUCCESS;
}

}

Err ConeSurf::intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const {
  if (!out || !plane || !uv)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConeSurf::intersectTangentConeWithPlane");
  out->clear();
  if (!isSingularPoint(uv)) return Surface::intersectTangentConeWithPlane(uv, plane, out);

  double const v = isEnvelopeSet() ? m_Envelope[1][1] : 1;
  if (v <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Weird cone");
  Arr<double> rulings;
  if (Err const err = findRulingsInPlane(*this, *plane, v, &rulings)) return err;
  double planeUV[2];
  if (Err const err = plane->projectPntToSurf(m_center, planeUV)) return err;
  for (double const u : rulings) {
    double const coneDir[2] = {0, 1};
    double coneUV[2] = {u, 0};
    double tangent[3], planeDir[2];
    if (Err const err = evaluateVec(coneUV, coneDir, tangent)) return err;
    if (Err const err = plane->projectVec(planeUV, tangent, planeDir)) return err;
    adjustUVForPeriodicities(coneUV, coneUV);
    out->extend().set(EdgePnt(coneUV, planeUV), coneDir, planeDir);
  }
  return ERR_SUCCESS;
}

Owner<Surface> ConeSurf::offset(double distance, SurfaceOffsetOptions const* options, Err* err, bool* hasMap,
                                TrfUV* trf) const {
  if (err) *err = ERR_BAD_ARGUMENTS;
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  if ((hasMap != nullptr) != (trf != nullptr)) return A_FAIL(nullptr, 8, "Invalid input for ConeSurf::offset.");
  if (err) *err = ERR_FAILURE;
  if (isEnvelopeSet() && m_Envelope[0][1] * m_Envelope[1][1] < -DOUBLE_EPS)
    return A_FAIL(nullptr, 8,
                  "Invalid cone in ConeSurf::offset: the cone's envelope includes the cone's apex in its interior.");
  double const sine = std::abs(std::sin(m_halfAngle));
  if (sine <= DOUBLE_EPS) return A_FAIL(nullptr, 8, "Invalid cone in ConeSurf::offset: the cone is degenerate.");

  // The apex slides along the axis, and the rulings with it.
  double const slide = (isNormalOutward() ? -distance : distance) / sine;
  double apex[3];
  vecLinCom(1, m_center, slide, m_zVec, apex);
  Owner<ConeSurf> result = copy(false);
  result->setVecs(nullptr, nullptr, nullptr, apex);

  TrfUV map;
  (void)map.setFromTrfParams(TrfParam(), TrfParam(1, -std::cos(m_halfAngle) * slide));
  if (trf) trf->assign(map);
  bool const setsEnvelope = options ? options->getSetEnvelope() : SurfaceOffsetOptions().getSetEnvelope();
  if (isEnvelopeSet() && setsEnvelope) {
    Envelope moved;
    if (transformUVDomainIfPossible(map, m_Envelope, &moved))
      A_WARN(8,
             "transformUVDomainIfPossible failed unexpectedly in ConeSurf::offset; the offset surface's envelope will "
             "be unset.");
    else
      result->setEnvelope(moved);
  }
  if (err) *err = ERR_SUCCESS;
  if (hasMap) *hasMap = true;
  return result;
}
