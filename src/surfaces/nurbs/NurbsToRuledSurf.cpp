// Imported NURBS surfaces that are ruled between two of their control curves.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/nurbs/ControlCurveConversion.h"
#include "surfaces/nurbs/NurbsSurfControlCurveDataAccessor.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfCoordinateTrf.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "NurbsSurfaceSimplification";

namespace {

using ControlCurves = Owner<NurbsSurfControlCurveDataAccessor>[2];

struct Profiles {
  Owner<GCurve> curves[2];  // null: the profile is a point
  XYZ pnts[2];
  bool areConics = false;
  bool areClosed = false;  // one of them at least
};

// Arcs and ellipses are passed at another speed than the control curves that they replace.
Owner<SurfCoordinateTrf> mapToConic(TessEpsCntrl const& tols, ControlCurves const& controlCurves,
                                    Profiles const& profiles) {
  int const i = profiles.curves[0] ? 0 : 1;
  Owner<GNurbSpline> const source = constructBoundCurve(*controlCurves[i]);
  if (!source) return A_FAIL(nullptr, 8, "Unexpected error in TempImportNurbsSurf::convertToRuledSurf");
  Owner<SurfCoordinateTrf> trf = SurfCoordinateTrf::create(*source, /*sourceNormalized=*/false, *profiles.curves[i],
                                                           /*targetNormalized=*/true, tols);
  if (!trf) A_WARN(8, "Invalid SurfCoordinateTrf in TempImportNurbsSurf::convertToRuledSurf");
  return trf;
}

// Each ruling joins the points of one parameter. Conics that replace control curves only within the tolerance may differ in
// speed, and the rulings between them would join others.
bool areConicsPassedAlike(TessEpsCntrl const& tols, ControlCurves const& controlCurves, Profiles const& profiles) {
  if (!profiles.curves[0] || !profiles.curves[1]) return true;
  Owner<SurfCoordinateTrf> const trf = mapToConic(tols, controlCurves, profiles);
  Owner<GNurbSpline> const second = constructBoundCurve(*controlCurves[1]);
  double range[2];
  if (!trf || !second || second->getDefinitionBounds(range)) return false;
  constexpr int STEPS = 8;
  for (int i = 1; i < STEPS; ++i) {
    double const t = std::lerp(range[0], range[1], double(i) / STEPS);
    double onConic = 0, P[3], Q[3];
    if (trf->transformSurfCoord(t, &onConic)) return false;
    second->evaluate(/*normalized=*/false, t, P);
    profiles.curves[1]->evaluate(/*normalized=*/true, onConic, Q);
    if (vecDist(P, Q) > tols.getVertexEps()) return false;
  }
  return true;
}

Err getProfilesForNurbsRuledSurf(TessEpsCntrl const& tols, ControlCurves const& controlCurves, Profiles* profiles) {
  ConicData conics[2];
  bool isPoint[2];
  profiles->areConics = true;
  for (int i = 0; i < 2; ++i) {
    isPoint[i] = controlCurves[i]->isDegenerate(profiles->pnts[i]);
    if (!isPoint[i]) profiles->areConics = profiles->areConics && isCircularOrElliptical(*controlCurves[i], &conics[i]);
  }
  if (isPoint[0] && isPoint[1])
    return A_FAIL(ERR_SINGULAR, 8,
                  "Invalid input for getProfilesForNurbsRuledSurf: both Nurbs surface control curves are degenerate.");

  if (profiles->areConics) {
    for (int i = 0; i < 2; ++i)
      if (!isPoint[i]) profiles->curves[i] = createArcOrEllipse(conics[i]);
    profiles->areConics = areConicsPassedAlike(tols, controlCurves, *profiles);
  }
  for (int i = 0; i < 2; ++i) {
    if (isPoint[i]) continue;
    Owner<GCurve>& curve = profiles->curves[i];
    if (!profiles->areConics) {
      curve = constructBoundCurve(*controlCurves[i]);
      replaceCubicSplineByHermiteSpline(curve, SplineContinuityToleranceInfoForCurveConversion(tols));
    }
    if (!curve) return ERR_FAILURE;
    bool isClosed = false;
    if (curve->computeCurveClosure(tols, &isClosed))
      return A_FAIL(ERR_FAILURE, 8, "Failed to compute curve closure in TempImportNurbsSurf::convertToRuledSurf");
    profiles->areClosed |= isClosed;
  }
  return ERR_SUCCESS;
}

Owner<SurfCoordinateTrf> mapToUnitRange(double const* range) {
  double const length = range[1] - range[0];
  if (!(length > 0) || almostEqual(length, 0))
    return A_FAIL(nullptr, 8, "Invalid Nurbs param range in TempImportNurbsSurf::convertToRuledSurf");
  return SurfCoordinateTrf::create(TrfParam(1 / length, -range[0] / length));
}

bool appendTrimTrfForNurbsToRuledSurfConversion(double const* range, SurfParamTrf* trf) {
  double const length = range[1] - range[0];
  Owner<SurfCoordinateTrf> const u = SurfCoordinateTrf::create(TrfParam(1 / length, -range[0] / length));
  if (!u) return A_FAIL(false, 5, "Invalid surfCoordTrf in appendTrimTrfForNurbsToRuledSurfConversion");
  Owner<SurfParamTrf> const trimming = SurfParamTrf::create(*u, *SurfCoordinateTrf::createIdentity(), /*swap=*/false);
  if (!trimming) return A_FAIL(false, 5, "Invalid trimming trf in appendTrimTrfForNurbsToRuledSurfConversion");
  if (trf->appendSurfParamTrf(*trimming))
    return A_FAIL(false, 5, "Failed to append the trimming trf in TempImportNurbsSurf::convertToRuledSurf");
  return true;
}

// Cuts closed profiles to the part that the envelope, in parameters of the ruled surface, needs. Where that is all of them
// they stay closed. False: there is no surface.
bool trimClosedProfiles(Envelope const& env, Profiles* profiles, SurfParamTrf* trf) {
  double const range[2] = {env[0][0], env[1][0]};
  if (env.isSet() && (range[1] <= range[0] || almostEqual(range[0], range[1])))
    return A_FAIL(false, 5, "Invalid input uRange");
  bool shortens = env.isSet();
  for (Owner<GCurve> const& curve : profiles->curves)
    shortens = shortens && (!curve || trimRangeShortensCurve(*curve, range, /*normalized=*/true));
  if (!shortens)
    return A_FAIL(true, 8, "Failed to trim a simplified surface that may be closed - continuing with that.");
  for (Owner<GCurve> const& curve : profiles->curves)
    if (curve && curve->trim(/*normalized=*/true, range)) return false;
  return appendTrimTrfForNurbsToRuledSurfConversion(range, trf);
}

}

