/*
 * Carries normals from a curve to its bent image. The bent curve's tessellation supplies the
 * parameters, each of which leads back to a point of the original curve, where the normal is read
 * and turned by the transform of the cross-section there.
 */
#include "solids/bending/BendLinearInterpolationOfNormals.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/nodes/GCurveDisplayOffset.h"
#include "solids/bending/GeometryBender.h"

static char const A_SOURCE[] = "GeometryBendingUtils";

Err bendLinearInterpolationOfNormals(GeometryBender const& bender, GCurve const& origCurve, GCurve const& bentCurve,
                                     LinearInterpolationOfNormals const& normals,
                                     Owner<LinearInterpolationOfNormals>& bentNormals) {
  Owner<LinearInterpolationOfNormals> bent(new LinearInterpolationOfNormals);
  // Interpolation needs at least two parameters.
  if (tessellateCurve(&bentCurve, TessellationTols(TessEpsCntrl()), &bent->m_params) || bent->m_params.size() < 2)
    return ERR_FAILURE;
  for (double const bentParam : bent->m_params) {
    // The parameters of a line that is bent change.
    double const origParam = origCurve.rawParam(bentCurve.normalizeParam(bentParam));
    XYZ pnt, normal;
    Trf section;
    origCurve.evaluate(/*normalized=*/false, origParam, pnt);
    if (normals.evaluate(origParam, normal) || bender.getSectionTrfAtPnt(pnt, &section)) return ERR_FAILURE;
    section.transformVector(normal);
    // A zero normal is still stored, since m_normals must hold one entry of three doubles for each
    // entry of m_params.
    if (normal.unit())
      A_WARN(5, "Zero Normal vector encountered in bendLinearInterpolationOfNormals - continuing with that.");
    std::copy_n(&normal.x, 3, bent->m_normals.extend());
  }
  bentNormals = std::move(bent);
  return ERR_SUCCESS;
}
