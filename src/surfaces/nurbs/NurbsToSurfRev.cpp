// Imported NURBS surfaces that are surfaces of revolution.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/nurbs/ControlCurveConversion.h"
#include "surfaces/nurbs/NurbsSurfControlCurveDataAccessor.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfCoordinateTrf.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "NurbsSurfaceSimplification";

namespace {

// Selects the control curve that tells the circles of a direction: the second, because the first may be a pole.
Err selectReferenceCurve(int direction, int numCurves, NurbsSurfControlCurveDataAccessor* accessor, int* index) {
  *index = 1;
  if (accessor->setControlCurve(direction, *index))
    return A_FAIL(ERR_FAILURE, 8, "TempImportNurbsSurf::convertToSurfRev: cannot setControlCurve.");
  if (!accessor->isDegenerate(nullptr)) return ERR_SUCCESS;
  if (numCurves != 2)
    return A_FAIL(ERR_FAILURE, 5, "The TempImportNurbsSurf is invalid since it has an interior singularity");
  *index = 0;
  if (!accessor->setControlCurve(direction, *index) && !accessor->isDegenerate(nullptr)) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 5,
                "TempImportNurbsSurf::convertToSurfRev: cannot setControlCurve, or the curve is degenerate");
}

Owner<SurfCoordinateTrf> mapToConic(NurbsCurveDataAccessor const& controlCurve, GCurve const& conic,
                                    char const* direction, TessEpsCntrl const& tols) {
  Owner<GNurbSpline> const source = constructBoundCurve(controlCurve);
  if (source)
    return SurfCoordinateTrf::create(*source, /*sourceNormalized=*/false, conic, /*targetNormalized=*/false, tols);
  return A_FAIL(nullptr, 8,
                "Invalid source curve in %s direction in TempImportNurbsSurf::convertToSurfRev - not computing "
                "SurfParamTrf",
                direction);
}

// conicProfile: null when the profile keeps the parameter of its control curve. Empty after a warning: there is no map.
Owner<SurfParamTrf> mapToSurfRev(int revolveDir, NurbsCurveDataAccessor const& circle, ConicData const& conic,
                                 NurbsCurveDataAccessor const& profile, GCurve const* conicProfile,
                                 TessEpsCntrl const& tols) {
  Owner<GCurve> const arc = createArcOrEllipse(conic);
  if (!arc)
    return A_FAIL(nullptr, 8,
                  "Invalid target curve in revolve direction in TempImportNurbsSurf::convertToSurfRev - not computing "
                  "SurfParamTrf");
  Owner<SurfCoordinateTrf> trfs[2];
  trfs[revolveDir] = mapToConic(circle, *arc, "revolve", tols);
  trfs[1 - revolveDir] =
      conicProfile ? mapToConic(profile, *conicProfile, "profile", tols) : SurfCoordinateTrf::createIdentity();
  Owner<SurfParamTrf> result;
  if (trfs[0] && trfs[1]) result = SurfParamTrf::create(*trfs[0], *trfs[1], /*swap=*/revolveDir == 1);
  if (!result) A_WARN(8, "Invalid SurfCoordinateTrf - not computing SurfParamTrf");
  return result;
}

// So that the surface doesn't meet itself. env: in its parameters.
void openClosedProfile(Envelope const& env, GCurve* profile) {
  double const range[2] = {env[0][1], env[1][1]};
  if (env.isSet() && trimRangeShortensCurve(*profile, range, /*normalized=*/false) &&
      !profile->trim(/*normalized=*/false, range))
    return;
  A_WARN(5, "A closed profile curve for SurfRev could not be trimmed to make it open - continuing.");
}

}

Owner<Surface> TempImportNurbsSurf::convertToSurfRev(TessEpsCntrl const& tols, bool keepEnvelope,
                                                     Owner<SurfParamTrf>* trf) const {
  if (trf) trf->reset();
  for (int revolveDir = 0; revolveDir < 2; ++revolveDir) {
    Owner<Surface> surface;
    if (convertToSurfRevAlong(revolveDir, tols, keepEnvelope, trf, &surface)) return nullptr;
    if (surface) return surface;
  }
  return nullptr;
}

Err TempImportNurbsSurf::convertToSurfRevAlong(int revolveDir, TessEpsCntrl const& tols, bool keepEnvelope,
                                               Owner<SurfParamTrf>* trf, Owner<Surface>* surface) const {
  int const profileDir = 1 - revolveDir;
  NurbsSurfControlCurveDataAccessor circle(*this), profile(*this);
  int reference = 0;
  if (selectReferenceCurve(revolveDir, getNumControlPoints(profileDir), &circle, &reference)) return ERR_FAILURE;
  ConicData conic;
  if (!isCircularOrElliptical(circle, &conic) || !almostEqual(conic.ratio, 1.0)) return ERR_SUCCESS;

  XYZ x, y, z;
  if (vecUnit(conic.normal, z) || vecUnit(conic.radiusVec, x) || vecCrossUnit(z, x, y))
    return A_FAIL(ERR_FAILURE, 8, "Unexpected: invalid axes in TempImportNurbsSurf::convertToSurfRev.");
  Trf toCanonical(x, y, z, conic.centre);
  if (toCanonical.invert() || profile.setControlCurve(profileDir, 0)) return ERR_FAILURE;
  for (int i = 0; i < profile.getNumControlPoints(); ++i) {
    XYZ pnt;
    toCanonical.transformPoint(&profile.getCtrlPoint(i).x, pnt);
    if (std::abs(pnt.y) > DOUBLE_EPS) return ERR_SUCCESS;
  }
  if (!areControlCurvesSimilarToReferenceCurve(toCanonical, revolveDir, reference)) return ERR_SUCCESS;

  bool isConic = false, isClosed = false;
  Owner<GCurve> const profileCurve = computeCurveForNurbsSurfaceSimplification(profile, &isConic);
  if (!profileCurve) return A_FAIL(ERR_FAILURE, 8, "TempImportNurbsSurf::convertToSurfRev: Invalid profile curve.");

  Owner<SurfParamTrf> toSurfRev;
  Envelope env;
  if (trf || keepEnvelope) {
    toSurfRev = mapToSurfRev(revolveDir, circle, conic, profile, isConic ? profileCurve.get() : nullptr, tols);
    if (toSurfRev && isEnvelopeSet()) (void)toSurfRev->transformUVDomainIfPossible(m_Envelope, &env);
  }
  if (profileCurve->computeCurveClosure(tols, &isClosed))
    return A_FAIL(ERR_FAILURE, 8, "Failed to compute curve closure in TempImportNurbsSurf::convertToSurfRev");
  if (isClosed) openClosedProfile(env, profileCurve.get());
  if (!SurfRev::isValidProfileCurve(conic.centre, z, profileCurve.get())) return ERR_SUCCESS;

  surface->reset(new SurfRev(&x.x, &y.x, &z.x, &conic.centre.x, profileCurve.get()));
  (*surface)->setOrientFlag(revolveDir == 0 ? m_orientFlag : !m_orientFlag);
  if (keepEnvelope) (*surface)->setEnvelope(env);
  if (trf) *trf = std::move(toSurfRev);
  return ERR_SUCCESS;
}