// Along it the surface is linear, provided that both profiles have the same weights.
int TempImportNurbsSurf::findRulingDirection() const {
  for (int dir = 0; dir < 2; ++dir) {
    if (m_degrees[dir] != 1 || getNumControlPoints(dir) != 2) continue;
    int const count = getNumControlPoints(1 - dir);
    bool equal = true;
    for (int i = 0; i < count && equal; ++i)
      equal = dir == 0 ? almostEqual(m_controlPoints[i].w, m_controlPoints[count + i].w)
                       : almostEqual(m_controlPoints[2 * i].w, m_controlPoints[2 * i + 1].w);
    if (equal) return dir;
  }
  return -1;
}

Owner<Surface> TempImportNurbsSurf::convertToRuledSurf(TessEpsCntrl const& tols, bool keepEnvelope,
                                                       Owner<SurfParamTrf>* trf) const {
  if (trf) trf->reset();
  int const rulingDir = findRulingDirection(), profileDir = 1 - rulingDir;
  if (rulingDir < 0) return nullptr;
  ControlCurves const controlCurves = {createControlCurveAccessor(profileDir, 0),
                                       createControlCurveAccessor(profileDir, 1)};
  Profiles profiles;
  if (getProfilesForNurbsRuledSurf(tols, controlCurves, &profiles)) return nullptr;

  Owner<SurfParamTrf> toRuled;
  Envelope env;
  if (trf || keepEnvelope || profiles.areClosed) {
    double ranges[2][2];
    for (int i = 0; i < 2; ++i) getDefinitionRange(i, ranges[i]);
    Owner<SurfCoordinateTrf> trfs[2];
    trfs[rulingDir] = mapToUnitRange(ranges[rulingDir]);
    trfs[profileDir] =
        profiles.areConics ? mapToConic(tols, controlCurves, profiles) : mapToUnitRange(ranges[profileDir]);
    if (trfs[0] && trfs[1]) toRuled = SurfParamTrf::create(*trfs[0], *trfs[1], /*swap=*/rulingDir == 0);
    if (!toRuled) return nullptr;

    auto const mapEnvelope = [&] {
      if (isEnvelopeSet()) (void)toRuled->transformUVDomainIfPossible(m_Envelope, &env);  // else it stays unset
    };
    mapEnvelope();
    if (profiles.areClosed) {
      if (!trimClosedProfiles(env, &profiles, toRuled.get())) return nullptr;
      mapEnvelope();
    }
  }

  Owner<Surface> surface(
      new RuledSurf(profiles.curves[0].get(), profiles.pnts[0], profiles.curves[1].get(), profiles.pnts[1]));
  surface->setOrientFlag(rulingDir == 1 ? m_orientFlag : !m_orientFlag);
  if (keepEnvelope) surface->setEnvelope(env);
  if (trf) *trf = std::move(toRuled);
  return surface;
}
