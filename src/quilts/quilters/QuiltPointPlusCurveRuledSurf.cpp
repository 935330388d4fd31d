// Quilts of ruled surfaces whose rulings all pass through one point. The middle column continues the curve's rulings, the outer
// ones those of its end tangents. One row lies on the seed's side of the point; the other, beyond the point, collapses into it.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/quilters/PointReflection.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceQuilt";

static Err checkUnitEnvelope(Surface const& seed) {
  Envelope env;
  if (!seed.getEnvelope(&env) && Envelope(UV(0, 0), UV(1, 1)).pntInside(env[0], DOUBLE_EPS) &&
      Envelope(UV(0, 0), UV(1, 1)).pntInside(env[1], DOUBLE_EPS))
    return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 8,
                "SurfaceQuilt::quiltPointPlusCurveRuledSurfForEnvelope() has encountered a ruled surface with envelope "
                "not limited by the traditional <0, 0> - <1, 1>");
}

// Stored quilts have the first value wherever it makes a grid that covers the request. `middle`: from where the extension is
// counted downwards and upwards.
static double findExtension(double low, double high, double const (&middle)[2]) {
  constexpr double FACTOR = 3;
  double const extension = FACTOR * std::ceil(high - std::abs(low));
  bool const isCovered = extension > 0 && middle[0] - extension <= low && middle[1] + extension >= high;
  return isCovered ? extension : FACTOR * std::ceil(high + std::abs(low));
}

namespace {

struct RowOfRulings {
  GCurve const& curve;
  XYZ point;
  int singulId;  // NO_SINGULARITY: on the seed's side
  double coefV, shiftV;
  bool orientFlag;  // for normals on the side of the seed's

  void setPatch(QuiltPatch& patch, Owner<Surface> surface, double coefU, double shiftU) const {
    surface->setOrientFlag(orientFlag);
    if (singulId == NO_SINGULARITY)
      patch.setAsConstructed(surface.get(), nullptr, coefU, coefV, shiftU, shiftV, /*uvFlipped=*/false);
    else
      patch.setAsPointWithBeltAndSurface(surface, point, singulId, coefU, coefV, shiftU, shiftV, /*uvFlipped=*/false);
  }

  void setMiddlePatch(QuiltPatch& patch) const {
    Owner<Surface> surface(new RuledSurf(nullptr, point, &curve, nullptr));
    surface->setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
    setPatch(patch, std::move(surface), 1, 0);
  }

  // Beyond one end of the curve, over the column from u0 to u1.
  void setOuterPatch(QuiltPatch& patch, int end, double extension, double u0, double u1) const {
    XYZ pnt, deriv;
    curve.evaluate(/*normalized=*/true, end, pnt, deriv);
    XYZ const farPnt = pnt + deriv * (end == 1 ? extension : -extension);
    GLine const line(/*bounded=*/true, end == 1 ? pnt : farPnt, end == 1 ? farPnt : pnt);
    double coef, shift;
    QuiltPatch::findCoefs(u0, u1, coef, shift, 0, 1);
    setPatch(patch, Owner<Surface>(new RuledSurf(nullptr, point, &line, nullptr)), coef, shift);
  }
};

}

Err SurfaceQuilt::quiltPointPlusCurveRuledSurfForEnvelope(OwnerArr<GNode>*) {
  if (!m_oSeedSurf || m_oSeedSurf->surfaceType() != SURF_TYPE_RULEDSURF) return ERR_FAILURE;
  auto const& seed = static_cast<RuledSurf const&>(*m_oSeedSurf);
  int const curveIdx = seed.getProfileCurve(0) ? 0 : 1;
  GCurve const* const curve = seed.getProfileCurve(curveIdx);
  XYZ point;
  if (!curve || seed.getProfilePoint(1 - curveIdx, point))
    return A_FAIL(
        ERR_FAILURE, 8,
        "SurfaceQuilt::quiltPointPlusCurveRuledSurfForEnvelope() has encountered a ruled surface with missing "
        "profile curve/points");
  if (Err const err = checkUnitEnvelope(seed)) return err;

  double const pointV = 1 - curveIdx;
  double const extensionU = findExtension(m_envRequest[0][0], m_envRequest[1][0], {0, m_envRequest[1][0]});
  double const extensionV = findExtension(m_envRequest[0][1], m_envRequest[1][1], {pointV, pointV});
  Trf scaling;
  scaling.scaleLeft(extensionV);
  vecScale(point, 1 - extensionV, scaling.t);
  Owner<GCurve> const seedSide = curve->copy();
  if (!seedSide || seedSide->transform(scaling)) return A_FAIL(ERR_FAILURE, 8, "Could not transform curve.");
  Owner<GCurve> const otherSide = seedSide->copy();
  if (!otherSide || otherSide->transform(makePointReflection(point)))
    return A_FAIL(ERR_FAILURE, 8, "Could not transform curve.");

  m_dividersU.clear();
  for (double const u : {-extensionU, 0.0, 1.0, m_envRequest[1][0] + extensionU}) m_dividersU.append(u);
  m_dividersV.clear();
  for (double const v : {pointV - extensionV, pointV, pointV + extensionV}) m_dividersV.append(v);
  int const baseRow = curveIdx;
  m_basePatchUv0[0] = m_basePatchUv1[0] = 1;
  m_basePatchUv0[1] = m_basePatchUv1[1] = baseRow;
  m_patches.clear();
  for (int i = 0; i < 6; ++i) m_patches.append(new QuiltPatch);

  // Patches run from the point to the curve, which is against the seed's v where its curve comes first.
  bool const orientFlag = seed.getOrientFlag() == (curveIdx == 1);
  int const singulId = makeNewUvEvaluPntId();
  QuiltPatchSingularity const singularity(/*varyingIdx=*/0, singulId, pointV, point);
  for (int row = 0; row < 2; ++row) {
    bool const isBase = row == baseRow;
    double coefV, shiftV;
    QuiltPatch::findCoefs(pointV, m_dividersV[row == 0 ? 0 : 2], coefV, shiftV, 0, 1);
    RowOfRulings const rulings = {
        isBase ? *seedSide : *otherSide, point, isBase ? NO_SINGULARITY : singulId, coefV, shiftV, orientFlag};
    rulings.setOuterPatch(*m_patches[3 * row], 0, extensionU, m_dividersU[0], m_dividersU[1]);
    rulings.setMiddlePatch(*m_patches[3 * row + 1]);
    rulings.setOuterPatch(*m_patches[3 * row + 2], 1, extensionU, m_dividersU[2], m_dividersU[3]);
    for (int column = 0; column < 3; ++column) m_patches[3 * row + column]->addSingularity(singularity);
  }
  return ERR_SUCCESS;
}
