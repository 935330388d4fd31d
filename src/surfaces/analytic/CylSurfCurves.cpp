// Rulings, circles and helices on the cylinder, and its offset.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceOffsetOptions.h"
#include "surfaces/analytic/CylSurf.h"

static char const A_SOURCE[] = "CylSurf";

Err CylSurf::createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                                      bool, TrfParam* origToFlipped, bool* exact) const {
  if (out) out->reset();
  if (origToFlipped) origToFlipped->setToZero();
  if (exact) *exact = false;
  if (varyingIndex < 0 || varyingIndex > 1 || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CylSurf::createIsoparametricCurve.");

  GArc circle;
  if (varyingIndex == 0) {
    getBaseCircle(&circle, false);
    double rise[3];
    vecScale(m_zVec, value, rise);
    (void)circle.move(rise);
  }
  return createRulingOrArc(varyingIndex, start, end, value, circle, out, origToFlipped, exact);
}

Err CylSurf::createLinearParametricCurve(int varyingIndex, double s0, double s1, double a, double b, double c,
                                         Owner<GCurve>* out, bool exactOnly) const {
  if (out) out->reset();
  if (varyingIndex < 0 || varyingIndex > 1 || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CylSurf::createLinearParametricCurve.");
  bool const vIsFixed = std::abs(a) <= DOUBLE_EPS, uIsFixed = std::abs(b) <= DOUBLE_EPS;
  if (vIsFixed && uIsFixed)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid coeffs in CylSurf::createLinearParametricCurve.");
  if (vIsFixed || uIsFixed) {
    if (varyingIndex != (vIsFixed ? 0 : 1))
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid varyingParamIdx in CylSurf::createLinearParametricCurve.");
    return createIsoparametricCurve(varyingIndex, s0, s1, vIsFixed ? -c / b : -c / a, out, exactOnly);
  }

  auto const pointAt = [&](double s) { return varyingIndex == 0 ? UV(s, -(a * s + c) / b) : UV(-(b * s + c) / a, s); };
  UV const start = pointAt(s0), end = pointAt(s1);
  if (std::abs(end.u - start.u) <= DOUBLE_EPS)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid parameters in CylSurf::createLinearParametricCurve.");
  // The helix has a right-handed frame of its own: on a left-handed cylinder it runs about the reversed axis.
  double const sense = isRightHanded() ? 1 : -1;
  double base[3], axis[3];
  vecLinCom(1, m_center, -c / b, m_zVec, base);
  vecScale(m_zVec, sense, axis);
  double const rise = sense * (end.v - start.v) / (end.u - start.u);
  Owner<GCylindricalHelix> helix = GCylindricalHelix::create(base, m_xVec, axis, m_radius, rise, start.u, end.u);
  if (!helix) return ERR_FAILURE;
  *out = std::move(helix);
  return ERR_SUCCESS;
}

Owner<Surface> CylSurf::offset(double distance, SurfaceOffsetOptions const* options, Err* err, bool* hasMap,
                               TrfUV* trf) const {
  if (err) *err = ERR_BAD_ARGUMENTS;
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  if ((hasMap != nullptr) != (trf != nullptr)) return A_FAIL(nullptr, 8, "Invalid input for CylSurf::offset.");
  double const radius = m_radius + (isNormalOutward() ? distance : -distance);
  if (std::abs(radius) <= DOUBLE_EPS)
    A_WARN(5, "CylSurf::offset is creating a degenerate cylinder; is this intended by the calling code?");
  if (radius <= -DOUBLE_EPS) {
    A_WARN(5, "CylSurf::offset: a cylinder is being offset inward by more than its radius.");
    if (err) *err = ERR_SINGULAR;
    return nullptr;
  }
  Owner<CylSurf> result = copy(options ? options->getSetEnvelope() : SurfaceOffsetOptions().getSetEnvelope());
  result->m_radius = std::max(radius, 0.0);
  if (err) *err = ERR_SUCCESS;
  if (hasMap) *hasMap = true;
  return result;
}
