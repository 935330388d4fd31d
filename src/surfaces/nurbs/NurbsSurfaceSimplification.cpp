// Imported NURBS surfaces that are surfaces of a simpler kind.

#include "basalt/Debug.h"
#include "basalt/Host.h"
#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/nurbs/ControlCurveConversion.h"
#include "surfaces/nurbs/NurbsSurfControlCurveDataAccessor.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfCoordinateTrf.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "surfaces/ruled/RuledSurf.h"

// Looks for a simpler surface that can stand for an imported NURBS surface. getSimplifiedSurface
// tries one conversion after another, takes the first that gives a surface and passes it to
// simplifySurface, which may simplify it further. Alongside the surface runs an optional
// SurfParamTrf from the NURBS parameters to those of the result; each step adds its part, and it
// is given up if the parts can't be joined. An empty surface means that no conversion applied.
static char const A_SOURCE[] = "NurbsSurfaceSimplification";

static DebugModes::DebugMode const s_validateTrf("ValidateSurfParamTrfForNurbsSurf", 5,
                                                 "Validate SurfParamTrf computed in Nurbs Surface Simplification.");

namespace {

// An error means that the check couldn't be made. A mismatch is a success with ok false, so
// callers have to look at both.
Err dbgValidateSurfParamTrfForNurbsSurf(SurfParamTrf const& trf, TempImportNurbsSurf const& nurbs,
                                        Surface const& simplified, TessEpsCntrl const& tols, bool* ok) {
  constexpr int SAMPLES = 10;
  *ok = false;
  Envelope domain;
  bool usedEnvelope = false;
  if (nurbs.getEnvelopeOrKnotDomain(&domain, &usedEnvelope))
    return A_FAIL(ERR_FAILURE, 8, "Invalid envelope in dbgValidateSurfParamTrfForNurbsSurf");
  for (int j = 0; j < SAMPLES; ++j)
    for (int i = 0; i < SAMPLES; ++i) {
      // Dividing by SAMPLES - 1 puts samples on both borders: i = 0 gives 0 and i = 9 gives 1.
      UV const uv(std::lerp(domain[0][0], domain[1][0], i / (SAMPLES - 1.0)),
                  std::lerp(domain[0][1], domain[1][1], j / (SAMPLES - 1.0)));
      UV mapped;
      if (trf.transformSurfParamSpacePoint(uv, mapped)) return ERR_FAILURE;
      double p[3], q[3];
      nurbs.evaluate(uv, p);
      simplified.evaluate(mapped, q);
      if (vecDist(p, q) > tols.getVertexEps()) return ERR_SUCCESS;
    }
  *ok = true;
  return ERR_SUCCESS;
}

}

Owner<Surface> TempImportNurbsSurf::getSimplifiedSurface(bool keepEnvelope, Owner<SurfParamTrf>* trf) const {
  if (trf) trf->reset();
  if (isEmpty()) return A_FAIL(nullptr, 8, "Invalid input for TempImportNurbsSurf::getSimplifiedSurface.");
  TessEpsCntrl const tols;
  Owner<SurfParamTrf> toResult;
  // Null if the caller wants no transformation, which lets a conversion leave out that work.
  Owner<SurfParamTrf>* const wanted = trf ? &toResult : nullptr;
  Owner<Surface> result = convertToSurfRev(tols, keepEnvelope, wanted);
  if (!result) result = convertToRuledSurf(tols, keepEnvelope, wanted);
  if (!result) result = convertToBilinearSurf(tols, keepEnvelope, wanted);
  // A plane comes without a parameter transformation, so in this case trf stays empty even if it
  // was asked for.
  if (!result) result = convertToPlane(tols);
  if (!result) return nullptr;

  bool ok = true;
  if (toResult && (s_validateTrf.isSet() || DebugModes::ZQPBRepBuilderValidateAll.isSet()) &&
      (dbgValidateSurfParamTrfForNurbsSurf(*toResult, *this, *result, tols, &ok) || !ok))
    A_WARN(8, "Invalid SurfParamTrf for a simplified surface - continuing with that.");

  Owner<SurfParamTrf> toSimpler;
  if (Owner<Surface> simpler = simplifySurface(*result, keepEnvelope, toResult ? &toSimpler : nullptr)) {
    result = std::move(simpler);
    // The first transformation leads only to the surface just replaced. Without the second part it
    // would give parameters of the wrong surface, so it is dropped, while the simpler surface is
    // kept.
    if (toResult && (!toSimpler || toResult->appendSurfParamTrf(*toSimpler))) toResult.reset();
  }
  if (trf) *trf = std::move(toResult);
  return result;
}

Owner<Surface> TempImportNurbsSurf::convertToPlane(TessEpsCntrl const& tols) const {
  double const eps = tols.getVertexEps();
  AffineSpan span;
  double maxDist = 0;
  if (findAffineSpanOfPoints(getConst3DPointAccessor(), 10 * eps, &span, &maxDist))
    return A_FAIL(nullptr, 8, "findAffineSpanOfPoints failed in TempImportNurbsSurf::convertToPlane.");
  // The span is sought with a wide tolerance, but the plane is accepted only with a much smaller
  // deviation: for eps = 0.003 these are 0.03 and 0.001. Points on a line or at one place have a
  // lower dimension and make no plane.
  if (span.dimension() != 2 || maxDist > eps / 3) return nullptr;
  Owner<Surface> plane(new Plane(span[2], span.origin()));
  // A plane whose orientation can't be matched to the original is discarded.
  return setOrientationForSimplifiedPlane(plane.get()) ? std::move(plane) : nullptr;
}

bool TempImportNurbsSurf::setOrientationForSimplifiedPlane(Surface* plane) const {
  double domain[2][2], normal[3], planeNormal[3];
  if (getKnotDomain(domain)) return false;
  UV const middle((domain[0][0] + domain[1][0]) / 2, (domain[0][1] + domain[1][1]) / 2);
  // The original's normal is needed for the comparison, and a singular point doesn't provide a
  // usable one.
  if (isSingularPoint(middle))
    return A_FAIL(false, 8, "Singularity at the middle of the input Nurbs surface in setOrientationForSimplifiedPlane");
  evaluate(middle, nullptr, nullptr, nullptr, normal);
  // A plane has the same normal everywhere, so its point needn't correspond to the middle of the
  // original.
  plane->evaluate(UV(), nullptr, nullptr, nullptr, planeNormal);
  int const sense = vecsAreParallel(normal, planeNormal);
  if (sense == 0) return A_FAIL(false, 8, "Normal of the simplified plane isn't parallel to the original surface.");
  if (sense == -1) plane->reverseOrientation();
  return true;
}

// One Bezier patch of degree 3 both ways whose control points are spread evenly between the corners.
bool TempImportNurbsSurf::isBilinear() const {
  for (int i = 0; i < 2; ++i) {
    if (m_degrees[i] != 3 || getNumControlPoints(i) != 4) return false;
    // Accepts four equal knots followed by four equal ones, such as 0 0 0 0 1 1 1 1. This reads
    // eight knots in each direction; convertToBilinearSurf makes sure beforehand that there are as
    // many.
    for (int k = 0; k < 8; ++k)
      if (!almostEqual(m_knots[i][k], m_knots[i][k < 4 ? 0 : 4])) return false;
  }
  auto const at = [&](int i, int j) { return XYZ(&m_controlPoints[4 * i + j].x); };
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) {
      double const s = i / 3.0, t = j / 3.0;
      // Interpolates in u on the two sides first, then in v between them. With corners (0, 0), (3,
      // 0), (0, 3) and (3, 3), the point i = 1, j = 2 has low (1, 0) and high (1, 3), so it must
      // be (1, 2).
      XYZ const low = (1 - s) * at(0, 0) + s * at(3, 0), high = (1 - s) * at(0, 3) + s * at(3, 3);
      if (!almostEqual(at(i, j), (1 - t) * low + t * high)) return false;
    }
  // Weights that are a product of a u part and a v part only change how fast each parameter runs.
  // The shape stays bilinear, and each direction can have a transformation of its own.
  return hasSeparableWeights();
}

Owner<Surface> TempImportNurbsSurf::convertToBilinearSurf(TessEpsCntrl const& tols, bool keepEnvelope,
                                                          Owner<SurfParamTrf>* trf) const {
  if (trf) trf->reset();
  if (m_knots[0].size() != 8 || m_knots[1].size() != 8)
    return A_FAIL(nullptr, 8, "Invalid TempImportNurbsSurf in TempImportNurbsSurf::convertToBilinearSurf.");
  if (!isBilinear()) return nullptr;
  auto const makeLine = [&](int from, int to) { return GLine(&m_controlPoints[from].x, &m_controlPoints[to].x); };
  // Indices are 4 * i + j as in isBilinear, so 12 is the corner i = 3, j = 0.
  constexpr int P00 = 0, P03 = 3, P30 = 12, P33 = 15;
  // Both profiles run in u, one on each v side, so the rulings between them run in v.
  GLine const profiles[2] = {makeLine(P00, P30), makeLine(P03, P33)};
  Owner<Surface> surface(new RuledSurf(&profiles[0], nullptr, &profiles[1], nullptr));
  surface->setOrientFlag(m_orientFlag);
  // The transformation is also needed to carry over an envelope, even if the caller didn't ask for
  // it.
  if (!trf && !(keepEnvelope && isEnvelopeSet())) return surface;

  GLine const targets[2] = {profiles[0], makeLine(P00, P03)};
  Owner<SurfCoordinateTrf> trfs[2];
  for (int i = 0; i < 2; ++i) {
    // Index 0 gives the control curve in direction i that starts at corner P00, just as targets[i]
    // does, so both cover the same side.
    Owner<GNurbSpline> const source = constructBoundCurve(*createControlCurveAccessor(i, 0));
    // A side that has shrunk to a point can't relate parameters to places. Its transformation
    // stays empty, and the surface is returned below without one.
    if (source && !source->isDegenerate(DOUBLE_EPS))
      trfs[i] =
          SurfCoordinateTrf::create(*source, /*sourceNormalized=*/false, targets[i], /*targetNormalized=*/true, tols);
  }
  Owner<SurfParamTrf> toRuled;
  if (trfs[0] && trfs[1]) toRuled = SurfParamTrf::create(*trfs[0], *trfs[1], /*swap=*/false);
  if (!toRuled)
    return A_FAIL(
        std::move(surface), 8,
        "Invalid source or target curves in convertNurbsSurfaceToBilinearSurface - not computing SurfParamTrf "
        "or converting envelope.");
  if (keepEnvelope && isEnvelopeSet()) {
    Envelope env;
    // Failure here costs only the envelope; the surface and its transformation are still returned.
    if (toRuled->transformUVDomainIfPossible(m_Envelope, &env))
      A_WARN(
          5,
          "TempImportNurbsSurf::convertToBilinearSurf cannot convert the surface's envelope; proceeding without it.");
    else
      surface->setEnvelope(env);
  }
  if (trf) *trf = std::move(toRuled);
  return surface;
}
